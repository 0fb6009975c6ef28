/*
 * Stores a batch of log entries as one row of `terminal_activity_reports`: the entries as JSON,
 * and beside them their count, the errors among them and the times of the first and the last. The
 * answer is the number of entries sent, whether or not a row was written.
 */
import { z } from 'zod'
import { terminalAction } from '../action'

/** The log holds 500, and a desktop's snapshot goes with them. */
const MOST_ENTRIES = 600

/** Keeps what a till has written down of itself, for support. A repeat is recognised. */
export default terminalAction({
  fields: z.object({
    id: z.uuid(),
    entries: z
      .array(
        z.object({
          ts: z.iso.datetime(),
          category: z.string(),
          level: z.string(),
          message: z.string(),
          data: z.unknown().optional(),
        }),
      )
      .min(1)
      .max(MOST_ENTRIES),
    note: z.string().trim().max(2000).nullish(),
    /** Who stands at the till. */
    staffId: z.uuid().nullish(),
  }),
  async run({ sql, caller, fields: { id, entries, note, staffId }, place }) {
    const { branchId, tenantId, terminalId } = place
    // Selecting from one empty row keeps the report even if the left join finds nobody; uploader
    // and name are null then. A person counts if he is the caller himself, or assigned to this
    // company, either without a branch or for this one.
    await sql.query(
      `insert into terminal_activity_reports (id, tenant_id, branch_id, terminal_id, terminal_name, uploaded_by,
         uploaded_by_name, entry_count, error_count, first_entry_at, last_entry_at, note, payload)
       select $1, $2, $3, $4, (select terminal_code from terminals where id = $4), person.id, person.full_name,
         $6, $7, $8, $9, $10, $11::jsonb
       from (select) one
       left join profiles person on person.id = $5 and (person.id = $12 or exists (
         select from user_assignments
         where user_id = person.id and customer_id = $2 and (branch_id is null or branch_id = $3)))
       on conflict (id) do nothing`,
      [
        ...[id, tenantId, branchId, terminalId, terminalId ? (staffId ?? null) : caller.userId],
        ...[entries.length, entries.filter(({ level }) => level === 'error').length],
        ...[entries[0]!.ts, entries.at(-1)!.ts, note || null, JSON.stringify(entries), caller.userId],
      ],
    )
    return { entryCount: entries.length }
  },
})
