/*
 * Receives orders posted by delivery platforms and stores them for the branch behind the store.
 * The query string names the store, whose secret must match the signature before the body is
 * looked at. A new order is inserted with its items; one that is known already only has its status
 * moved on. That makes repeated posts harmless, and they get the same 200.
 */
import { z } from 'zod'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { type PlatformOrder, platformOrder } from './platformOrder'
import { openSecret } from './secret'
import { isSigned } from './signature'

/**
 * takesOrders is true only while the platform link, the store and the branch are all active.
 */
interface Store {
  branchId: string
  platform: string
  platformId: string
  secret: string | null
  takesOrders: boolean
  acceptsAlone: boolean
  prepMinutes: number | null
}

/**
 * Takes the orders that a delivery platform posts for a store. Who signs with the company's secret may post. Platforms look at
 * the status alone, and send an order again after any that isn't 200: so a refusal has a status of its own here.
 */
export default serverFunction({
  access: 'anyone',
  // Nothing is said about the order before it is known who sends it.
  input: z.looseObject({}).catch({}),
  async run(call): Promise<{ ok: true }> {
    const store = await storeOf(call)
    const secret = store?.secret && (await openSecret(call.setting, store.platformId, store.secret))
    // An unknown store, a missing secret and a wrong signature share one answer, so it does not
    // reveal which of them was the case.
    if (!store || !secret || !(await isSigned({ request: call.request, secret }))) {
      throw new Refusal('No store of this name takes orders with this signature.', {}, 401)
    }
    if (!store.takesOrders) throw new Refusal('This store takes no orders from here at present.', {}, 409)
    // Checked here rather than by the input schema, which lets anything through so that a bad
    // signature is answered before a bad order.
    const order = platformOrder.safeParse(call.input)
    if (!order.success) throw new Refusal(z.prettifyError(order.error), {}, 422)
    // addOrder must come first: its insert decides whether the order is new, and moveOn needs an
    // existing row.
    if (!(await addOrder(call, store, order.data))) await moveOn(call, store, order.data)
    return { ok: true }
  },
})

type Call = Pick<FunctionCall<unknown>, 'sql' | 'request'>

async function storeOf({ sql, request }: Call): Promise<Store | undefined> {
  const { searchParams } = new URL(request.url)
  // Both names come from the URL. A missing one is passed as null, which equals nothing in SQL, so
  // no store is found and the post ends in 401. The join also demands that the branch belongs to
  // the company that owns the platform link.
  const { rows } = await sql.query<Store>(
    `select store.branch_id as "branchId", store.platform, platform_id as "platformId", webhook_secret as secret,
       linked.is_active and store.is_active and branches.is_active as "takesOrders",
       auto_accept as "acceptsAlone", default_prep_minutes as "prepMinutes"
     from delivery_platform_stores as store
     join delivery_platforms as linked on linked.id = platform_id
     join branches on branches.id = store.branch_id and customer_id = linked.tenant_id
     where store.platform = $1 and platform_store_id = $2`,
    [searchParams.get('platform'), searchParams.get('store_id')],
  )
  return rows[0]
}

/** False for one that is known already. */
async function addOrder({ sql }: Call, store: Store, order: PlatformOrder): Promise<boolean> {
  // The conflict clause settles races between two posts of one order: only one gets an id back.
  // Only a received order is accepted automatically; one whose first call says cancelled is stored
  // as cancelled.
  const { rows } = await sql.query<{ id: string }>(
    `insert into platform_orders (
       branch_id, platform, platform_order_id, status, order_total, platform_commission,
       customer_name, customer_phone, delivery_address, notes, estimated_prep_minutes)
     values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11)
     on conflict (branch_id, platform, platform_order_id) do nothing returning id`,
    [
      store.branchId,
      store.platform,
      order.order_id,
      order.status === 'received' && store.acceptsAlone ? 'accepted' : order.status,
      order.order_total,
      order.platform_commission,
      order.customer_name || null,
      order.customer_phone || null,
      order.delivery_address || null,
      order.notes || null,
      store.prepMinutes,
    ],
  )
  const [added] = rows
  if (!added) return false
  // Reached for a new order alone, so a repeated post cannot double the items. position counts
  // from 0 and keeps the platform's sequence.
  await sql.query(
    `insert into platform_order_items (order_id, name, quantity, unit_price, position)
     select $1, name, quantity, unit_price, position
     from jsonb_to_recordset($2) as item (name text, quantity numeric, unit_price numeric, position integer)`,
    [added.id, JSON.stringify(order.items.map((item, position) => ({ ...item, position })))],
  )
  return true
}

/** Calls come late and twice. What is over stays as it is. */
async function moveOn({ sql }: Call, store: Store, order: PlatformOrder): Promise<void> {
  // A repeated first call must not pull an order back that the branch has accepted meanwhile.
  if (order.status === 'received') return
  // Matches only orders still under way. One that is picked up stays so when a cancellation
  // arrives afterwards, and the update then simply changes no row.
  await sql.query(
    `update platform_orders set status = $4
     where (branch_id, platform, platform_order_id) = ($1, $2, $3)
       and status in ('received', 'accepted', 'preparing', 'ready')`,
    [store.branchId, store.platform, order.order_id, order.status],
  )
}
