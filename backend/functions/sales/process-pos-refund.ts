import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import { allowedBy, LIFE_MINUTES, personAllowing } from '../runtime/approvals'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { refusalOf } from '../runtime/refusalOf'
import { placeOf, terminalAuth } from '../runtime/terminals'
import { type RefundDetails, refundDetails } from '../sync-terminal-data/refunds/refundDetails'

const request = z.object({
  /** Made before the first attempt. Sent again under it, the refund stays one. Its voucher has the same id. */
  refundId: z.uuid(),
  branchId: z.uuid(),
  originalSaleId: z.uuid(),
  reason: z.string().trim().min(1),
  tender: z.enum(['cash', 'card', 'voucher']),
  /** All that is left of the sale. */
  fullSaleRefund: z.boolean().nullish(),
  lines: z.array(z.object({ saleItemId: z.uuid(), quantity: z.number().positive() })),
  /** The serialised units that came back. */
  stockUnitIds: z.array(z.uuid()).nullish(),
  activeWaiterId: z.uuid().nullish(),
  approval: allowedBy.shape.approval,
  terminalAuth: terminalAuth.nullish(),
  clientFlow: z.string().nullish(),
  clientAppVersion: z.string().nullish(),
})

/**
 * Takes goods back into stock and says what they are worth. For cash and card the till then makes the sale below zero
 * that pays them out; for a voucher that happens here.
 */
export default serverFunction({
  access: 'anyone',
  input: request,
  async run(call): Promise<{ ok: true; duplicate: boolean } & RefundDetails> {
    const place = await placeOf(call, call.input)
    try {
      return { ok: true, ...(await refund({ ...call, place })) }
    } catch (error) {
      throw refusalOf(error)
    }
  },
})

async function refund(
  call: FunctionCall<z.infer<typeof request>> & { place: Awaited<ReturnType<typeof placeOf>> },
) {
  const { sql, input, place } = call
  const { refundId, originalSaleId, tender, reason, stockUnitIds } = input
  const { rows } = await sql.query<Pick<Row<'sales'>, 'payment_status' | 'order_status'>>(
    'select payment_status, order_status from sales where id = $1 and branch_id = $2 for no key update',
    [originalSaleId, place.branchId],
  )
  const sale = rows[0]
  if (!sale) throw new Refusal('This sale is not known at this branch.', { code: 'INVALID' })
  const askPerson = () =>
    personAllowing(call, { staffId: input.activeWaiterId, approval: input.approval }, 'return_item')
  // Before a manager's word is taken, which counts once.
  const known = await refundDetails(sql, place, refundId)
  if (known) {
    if (known.saleId !== originalSaleId) {
      throw new Refusal('This refund belongs to another sale.', { code: 'INVALID' })
    }
    // Every till can read the ids, and the code of a voucher is money. Whoever has had no answer asks again at once.
    const isOver = Date.parse(known.createdAt) < Date.now() - LIFE_MINUTES * 60_000
    if (known.voucher && isOver) await askPerson()
    return { ...known, duplicate: true }
  }
  if (sale.payment_status !== 'completed' || sale.order_status !== 'completed') {
    throw new Refusal('Only a paid sale can be refunded.', { code: 'INVALID' })
  }
  const person = await askPerson()
  const lines = input.fullSaleRefund
    ? (
        await sql.query<{ saleItemId: string; quantity: number }>(
          `select id as "saleItemId", quantity - returned as quantity from internal.refundable_lines($1)
           where part_of is null and subtotal >= 0 and quantity > returned`,
          [originalSaleId],
        )
      ).rows
    : input.lines
  if (lines.length === 0 && !input.fullSaleRefund) {
    throw new Refusal('Choose what comes back.', { code: 'INVALID' })
  }
  await sql.query(
    `select internal.refund_sale($1, sales, $3, jsonb_build_object(
       'tender', $4::text, 'reason', $5::text, 'stockUnitIds', $6::jsonb, 'approvedBy', $7::uuid,
       'refundedBy', coalesce(internal.known_person($8, $9), $7)))
     from sales where id = $2`,
    [
      refundId,
      originalSaleId,
      JSON.stringify(lines),
      tender,
      reason,
      JSON.stringify(stockUnitIds ?? []),
      person.id,
      place.terminalId ? (input.activeWaiterId ?? null) : call.caller.userId,
      place.tenantId,
    ],
  )
  if (tender === 'voucher') {
    await sql.query('select internal.pay_refund_by_voucher($1, $2)', [refundId, place.terminalId])
  }
  return { ...(await refundDetails(sql, place, refundId))!, duplicate: false }
}
