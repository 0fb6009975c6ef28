/*
 * Writes the closing of a shift to `terminal_shift_closures`, once for each `client_closure_id`. A
 * closure of another branch is refused before anything is written. Then the insert is tried, and
 * only if it yields no row does an update look for one that stands already; the answer tells which
 * of these it was.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'

const amount = z.number().nullish()
const text = z.string().nullish()

export default terminalAction({
  fields: z.object({
    item: z.object({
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
    }),
  }),
  async run({ sql, fields, place }) {
    const { offline_committed, ...closure } = fields.item
    if (closure.branch_id !== place.branchId) {
      throw new Refusal('This shift belongs to another branch', { code: 'OTHER_BRANCH' })
    }
    // Columns and placeholders are built from this one list, so their order agrees. Null and
    // undefined drop out and leave their columns to the table's defaults, while a `cash_variance`
    // of 0 is written. The names go into the SQL as text: `z.object` strips unknown keys, so they
    // come from the schema and the lines here alone, and a looser schema would let the till name
    // columns.
    const given = Object.entries({
      ...closure,
      terminal_id: closure.terminal_id ?? place.terminalId,
      offline_sync_status: offline_committed ? 'offline_committed' : 'synced',
      offline_synced_at: new Date().toISOString(),
    }).filter(([, value]) => value != null)
    const inserted = await sql.query(
      `insert into terminal_shift_closures (${given.map(([column]) => column)})
       values (${given.map((_, at) => `$${at + 1}`)})
       on conflict (client_closure_id) do nothing returning id`,
      given.map(([, value]) => value),
    )
    // On a conflict `returning` gives no row, so a row here means a new closure.
    if (inserted.rows.length) return { duplicate: false }
    // No row came to be: it stands already, or a manager has cleared it.
    const { affected } = await sql.query(
      `update terminal_shift_closures set offline_sync_status = 'synced', offline_synced_at = now()
       where client_closure_id = $1 and branch_id = $2`,
      [closure.client_closure_id, place.branchId],
    )
    return affected ? { duplicate: true } : { duplicate: false, suppressed: true }
  },
})
