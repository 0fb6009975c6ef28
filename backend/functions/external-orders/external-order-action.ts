import { z } from 'zod'
import { allowedBy, type Person, personAllowing } from '../runtime/approvals'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { type Place, placeOf, terminalAuth } from '../runtime/terminals'
import { isRepeated } from '../sync-terminal-data/orders/tables'
import { noteVoided } from '../sync-terminal-data/sales/noteVoided'
import { acceptOrder, type ExternalOrder, movedMeanwhile } from './acceptOrder'

const request = z.object({
  orderId: z.uuid(),
  action: z.enum(['accept', 'ready', 'collected', 'decline', 'cancel_void']),
  /** Made before the first attempt. One that arrives again is answered like the first. */
  requestId: z.uuid().nullish(),
  reason: z.string().trim().max(500).nullish(),
  /** Taking an order away needs somebody who may void. */
  allowed: allowedBy.nullish(),
  branchId: z.uuid().nullish(),
  terminalAuth: terminalAuth.nullish(),
})

interface Moved {
  ok: true
  /** The till's sale that carries the order. */
  saleId: string | null
  /** Where the dishes of an order that was just accepted are made, by the ids of its lines. */
  stations?: Record<string, string | null>
}

/** Moves an order of the app, the web shop or a delivery service on, or takes it away. */
export default serverFunction({
  access: 'anyone',
  input: request,
  async run(call): Promise<Moved> {
    const { sql, input } = call
    // Whoever accepts an order prints its slips: from a phone the kitchen would hear nothing of it.
    const place = await placeOf(call, input)
    // Payments lock the sale first, then the order that it belongs to.
    await sql.query(
      `select from sales where id = (select tillora_sale_id from external_orders where id = $1) for no key update`,
      [input.orderId],
    )
    const { rows: found } = await sql.query<{ order: ExternalOrder }>(
      `select to_jsonb(external_orders) as order from external_orders
       where id = $1 and branch_id = $2 for no key update`,
      [input.orderId, place.branchId],
    )
    const order = found[0]?.order
    if (!order) throw new Refusal('This order is not here any more.', { code: 'NOT_FOUND' })
    const isAnswered = input.requestId ? await isRepeated(sql, place, input.requestId) : false
    if (input.action === 'accept') return acceptOrder({ ...call, place }, order, isAnswered)
    if (!isAnswered) await move({ ...call, place }, order)
    return { ok: true, saleId: order.tillora_sale_id }
  },
})

const BEFORE = { ready: 'accepted', collected: 'ready' } as const

type MoveCall = FunctionCall<z.infer<typeof request>> & { place: Place }

async function move(call: MoveCall, order: ExternalOrder): Promise<void> {
  const { action } = call.input
  if (action === 'decline') return decline(call, order)
  if (action === 'cancel_void') return cancelAndVoid(call, order)
  if (action === 'accept') return
  if (order.state !== BEFORE[action]) throw movedMeanwhile(order)
  await setState(call, order, action)
}

const setState = ({ sql }: MoveCall, order: ExternalOrder, state: string) =>
  sql.query('update external_orders set state = $2 where id = $1', [order.id, state])

async function decline(call: MoveCall, order: ExternalOrder): Promise<void> {
  const { sql, place, input } = call
  if (order.state !== 'pending' || order.tillora_sale_id) throw movedMeanwhile(order)
  const person = await personAllowing(call, input.allowed ?? {}, 'void_transactions')
  await setState(call, order, 'cancelled')
  await sql.query(
    `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, old_data, new_data)
     values ('external_order_declined', 'external_orders', $1, $2, $3, $4, $5, $6)`,
    [
      order.id,
      place.tenantId,
      place.branchId,
      person.id,
      JSON.stringify(order),
      JSON.stringify({ terminal_id: place.terminalId, ...authorised(person), reason: input.reason }),
    ],
  )
}

const authorised = ({ id, name }: Person) => ({ authorized_by_id: id, authorized_by_name: name })

async function cancelAndVoid(call: MoveCall, order: ExternalOrder): Promise<void> {
  const { sql, input } = call
  const saleId = order.tillora_sale_id
  if (!saleId || !['pending', 'accepted', 'ready'].includes(order.state)) throw movedMeanwhile(order)
  const person = await personAllowing(call, input.allowed ?? {}, 'void_transactions')
  const { rows } = await sql.query<{ isOpen: boolean; isVoided: boolean }>(
    `select payment_status = 'pending' and access.is_unpaid(id) as "isOpen", payment_status = 'voided' as "isVoided"
     from sales where id = $1 for update`,
    [saleId],
  )
  // A tab whose last line was taken off at a till is void already.
  if (!rows[0]?.isVoided) {
    if (!rows[0]?.isOpen) {
      throw new Refusal('This order was paid. Refund its sale instead.', { code: 'ORDER_SETTLED' })
    }
    await noteVoided(call, 'external_order_cancelled', [saleId], person, input.reason)
    await sql.query(`update sales set payment_status = 'voided', payment_method = 'voided' where id = $1`, [
      saleId,
    ])
  }
  await setState(call, order, 'cancelled')
}
