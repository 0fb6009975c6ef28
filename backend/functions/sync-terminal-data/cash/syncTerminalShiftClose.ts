import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'
import { terminalAction } from '../action'

const amount = z.number().nullish()
const text = z.string().nullish()

const zRead = z.object({
  client_closure_id: z.string().min(1),
  branch_id: z.uuid(),
  terminal_id: z.uuid().nullish(),
  terminal_label: text,
  trading_date: z.iso.date(),
  shift_number: z.number().int().nullish(),
  shift_label: text,
  closed_by: z.uuid().nullish(),
  closed_by_name: text,
  closed_at: z.iso.datetime({ offset: true }),
  opening_float: amount,
  cash_counted: amount,
  cash_expected: amount,
  cash_variance: amount,
  card_counted: amount,
  card_expected: amount,
  card_variance: amount,
  total_revenue: amount,
  transaction_count: z.number().int().nullish(),
  drawer_payouts_total: amount,
  notes: text,
  offline_committed: z.boolean().nullish(),
  /** The shift that was counted, by the backend's id or the device's own. Missing from an earlier release. */
  cash_session_id: text,
  /** How the drawer was counted, and what it took. */
  count: z
    .object({
      total_cash_sales: amount,
      total_card_sales: amount,
      total_sales: amount,
      total_refunds: amount,
      denominations: z.array(z.object({ denomination: z.number(), quantity: z.number().int() })),
    })
    .nullish(),
})
type ZRead = z.infer<typeof zRead>

interface Kept {
  duplicate: boolean
  suppressed?: boolean
  /** The shift that it has closed. */
  sessionId?: string
  /** Names the count to `notify_cashup_confirmation`. */
  reconciliationId?: string | null
}

interface Shift {
  id: string
  terminalId: string | null
  /** With which its cash is banked. */
  day: string
}

/**
 * Keeps the Z-read of a shift with its count, and closes the shift. A second count of the same shift takes the place of
 * the first, in its day end too: that one's figures stay until it is made anew.
 */
export default terminalAction({
  fields: z.object({ item: zRead }),
  async run({ sql, fields, place }): Promise<Kept> {
    if (fields.item.branch_id !== place.branchId) {
      throw new Refusal('This shift belongs to another branch', { code: 'OTHER_BRANCH' })
    }
    const { rows } = await sql.query<{ closed_at: string }>(
      // A device whose clock is fast would else have the last word on its drawer for as long.
      `select internal.join_trading_day($1), to_jsonb(least($2::timestamptz, clock_timestamp())) #>> '{}' as closed_at`,
      [place.branchId, fields.item.closed_at],
    )
    const item = { ...fields.item, closed_at: rows[0]!.closed_at }
    const { affected: known } = await sql.query(
      `update terminal_shift_closures set offline_sync_status = 'synced', offline_synced_at = now()
       where client_closure_id = $1 and branch_id = $2`,
      [item.client_closure_id, place.branchId],
    )
    if (known) return { duplicate: true }

    const terminalId = item.terminal_id ?? place.terminalId
    const shift = await shiftOf(sql, place, terminalId, item)
    const replaced = shift && item.cash_session_id ? await replaceEarlierCount(sql, place, shift, item) : null
    if (replaced === 'newer' || !(await insertZRead(sql, terminalId, shift, item, replaced))) {
      // A manager has cleared it, or the shift was counted again since.
      return { duplicate: false, suppressed: true }
    }
    if (!shift) return { duplicate: false }
    await closeShift(sql, shift, item)
    await sql.query(
      'select internal.check_expected_cash(id) from terminal_shift_closures where client_closure_id = $1',
      [item.client_closure_id],
    )
    const reconciliationId = item.count ? await keepCount(sql, place, shift, item) : null
    return { duplicate: false, sessionId: shift.id, reconciliationId }
  },
})

async function shiftOf(
  sql: Sql,
  { branchId }: Place,
  terminalId: string | null | undefined,
  { cash_session_id, closed_at }: ZRead,
): Promise<Shift | undefined> {
  const { rows } = await sql.query<Shift>(
    `select id, terminal_id as "terminalId", internal.day_of_shift(shift)::text as day from cash_register_sessions as shift
     where branch_id = $1 and case
       when $2::text is not null then id = internal.known_session($2, $1)
       -- One that a Z-read has closed belongs to that alone.
       else terminal_id = $3 and status = 'open' and opened_at <= $4
     end
     order by opened_at desc limit 1
     for no key update`,
    [branchId, cash_session_id ?? null, terminalId ?? null, closed_at],
  )
  return rows[0]
}

