/*
 * Stores a till's capture session for a past trading day, one row per client session id. The
 * schema checks the message, and the recorder inserts the session or merges it into the row
 * already there, so messages may repeat or come in either order.
 */
import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'

/**
 * A time needs Z or an offset such as +02:00; one without is rejected.
 */
const time = z.iso.datetime({ offset: true })

/** A time in which a till captures the sales of a past day. */
export const captureFields = z.object({
  session: z.object({
    client_session_id: z.uuid(),
    branch_id: z.uuid(),
    terminal_id: z.uuid().nullish(),
    effective_trading_date: z.iso.date(),
    activated_by: z.uuid().nullish(),
    activated_by_name: z.string().nullish(),
    activated_at_iso: time,
    expires_at_iso: time,
    reason: z.string().nullish(),
    sales_count: z.number().int().optional(),
    sales_total: z.number().optional(),
    ended_at_iso: time.nullish(),
    end_reason: z.string().nullish(),
  }),
})

/** The end may arrive before the start, or alone, so each of them writes the whole session. */
export async function recordCapture(
  sql: Sql,
  place: Place,
  { session }: z.output<typeof captureFields>,
): Promise<void> {
  // The branch in the message is only compared; the tenant, branch and terminal written below come
  // from the place.
  if (session.branch_id !== place.branchId) {
    throw new Refusal('This session belongs to another branch', { code: 'OTHER_BRANCH' })
  }
  // Merging never loses what is known. If the end brought 12 sales and the start follows with
  // none, greatest(12, 0) keeps 12, and coalesce keeps the first end time and reason. Other
  // columns stay as first inserted. An id already held by another branch leaves that row
  // untouched.
  await sql.query(
    `insert into hdc_sessions as known (
       client_session_id, tenant_id, branch_id, terminal_id, effective_trading_date, activated_by,
       activated_by_name, activated_at, expires_at, reason, sales_count, sales_total, ended_at, end_reason
     ) values (
       $1, $2, $3, $4, $5, internal.known_person($6, $2), $7, $8, $9, $10, $11, $12, $13, $14
     )
     on conflict (client_session_id) do update set
       sales_count = greatest(known.sales_count, excluded.sales_count),
       sales_total = greatest(known.sales_total, excluded.sales_total),
       ended_at = coalesce(known.ended_at, excluded.ended_at),
       end_reason = coalesce(known.end_reason, excluded.end_reason)
     where known.branch_id = excluded.branch_id`,
    [
      session.client_session_id,
      place.tenantId,
      place.branchId,
      place.terminalId,
      session.effective_trading_date,
      session.activated_by ?? null,
      session.activated_by_name ?? null,
      session.activated_at_iso,
      session.expires_at_iso,
      session.reason ?? null,
      session.sales_count ?? 0,
      session.sales_total ?? 0,
      session.ended_at_iso ?? null,
      session.end_reason ?? null,
    ],
  )
}
