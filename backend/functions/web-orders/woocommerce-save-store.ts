/*
 * Saves the address, keys and settings of a branch's web shop, and decides whether a changed
 * address means the same shop or another one. The ask step compares the shops while nothing is
 * written yet. Then run checks the rights, settles address and keys, and lets linkTo keep, move or
 * replace the link. Keys and settings are stored last, because they hang on the store id that
 * linkTo returns.
 */
import { z } from 'zod'
import { receiverOf, tried } from '../../storefront/linked'
import {
  cutLink,
  isSameShop,
  type KnownOrder,
  LATEST_ORDERS,
  makeLink,
  moveLink,
} from '../../storefront/links'
import { seal, unseal } from '../../storefront/sealed'
import { hostOf, noteShopCalls, ShopError, type ShopKeys, shopAddress, shopWith } from '../../storefront/shop'
import { type AskCall, type FunctionCall, Refusal, serverFunction } from '../runtime/define'

/**
 * Whole numbers only, since the settings are read back as integer columns in SAVE_SETTINGS, where
 * 1.5 would fail.
 */
const minutes = z.number().int().min(1).max(100_000)

/**
 * Keys are trimmed before their length is checked, so one made of blanks is refused. The names
 * under settings must stay equal to the quoted column names in SAVE_SETTINGS.
 */
const request = z.object({
  branchId: z.uuid(),
  tenantId: z.uuid(),
  storeUrl: z.string().trim().min(1, 'Store URL is required').max(300),
  /** Left out where the stored ones stay. */
  consumerKey: z.string().trim().min(1).max(200).nullish(),
  consumerSecret: z.string().trim().min(1).max(200).nullish(),
  settings: z.object({
    active: z.boolean(),
    publishAllProducts: z.boolean(),
    autoPrintKitchen: z.boolean(),
    reserveStockOnOrder: z.boolean(),
    reservationTtlMinutes: minutes,
    outOfStockBehaviour: z.enum(['hide', 'backorder']),
    readyStatusSlug: z.string().trim().max(60),
    supportsDelivery: z.boolean(),
    syncIntervalMinutes: minutes,
  }),
})

type Input = z.output<typeof request>

interface Stored {
  id: string
  storeUrl: string
  sealed: string | null
}

/**
 * No row comes back both for a branch without a store and for one that the caller doesn't manage.
 * The left join leaves sealed null where a store has no keys.
 */
const STORED = `
  select store.id, store_url as "storeUrl", sealed
  from woocommerce_stores as store left join internal.web_shop_keys on store_id = store.id
  where branch_id = $1 and branch_id = any (access.branches('manager'))`

/**
 * Turns a ShopError about the address into a refusal with the same message and code. On a first
 * save nothing was compared beforehand, so this is where a bad address is caught.
 */
const typedAddress = (storeUrl: string, setting: AskCall<unknown>['setting']): string => {
  try {
    return shopAddress(storeUrl, setting)
  } catch (error) {
    if (error instanceof ShopError) throw new Refusal(error.message, { code: error.code })
    throw error
  }
}

/** Stored keys open for the host that they were typed for, and are sent to no other. */
async function keysFor(
  { consumerKey, consumerSecret }: Input,
  storeUrl: string,
  stored: Stored | undefined,
  setting: AskCall<unknown>['setting'],
): Promise<ShopKeys> {
  // A typed pair wins over stored keys. Half a pair is refused even where stored keys would open,
  // so that a new key is never joined to an old secret.
  if (consumerKey && consumerSecret) return { consumerKey, consumerSecret }
  if (!stored) throw new Refusal('Consumer key and secret are required for the first save')
  if (consumerKey || consumerSecret) throw new Refusal('Enter the consumer key and the secret together.')
  const kept = await unseal<ShopKeys>(stored.sealed ?? '', hostOf(storeUrl), setting('SEALING_KEY')).catch(
    () => null,
  )
  if (kept) return kept
  throw new Refusal('The stored keys belong to another address. Enter the consumer key and secret again.')
}

/** Has the address changed, and is it that of another shop? */
async function comparedShops({ input, read, setting }: AskCall<Input>) {
  const [stored] = await read<Stored>(STORED, [input.branchId])
  // Null stands for a first save as well as for a missing right. The branch query in run tells the
  // two apart.
  if (!stored) return null
  const known = await read<KnownOrder>(LATEST_ORDERS, [stored.id])
  return tried(async (calls) => {
    const storeUrl = shopAddress(input.storeUrl, setting)
    // An unchanged address settles it without a request to the shop. The other early answers give
    // false, which makes linkTo start a new link unless run refuses first.
    if (storeUrl === stored.storeUrl) return { isSame: true }
    // Nothing could be mistaken for anything.
    if (known.length === 0) return { isSame: false }
    const { consumerKey, consumerSecret } = input
    const keys =
      consumerKey && consumerSecret
        ? { consumerKey, consumerSecret }
        : await unseal<ShopKeys>(stored.sealed ?? '', hostOf(storeUrl), setting('SEALING_KEY')).catch(
            () => null,
          )
    // It is refused for want of keys.
    if (!keys) return { isSame: false }
    return { isSame: await isSameShop(shopWith(storeUrl, keys, setting), calls, known) }
  })
}

