/*
 * Sends a branch's priced products to a delivery platform and records the outcome. The work has
 * two halves: ask reads the link and the menu and talks to the platform, then run receives its
 * answer and writes the log. A failed sending travels between them as text rather than as an
 * exception, because run has to log it before it refuses.
 */
import { z } from 'zod'
import { type AskCall, Refusal, serverFunction } from '../runtime/define'
import { openSecret } from './secret'
import { SIGNATURE, signatureOf } from './signature'

/**
 * A platform that takes longer has its request aborted, which ends in the catch in ask like a
 * broken connection.
 */
const PATIENCE_MS = 20_000

interface Link {
  tenantId: string
  platform: string
  storeId: string
  secret: string | null
}

interface Item {
  id: string
  sku: string
  name: string
  description: string | null
  category: string | null
  /** In rand, with VAT, as at the branch's tills. */
  price: number
}

/**
 * sent and left add up to what the branch lists. With five products, one of them without a price,
 * success gives 4 and 1, and failure gives 0 and 5.
 */
interface Push {
  tenantId: string
  startedAt: Date
  sent: number
  left: number
  failure?: string
}

/** Sends a delivery platform what a branch sells, and writes down how that went. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ platform_id: z.uuid(), branch_id: z.uuid() }),
  async ask({ input, setting, read }): Promise<Push | undefined> {
    const link = await linkOf(read, input)
    if (!link) return undefined
    const startedAt = new Date()
    const listed = await menuOf(read, input.branch_id)
    // Without a price, the platform would give it away.
    const items = listed.filter(({ price }) => price > 0)
    // Catches what send throws, such as a lost connection or a timeout. A refusal by the platform
    // is no exception: send returns it as text with its status.
    const failure = await send(items).catch((error: Error) => {
      console.error(`${link.platform} did not take a menu:`, error)
      return 'The platform could not be reached. Please try again later.'
    })
    const sent = failure ? 0 : items.length
    return { tenantId: link.tenantId, startedAt, sent, left: listed.length - sent, failure }

    // Returns the reason for a failure, or undefined when the platform took the menu. The
    // conditions that need no network are checked first.
    async function send(menu: Item[]): Promise<string | undefined> {
      // The platform's name picks the setting: uber_eats reads MENU_ADDRESS_UBER_EATS.
      const address = setting(`MENU_ADDRESS_${link!.platform.toUpperCase()}`)
      if (!address) return 'There is no address yet to which this platform takes menus.'
      if (!link!.secret) return 'Without a webhook secret, the platform would not know who sends the menu.'
      if (!menu.length) return 'This branch sells nothing that has a price.'
      // Serialised once, because the signature has to cover exactly the text that is sent.
      const body = JSON.stringify({ store_id: link!.storeId, items: menu })
      const signature = await signatureOf(await openSecret(setting, input.platform_id, link!.secret), body)
      const { ok, status } = await fetch(address, {
        method: 'POST',
        headers: { 'content-type': 'application/json', [SIGNATURE]: signature },
        body,
        signal: AbortSignal.timeout(PATIENCE_MS),
      })
      return ok ? undefined : `The platform refused the menu (${status}).`
    }
  },
  async run({ sql, keep, answer }): Promise<{ ok: true; items: number }> {
    // Undefined when ask found no store linking this branch to this platform; nothing is logged
    // then.
    const push = answer as Push | undefined
    if (!push) throw new Refusal('This branch has no store at the platform any more.')
    const { tenantId, startedAt, sent, left, failure } = push
    await sql.query(
      `insert into delivery_menu_sync_logs (tenant_id, sync_type, status, items_synced, items_failed, started_at)
       values ($1, 'menu', $2, $3, $4, $5)`,
      [tenantId, failure ? 'failed' : 'completed', sent, left, startedAt],
    )
    // Has to come before the refusal below, so that the log row of a failed sending outlasts it.
    await keep()
    if (failure) throw new Refusal(failure)
    return { ok: true, items: sent }
  },
})

type Read = AskCall<unknown>['read']

async function linkOf(read: Read, input: { platform_id: string; branch_id: string }) {
  const [link] = await read<Link>(
    `select linked.tenant_id as "tenantId", linked.platform, platform_store_id as "storeId", webhook_secret as secret
     from delivery_platform_stores join delivery_platforms as linked on linked.id = platform_id
     where platform_id = $1 and branch_id = $2`,
    [input.platform_id, input.branch_id],
  )
  return link
}

function menuOf(read: Read, branchId: string): Promise<Item[]> {
  // A product without any price can come back as null here despite the type; the filter in ask
  // drops it, as null > 0 is false.
  return read<Item>(
    `select products.id, sku, name, description, category,
       internal.till_price(retail_incl, base_price, vat_type, branch_products.price)::float8 as price
     from branch_products join products on products.id = product_id
     where branch_id = $1 and is_available and is_active
     order by name, products.id`,
    [branchId],
  )
}