/**
 * Answers the day end that has banked the first count, or that a newer count stands. One till sends what others have
 * counted when these can't, but no other figures for a drawer that was counted.
 */
async function replaceEarlierCount(sql: Sql, place: Place, shift: Shift, { closed_at }: ZRead) {
  const { rows } = await sql.query<{ isNewer: boolean }>(
    `select closed_at > $2 as "isNewer" from terminal_shift_closures where cash_session_id = $1
     order by closed_at desc limit 1`,
    [shift.id, closed_at],
  )
  if (!rows[0]) return null
  const isOfOther = place.terminalId && shift.terminalId && place.terminalId !== shift.terminalId
  if (rows[0].isNewer || isOfOther) return 'newer' as const
  const { rows: removed } = await sql.query<{ dayEndId: string | null }>(
    `with earlier as (delete from terminal_shift_closures where cash_session_id = $1 returning *),
     recount as (delete from cash_reconciliations where client_recon_id in (select client_closure_id from earlier)),
     coins as (delete from cash_counts where session_id = $1 and count_type = 'closing'),
     noted as (
       insert into day_end_audit_log
         (branch_id, terminal_id, cash_session_id, trading_date, action, performed_by, performed_by_name, metadata)
       select branch_id, terminal_id, $1, trading_date, 'recounted', closed_by, closed_by_name, to_jsonb(earlier)
       from earlier
     )
     select day_end_id as "dayEndId" from earlier`,
    [shift.id],
  )
  return removed[0] ?? null
}

async function insertZRead(
  sql: Sql,
  terminalId: string | null | undefined,
  shift: Shift | undefined,
  { offline_committed, count: _, ...item }: ZRead,
  replaced: { dayEndId: string | null } | null,
): Promise<boolean> {
  const given = Object.entries({
    ...item,
    terminal_id: terminalId,
    cash_session_id: shift?.id,
    trading_date: shift?.day ?? item.trading_date,
    day_end_id: replaced?.dayEndId,
    offline_sync_status: offline_committed ? 'offline_committed' : 'synced',
    offline_synced_at: new Date().toISOString(),
  }).filter(([, value]) => value != null)
  const { rows } = await sql.query(
    // The names are those of the schema above, never the caller's. The clock, because a day end may just have ended.
    `insert into terminal_shift_closures (${given.map(([column]) => column)}, created_at)
     values (${given.map((_, at) => `$${at + 1}`)}, clock_timestamp())
     on conflict (client_closure_id) do nothing returning id`,
    given.map(([, value]) => value),
  )
  return rows.length > 0
}

async function closeShift(sql: Sql, shift: Shift, item: ZRead): Promise<void> {
  const { closed_at, cash_counted, cash_expected, cash_variance } = item
  await sql.query(
    `update cash_register_sessions set
       status = 'closed', closed_at = greatest($2, opened_at), reconciled_at = now(), closing_balance = $3,
       expected_balance = $4, variance = $5
     where id = $1`,
    [shift.id, closed_at, cash_counted ?? null, cash_expected ?? null, cash_variance ?? null],
  )
}

async function keepCount(sql: Sql, { branchId }: Place, shift: Shift, item: ZRead): Promise<string> {
  const count = item.count!
  const { rows } = await sql.query<{ id: string }>(
    `insert into cash_reconciliations (
       client_recon_id, session_id, reconciled_by, reconciled_at, cash_in_drawer, expected_cash, variance,
       card_counted, total_sales, total_cash_sales, total_card_sales, total_refunds, notes
     ) values (
       $1, $2, internal.known_staff($3, $4), $5, $6, $7, $8, $9, $10, $11, $12, $13, $14
     ) returning id`,
    [
      item.client_closure_id,
      shift.id,
      item.closed_by ?? null,
      branchId,
      item.closed_at,
      item.cash_counted ?? null,
      item.cash_expected ?? null,
      item.cash_variance ?? null,
      item.card_counted ?? null,
      count.total_sales ?? null,
      count.total_cash_sales ?? null,
      count.total_card_sales ?? null,
      count.total_refunds ?? null,
      item.notes ?? null,
    ],
  )
  await sql.query(
    `insert into cash_counts (session_id, count_type, denomination, quantity, subtotal)
     select $1, 'closing', denomination, quantity, denomination * quantity
     from jsonb_to_recordset($2) as c(denomination numeric, quantity integer)`,
    [shift.id, JSON.stringify(count.denominations)],
  )
  return rows[0]!.id
}