/** Links a branch to its web shop, or changes the link. */
export default serverFunction({
  access: 'signed-in',
  input: request,
  ask: comparedShops,
  async run(call): Promise<{ ok: true; webhookUrl: string; webhookSecret: string }> {
    const { sql, input, setting, keep } = call
    // The lock makes saves that reach this row together take turns, yet lets others insert rows
    // that refer to the branch. The tenant must match too, not just the right to the branch.
    const { rows: branches } = await sql.query(
      `select from branches where id = $1 and customer_id = $2 and id = any (access.branches('manager')) for no key update`,
      [input.branchId, input.tenantId],
    )
    if (!branches.length)
      throw new Refusal('You have no right to set up the online store of this branch.', {}, 403)
    const storeUrl = typedAddress(input.storeUrl, setting)
    // Read again under the lock, because the link may have changed since the ask step looked.
    const { rows } = await sql.query<Stored>(STORED, [input.branchId])
    const stored = rows[0]
    const keys = await keysFor(input, storeUrl, stored, setting)
    const compared = call.answer as Awaited<ReturnType<typeof comparedShops>>
    // The calls are noted before the error is thrown; the other way round, a failed comparison
    // would leave no trace of them.
    if (stored && compared) {
      await noteShopCalls(sql, { branchId: input.branchId, storeId: null }, compared.calls)
      await keep()
      if (compared.error) throw new Refusal(compared.error.message, { code: compared.error.code })
    }
    // Only a plain true moves the link. A comparison that is absent or gave no answer counts as
    // another shop.
    const storeId = await linkTo(sql, input.branchId, storeUrl, stored, compared?.answer?.isSame === true)
    // Keys are sealed anew on each save, also when the stored ones were kept, so they are bound to
    // the host of the address just saved.
    await sql.query(
      `insert into internal.web_shop_keys (store_id, sealed) values ($1, $2)
       on conflict (store_id) do update set sealed = excluded.sealed, changed_at = now()`,
      [storeId, await seal(keys, hostOf(storeUrl), setting('SEALING_KEY'))],
    )
    // All settings travel as one JSON value. A new one has to be added to the request schema, to
    // the set list and to the columns of given.
    const { rows: saved } = await sql.query<{ secret: string }>(SAVE_SETTINGS, [
      storeId,
      JSON.stringify(input.settings),
    ])
    // The address carries the store id, so it stays the same after a move but differs once a link
    // was replaced.
    return {
      ok: true,
      webhookUrl: `${receiverOf(call.request, setting)}?store_id=${storeId}`,
      webhookSecret: saved[0]!.secret,
    }
  },
})

/**
 * Returns the id to save under: a new one for a first save or another shop, the stored one for an
 * unchanged address or a moved shop.
 */
async function linkTo(
  sql: FunctionCall<Input>['sql'],
  branchId: string,
  storeUrl: string,
  stored: Stored | undefined,
  isSame: boolean,
): Promise<string> {
  if (!stored) return makeLink(sql, branchId, storeUrl)
  if (stored.storeUrl === storeUrl) return stored.id
  if (isSame) {
    await moveLink(sql, stored.id, storeUrl)
    return stored.id
  }
  // The payment map is not among the submitted settings, so it is read before the old link is cut
  // and then written to the new one.
  const { rows } = await sql.query<{ map: object }>(
    'select payment_method_map as map from woocommerce_stores where id = $1',
    [stored.id],
  )
  await cutLink(sql, stored.id)
  const id = await makeLink(sql, branchId, storeUrl)
  await sql.query('update woocommerce_stores set payment_method_map = $2 where id = $1', [
    id,
    JSON.stringify(rows[0]!.map),
  ])
  return id
}

/** Any of them may change what the shop is to show, and whoever has saved looks there next. */
const SAVE_SETTINGS = `
  update woocommerce_stores set
    active = given.active, publish_all_products = "publishAllProducts", auto_print_kitchen = "autoPrintKitchen",
    reserve_stock_on_order = "reserveStockOnOrder", reservation_ttl_minutes = "reservationTtlMinutes",
    out_of_stock_behaviour = "outOfStockBehaviour", ready_status_slug = "readyStatusSlug",
    supports_delivery = "supportsDelivery", sync_interval_minutes = "syncIntervalMinutes",
    goods_told_at = null, next_ask_at = now()
  from jsonb_to_record($2) as given(
    active boolean, "publishAllProducts" boolean, "autoPrintKitchen" boolean, "reserveStockOnOrder" boolean,
    "reservationTtlMinutes" integer, "outOfStockBehaviour" text, "readyStatusSlug" text, "supportsDelivery" boolean,
    "syncIntervalMinutes" integer)
  where id = $1
  returning webhook_secret as secret`
