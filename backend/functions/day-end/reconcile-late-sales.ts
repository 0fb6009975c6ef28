/*
 * Takes late sales off the review queue and applies one decision to them. The request names one
 * queue row; dayOf turns it into a branch, a trading date and perhaps a closure, and the day-end
 * lock is requested for that branch before anything is changed. An update then claims the waiting
 * rows, and settle applies the action to their sales and writes the audit entry. The answer counts
 * queue rows, not sales.
 */
import { z } from 'zod'
import { type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { placeOf } from '../runtime/terminals'

const request = z.object({
  branchId: z.uuid(),
  /** A row of `late_sales_reconciliation_queue`. */
  queueId: z.uuid(),
  action: z.enum(['amend_prior', 'roll_forward', 'discard']),
  notes: z.string().trim().nullish(),
  /** Settles all that came from the same till for the same day: a weekend offline is hundreds of sales. */
  wholeTill: z.boolean().default(false),
})
type Call = FunctionCall<z.infer<typeof request>>

/**
 * A queue row may have no sale. It is still marked settled and counted, but adds nothing to the
 * sales that settle works on.
 */
interface LateSale {
  id: string
  saleId: string | null
}

const STATUS = { amend_prior: 'amended', roll_forward: 'rolled_forward', discard: 'discarded' } as const

/**
 * Settles sales that arrived for a day which was closed without them: the closure takes them, the next day end does, or
 * they are voided. None of it touches a drawer.
 */
export default serverFunction({
  access: 'signed-in',
  input: request,
  async run(call): Promise<{ ok: true; settled: number }> {
    const { sql, input, caller } = call
    const { action, notes } = input
    const day = await dayOf(call)
    await sql.query('select internal.lock_day_end($1)', [day.branchId])
    // The status condition makes this update the claim: rows that somebody has settled no longer
    // match, so their sales are not treated twice. With wholeTill the named row only supplies the
    // till, and "is not distinct from" lets rows without a terminal match each other, which "="
    // would not. A caller without a profile leaves resolved_by null.
    const { rows: late } = await sql.query<LateSale>(
      `update late_sales_reconciliation_queue as late
       set status = $5, notes = $6, resolved_by = (select id from profiles where id = $7), resolved_at = now()
       where status = 'awaiting_review' and (id = $1 or $2 and branch_id = $3 and original_trading_date = $4
         and terminal_id is not distinct from (select terminal_id from late_sales_reconciliation_queue where id = $1))
       returning id, sale_id as "saleId"`,
      [
        input.queueId,
        input.wholeTill,
        day.branchId,
        day.tradingDate,
        STATUS[action],
        notes || null,
        caller.userId,
      ],
    )
    // dayOf has found the row already, so an empty result means that nothing asked for was still
    // waiting.
    if (late.length === 0) {
      throw new Refusal('Somebody has settled this sale already.', { code: 'SETTLED' })
    }
    await settle(call, day, late)
    return { ok: true, settled: late.length }
  },
})

interface ClosedDay {
  branchId: string
  tradingDate: string
  closureId: string | null
}

/**
 * closureId is null when the day has no closure or its closure was reopened. The date travels as
 * text, so no time zone can shift it on its way back into SQL.
 */
async function dayOf({ sql, caller, input }: Call): Promise<ClosedDay> {
  await placeOf({ sql, caller }, { branchId: input.branchId })
  const { rows } = await sql.query<ClosedDay>(
    `select late.branch_id as "branchId", original_trading_date::text as "tradingDate", closure.id as "closureId"
     from late_sales_reconciliation_queue as late
     left join day_end_closures as closure
       on closure.branch_id = late.branch_id and closure.trading_date = original_trading_date
       and closure.status <> 'reopened'
     where late.id = $1 and late.branch_id = $2`,
    [input.queueId, input.branchId],
  )
  if (!rows[0]) throw new Refusal('This late sale is not known at this branch.', { code: 'INVALID' })
  return rows[0]
}

async function settle({ sql, input, caller }: Call, day: ClosedDay, late: LateSale[]): Promise<void> {
  const { branchId, tradingDate, closureId } = day
  // Drops the nulls: rows with sales A, null and B give [A, B].
  const saleIds = late.flatMap(({ saleId }) => saleId ?? [])
  if (input.action === 'discard') {
    // "Discarded" keeps its cash in what the drawer must hold.
    await sql.query(
      `update sales set payment_status = 'voided', offline_sync_status = 'discarded'
       where id = any ($1) and payment_status = 'completed'`,
      [saleIds],
    )
  } else {
    await sql.query(
      `update sales set trading_date = case when $2 then $4::date else internal.open_day($3) end where id = any ($1)`,
      [saleIds, input.action === 'amend_prior', branchId, tradingDate],
    )
    // Comes after the new trading date is set, so that posting meets the sale with the day it now
    // belongs to.
    await sql.query('select internal.try_to_post_sale(id) from unnest($1::uuid[]) as id', [saleIds])
  }
  // Sums the closure again only once the sales carry its date. Without a closure the sales just
  // keep the original day and there is nothing to sum.
  if (input.action === 'amend_prior' && closureId) {
    await sql.query('select internal.sum_day_end($1)', [closureId])
    await sql.query(`update day_end_closures set status = 'amended' where id = $1`, [closureId])
  }
  // The left join yields a row even for a caller without a profile, with a null name, so the entry
  // is written regardless. Its action is built from STATUS, for example late_sales_rolled_forward.
  await sql.query(
    `insert into day_end_audit_log (branch_id, trading_date, action, performed_by, performed_by_name, notes, metadata)
     select $1, $2, 'late_sales_' || $3::text, id, full_name, $4, jsonb_build_object('sales', $6::uuid[])
     from (select $5::uuid as id) as caller left join profiles using (id)`,
    [branchId, tradingDate, STATUS[input.action], input.notes || null, caller.userId, saleIds],
  )
}
