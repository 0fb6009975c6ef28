/*
 * Tries out a web shop and reports its versions, currency, price setting, response time and
 * whether its orders can be read. Both ways in use look: a store id goes through askLinkedShop,
 * while typed details go through tried once the right to the branch is confirmed. The ask step
 * talks to the shop, and run turns the outcome into a reply or a refusal.
 */
import { z } from 'zod'
import { answerOf, askLinkedShop, tried } from '../../storefront/linked'
import { arePricesWithVat } from '../../storefront/settings'
import { askShop, type Shop, type ShopCall, ShopError, shopAddress, shopWith } from '../../storefront/shop'
import { Refusal, serverFunction } from '../runtime/define'

interface Status {
  environment?: { version?: string; wp_version?: string; php_version?: string }
  settings?: { currency?: string; currency_symbol?: string }
}

interface ShopInfo {
  wcVersion: string
  wpVersion: string
  phpVersion: string
  currency: string
  currencySymbol: string
  pricesInclTax: boolean
  latencyMs: number
  ordersReachable: boolean
}

async function look(shop: Shop, calls: ShopCall[]): Promise<ShopInfo> {
  const { reply } = await askShop<Status>(shop, calls, 'system_status', 'system_status')
  const { environment = {}, settings = {} } = reply
  // Taken before the next request, while the last entry in calls is still that of system_status.
  const latencyMs = Math.round(calls.at(-1)!.latencyMs)
  const pricesInclTax = await arePricesWithVat(shop, calls)
  // A ShopError with a status means that the shop replied but didn't give out its orders, which is
  // a finding to report as false. Any other error ends the whole test.
  const ordersReachable = await askShop(shop, calls, 'orders.list', 'orders?per_page=1').then(
    () => true,
    (error) => {
      if (error instanceof ShopError && error.status) return false
      throw error
    },
  )
  // A question mark fills in for a version or currency that the shop left out. In the symbol only
  // decimal codes are replaced: "&#8364;" becomes "€".
  return {
    wcVersion: environment.version ?? '?',
    wpVersion: environment.wp_version ?? '?',
    phpVersion: environment.php_version ?? '?',
    currency: settings.currency ?? '?',
    // Sent as it stands in a page: "&#82;".
    currencySymbol: (settings.currency_symbol ?? '').replace(/&#(\d+);/g, (_, code) =>
      String.fromCodePoint(Number(code)),
    ),
    pricesInclTax,
    latencyMs,
    ordersReachable,
  }
}

/** Tries a web shop: the one that is linked, or what was typed before the first save. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    storeId: z.uuid().nullish(),
    branchId: z.uuid().nullish(),
    storeUrl: z.string().max(300).nullish(),
    consumerKey: z.string().trim().max(200).nullish(),
    consumerSecret: z.string().trim().max(200).nullish(),
  }),
  async ask({ input, read, setting }) {
    if (input.storeId) return askLinkedShop({ read, setting }, input, look)
    const { branchId, storeUrl, consumerKey, consumerSecret } = input
    // The query gives one row without columns if the right is there. Without a branch id it
    // compares null, which matches nothing, so the answer is null and run refuses with 403.
    const [branch] = await read(`select where $1 = any (access.branches('manager'))`, [branchId ?? null])
    if (!branch) return null
    return tried(async (calls) => {
      const keys = { consumerKey: consumerKey ?? '', consumerSecret: consumerSecret ?? '' }
      return look(shopWith(shopAddress(storeUrl ?? '', setting), keys, setting), calls)
    })
  },
  async run(call): Promise<{ ok: true; info: ShopInfo }> {
    // This has to branch on storeId just as ask does, because the two ways leave answers that are
    // unpacked differently.
    if (call.input.storeId) return { ok: true, info: (await answerOf<ShopInfo>(call)).answer }
    const asked = call.answer as Awaited<ReturnType<typeof tried<ShopInfo>>> | null
    if (!asked) throw new Refusal('You have no right to set up the online store of this branch.', {}, 403)
    if (!asked.answer) throw new Refusal(asked.error!.message, { code: asked.error!.code })
    return { ok: true, info: asked.answer }
  },
})
