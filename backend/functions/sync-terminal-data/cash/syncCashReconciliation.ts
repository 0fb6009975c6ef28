/*
 * Stores a cash-up with its counted denominations, and can be sent the same one again. It looks
 * for the cash-up by its client id, finds or opens a session only when that is new, and then adds
 * the counts that are still absent. The session id ties the steps together: both the cash-up and
 * its counts hang on it, so it must be known before either is written.
 */
import { z } from 'zod'
import type { Sql } from '../../../db/database'
import type { Place } from '../../runtime/terminals'
import { terminalAction } from '../action'
import { openCashSession } from './cashSession'

const amount = z.number().nullish()

/**
 * `client_recon_id` has to stay the same on every resend, since it is how a stored cash-up is
 * recognised. Its prefix also decides whether the cash-up is a waiter's.
 */
const cashUp = z.object({
  client_recon_id: z.string().min(1),
  user_id: z.uuid().nullish().default(null),
  created_at: z.iso.datetime({ offset: true }).nullish(),
  reconciliation: z.object({
    session_id: z.string().nullish(),
    reconciled_by: z.uuid().nullish(),
    cash_in_drawer: amount,
    expected_cash: amount,
    variance: amount,
    card_counted: amount,
    total_sales: amount,
    total_cash_sales: amount,
    total_card_sales: amount,
    total_refunds: amount,
    notes: z.string().nullish(),
  }),
  counts: z
    .array(
      z.object({
        denomination: z.number(),
        quantity: z.number().int(),
        subtotal: z.number().optional(),
        count_type: z.string().nullish(),
      }),
    )
    .default([]),
})
type CashUp = z.infer<typeof cashUp>

export default terminalAction({
  fields: z.object({ terminalId: z.uuid().nullish(), item: cashUp }),
  async run({ sql, fields, place }) {
    const { item } = fields
    const terminalId = isOfWaiter(item) ? null : (place.terminalId ?? fields.terminalId ?? null)
    const { rows: known } = await sql.query<{ id: string; session_id: string }>(
      `select r.id, session_id from cash_reconciliations r
       join cash_register_sessions s on s.id = session_id and s.branch_id = $2
       where client_recon_id = $1`,
      [item.client_recon_id, place.branchId],
    )
    // For a known cash-up both ids come from the stored row, so a resend opens no second session
    // and leaves the stored amounts as they are.
    const sessionId = known[0]?.session_id ?? (await sessionOf(sql, place, terminalId, item))
    const reconciliationId = known[0]?.id ?? (await insertCashUp(sql, place, sessionId, item))
    // The direct road writes the counts one by one, and may have broken off between them.
    const { affected } = await sql.query(
      `insert into cash_counts (session_id, count_type, denomination, quantity, subtotal)
       select $1, coalesce(count_type, 'closing'), denomination, quantity, coalesce(subtotal, denomination * quantity)
       from jsonb_to_recordset($2) as c(count_type text, denomination numeric, quantity integer, subtotal numeric)
       where not $3 or not exists (
         select from cash_counts
         where session_id = $1 and count_type = coalesce(c.count_type, 'closing')
           and denomination = c.denomination and quantity = c.quantity
       )`,
      [sessionId, JSON.stringify(item.counts), known.length > 0],
    )
    // A duplicate is a resend that added nothing. If two of three counts were stored before, the
    // resend adds the third and answers false; the one after that adds none and answers true.
    return { reconciliationId, duplicate: known.length > 0 && affected === 0 }
  },
})

/** What a waiter hands in lies in a drawer when that is counted: it is no count of the till at which he did so. */
const isOfWaiter = ({ client_recon_id }: CashUp) => client_recon_id.startsWith('waiter_')

/** The session that was counted, by either of its ids; else the terminal's last one, else a new one. */
async function sessionOf(sql: Sql, place: Place, terminalId: string | null, item: CashUp): Promise<string> {
  // The time limit keeps a late arrival off a newer session: a cash-up made at 14:00 and sent at
  // 18:00 skips a session opened at 17:00. Closed sessions match too, as the status is not asked.
  // For a waiter the terminal is null, which equals nothing, so only the given session id can
  // match.
  const { rows } = await sql.query<{ id: string | null }>(
    `select coalesce(
       internal.known_session($1, $2),
       (select id from cash_register_sessions
        where branch_id = $2 and terminal_id = $3 and opened_at <= coalesce($4, now())
        order by opened_at desc limit 1)
     ) as id`,
    [item.reconciliation.session_id ?? null, place.branchId, terminalId, item.created_at ?? null],
  )
  // A select without `from` gives exactly one row, so the row is there even when no session was
  // found, and only its id is null.
  if (rows[0]!.id) return rows[0]!.id
  const userId = item.user_id ?? item.reconciliation.reconciled_by ?? null
  // For any other cash-up this is false, and spreading false adds nothing. A waiter's session
  // takes the cash-up's own id and is handed its closing time along with its opening.
  const ownSession = isOfWaiter(item) && {
    clientSessionId: item.client_recon_id,
    closing: { closed_at: item.created_at ?? new Date().toISOString() },
  }
  const opened = await openCashSession(sql, place, { terminalId, userId, openingBalance: 0, ...ownSession })
  return opened.sessionId
}

/**
 * Amounts that were not sent are stored as null, not as zero. Here `reconciled_by` goes before
 * `user_id`, while `sessionOf` asks for them the other way round. The branch id at $4 only serves
 * `known_staff`, so the values from $5 on stand one place behind their columns.
 */
async function insertCashUp(sql: Sql, place: Place, sessionId: string, item: CashUp): Promise<string> {
  const { reconciliation: counted } = item
  const { rows } = await sql.query<{ id: string }>(
    `insert into cash_reconciliations (
       client_recon_id, session_id, reconciled_by, reconciled_at, cash_in_drawer, expected_cash, variance,
       card_counted, total_sales, total_cash_sales, total_card_sales, total_refunds, notes
     ) values (
       $1, $2, internal.known_staff($3, $4), coalesce($5, now()), $6, $7, $8, $9, $10, $11, $12, $13, $14
     ) returning id`,
    [
      item.client_recon_id,
      sessionId,
      counted.reconciled_by ?? item.user_id,
      place.branchId,
      item.created_at ?? null,
      counted.cash_in_drawer ?? null,
      counted.expected_cash ?? null,
      counted.variance ?? null,
      counted.card_counted ?? null,
      counted.total_sales ?? null,
      counted.total_cash_sales ?? null,
      counted.total_card_sales ?? null,
      counted.total_refunds ?? null,
      counted.notes ?? null,
    ],
  )
  return rows[0]!.id
}
