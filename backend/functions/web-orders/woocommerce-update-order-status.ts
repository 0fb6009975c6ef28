import { z } from 'zod'
import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { type Place, placeOf, terminalAuth } from '../runtime/terminals'
import { sellWebOrder } from './sellWebOrder'
import { linesOf, lockWebOrder, type WebOrder, type WebOrderLine } from './webOrder'

const request = z.object({
  orderId: z.uuid(),
  /**
   * `load` brings the order to the till that asks, `release` gives it back. `ready` and `collected` tell the shop, `cancel` takes
   * it away.
   */
  action: z.enum(['load', 'release', 'ready', 'collected', 'cancel']),
  /** Loads it although another till has it. */
  takeOver: z.boolean().nullish(),
  /** The till that had put it into the held orders, from which it comes now. */
  heldAt: z.uuid().nullish(),
  /** The kitchen has been told by the till that gives it back. */
  isWithKitchen: z.boolean().nullish(),
  reason: z.string().trim().max(500).nullish(),
  signedByName: z.string().trim().max(200).nullish(),
  branchId: z.uuid().nullish(),
  terminalAuth: terminalAuth.nullish(),
})

interface LoadedOrder {
  id: string
  number: string
  paidOnline: boolean
  total: number
  customerName: string | null
  customerNote: string | null
  fulfilmentType: string | null
  /** A slip is out, or is coming out, at one of the tills: its dishes are not to be sent again. */
  isWithKitchen: boolean
  lines: WebOrderLine[]
}

interface Reply {
  ok: true
  order?: LoadedOrder
}

type Call = FunctionCall<z.infer<typeof request>>

/** Moves an order of the branch's web shop on. */
export default serverFunction({
  access: 'anyone',
  input: request,
  async run(call): Promise<Reply> {
    const { sql, input } = call
    // Whoever hands goods out may be anybody of the shop. An order is taken away at a till, or by a manager.
    const openToStaff = input.action === 'ready' || input.action === 'collected'
    const place = await placeOf(call, input, { openToStaff })
    const order = await lockWebOrder(sql, input.orderId, place.branchId)
    switch (input.action) {
      case 'load':
        return { ok: true, order: await load(call, order, place) }
      case 'release':
        await release(sql, order, place, input.isWithKitchen === true)
        break
      case 'ready':
        await makeReady(sql, order)
        break
      case 'collected':
        await collect(call, order, place)
        break
      case 'cancel':
        await cancel(call, order)
    }
    return { ok: true }
  },
})

const STATES: Record<string, string> = {
  reserved: 'not paid yet',
  loaded_at_pos: 'at a till',
  completed: 'completed',
  cancelled: 'cancelled',
  failed: 'cancelled: its payment failed',
}

const movedOn = ({ name, state }: WebOrder) =>
  new Refusal(`Order ${name} is ${STATES[state] ?? state}.`, { code: 'CHANGED' })

/** $10 would be rung up as R10. */
function demandRand({ name, currency }: WebOrder): void {
  if (!currency || currency === 'ZAR') return
  throw new Refusal(`Order ${name} is in ${currency}. A till sells in rand.`, { code: 'INVALID' })
}

async function load({ sql, input }: Call, order: WebOrder, place: Place): Promise<LoadedOrder> {
  if (!place.terminalId) throw new Refusal('An order is loaded at a till.', { code: 'OTHER_BRANCH' })
  if (order.tillora_sale_id) {
    throw new Refusal(`Order ${order.name} was rung up already.`, { code: 'ORDER_SETTLED' })
  }
  if (order.state !== 'received' && order.state !== 'loaded_at_pos') throw movedOn(order)
  demandRand(order)
  const isElsewhere = order.state === 'loaded_at_pos' && order.loaded_terminal_id !== place.terminalId
  if (isElsewhere && !input.takeOver && order.loaded_terminal_id !== input.heldAt) {
    const where = order.till ? `At ${order.till}` : 'At another till'
    throw new Refusal(`${where} since ${order.loadedClock}`, { code: 'TAKEN' })
  }
  const isWithKitchen = order.kitchen_printed_at ? order.kitchen_slips !== 0 : order.isPrinting
  await sql.query(
    `update woocommerce_orders set state = 'loaded_at_pos', loaded_terminal_id = $2,
       -- This till tells the kitchen now, with what else is on the sale.
       kitchen_claimed_at = case when $4 then kitchen_claimed_at end,
       loaded_at = case when $3 then now() else coalesce(loaded_at, now()) end
     where id = $1`,
    [order.id, place.terminalId, isElsewhere || order.state === 'received', isWithKitchen],
  )
  return {
    id: order.id,
    number: order.name,
    paidOnline: order.paid_online,
    total: order.total ?? 0,
    customerName: order.customer_name,
    customerNote: order.customer_note,
    fulfilmentType: order.fulfilment_type,
    isWithKitchen,
    lines: await linesOf(sql, order),
  }
}

/**
 * The cart was cleared. Nothing happens when another till has the order by now, or it is sold. What another till had claimed for
 * the kitchen is for that one to confirm.
 */
async function release(sql: Sql, order: WebOrder, place: Place, isWithKitchen: boolean): Promise<void> {
  const isTold = isWithKitchen && !order.kitchen_claimed_at
  await sql.query(
    `update woocommerce_orders set state = 'received', loaded_at = null, loaded_terminal_id = null,
       kitchen_claimed_at = case when $3 then now() else kitchen_claimed_at end,
       kitchen_printed_at = case when $3 then coalesce(kitchen_printed_at, now()) else kitchen_printed_at end,
       kitchen_slips = case when $3 then greatest(kitchen_slips, 1) else kitchen_slips end
     where id = $1 and state = 'loaded_at_pos' and tillora_sale_id is null and loaded_terminal_id = $2`,
    [order.id, place.terminalId, isTold],
  )
}

const tellShop = (sql: Sql, order: WebOrder, status: string) =>
  sql.query(`select internal.tell_web_shop($1, 'order_status', $2, $3)`, [
    order.store_id,
    String(order.wc_order_id),
    JSON.stringify({ status }),
  ])

async function makeReady(sql: Sql, order: WebOrder): Promise<void> {
  // Pressed twice, or its answer was lost.
  if (order.ready_at) return
  if (order.state !== 'received' && order.state !== 'loaded_at_pos') throw movedOn(order)
  await sql.query('update woocommerce_orders set ready_at = now() where id = $1', [order.id])
  if (order.readySlug) await tellShop(sql, order, order.readySlug)
}

async function collect({ sql, input, caller }: Call, order: WebOrder, place: Place): Promise<void> {
  if (!input.signedByName)
    throw new Refusal('Please enter the name of the person collecting.', { code: 'INVALID' })
  if (order.state === 'completed') return
  if (order.state !== 'received' && order.state !== 'loaded_at_pos') throw movedOn(order)
  if (!order.tillora_sale_id) {
    if (!order.paid_online) {
      throw new Refusal(
        `Order ${order.name} is not paid yet. Load it at a till and take the payment first.`,
        {
          code: 'INVALID',
        },
      )
    }
    demandRand(order)
    // Whoever hands goods out from a page of his own answers for it by name.
    await sellWebOrder(sql, order, place, place.terminalId ? null : caller.userId)
  }
  await sql.query(
    `update woocommerce_orders set state = 'completed', completed_at = now(), signed_by_name = $2,
       ready_at = coalesce(ready_at, now())
     where id = $1`,
    [order.id, input.signedByName],
  )
  await tellShop(sql, order, 'completed')
}

async function cancel({ sql, input }: Call, order: WebOrder): Promise<void> {
  if (order.state === 'cancelled') return
  if (order.state === 'completed' || order.state === 'failed') throw movedOn(order)
  if (order.tillora_sale_id) {
    throw new Refusal(`Order ${order.name} was rung up. Refund its sale instead.`, { code: 'ORDER_SETTLED' })
  }
  await sql.query(
    `update woocommerce_orders set state = 'cancelled', cancelled_here = true, cancelled_at = now(), cancel_reason = $2
     where id = $1`,
    [order.id, input.reason || null],
  )
  await tellShop(sql, order, 'cancelled')
}
