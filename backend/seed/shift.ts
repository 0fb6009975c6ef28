import type { Sql } from '../db/database'

/** Dates that stay what they are whichever day it is: birthdays, public holidays and the months that were paid. */
const FIXED_DATES = /(^|_)(birth|dob|birthday)(_|$)/
const FIXED_TABLES = ['hr_public_holidays', 'hr_pay_periods', 'hr_payslips']

/** Far enough away that no shifted row meets one that still waits. */
const DETOUR_DAYS = 100_000

interface TimedTable {
  name: string
  columns: string[]
  /** A unique key over a shifted column is checked row by row, so tomorrow's row must be gone before today's arrives. */
  has_unique_time: boolean
}

/** Moves every date and time in the database by whole days, as if all of it had happened that much later. */
export async function shiftTimes(sql: Sql, days: number): Promise<void> {
  const { rows: tables } = await sql.query<TimedTable>(
    `select c.oid::regclass::text as name,
            array_agg(quote_ident(a.attname) order by a.attnum) as columns,
            bool_or(exists (select from pg_index i
                            where i.indrelid = c.oid and i.indisunique and a.attnum = any (i.indkey))) as has_unique_time
     from pg_class c
     join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped and a.attgenerated = ''
     where c.relkind = 'r'
       and c.relnamespace in ('public'::regnamespace, 'internal'::regnamespace, 'auth'::regnamespace)
       and a.atttypid in ('date'::regtype, 'timestamp'::regtype, 'timestamptz'::regtype)
       and a.attname !~ $1 and c.relname <> all ($2)
     group by c.oid`,
    [FIXED_DATES.source, FIXED_TABLES],
  )
  // History and journals refuse changes, and nothing here is an event that a trigger should answer.
  await sql.query(`select set_config('session_replication_role', 'replica', true)`)
  for (const table of tables) {
    const steps = table.has_unique_time ? [days + DETOUR_DAYS, -DETOUR_DAYS] : [days]
    for (const step of steps) await moveBy(sql, table, step)
  }
  await sql.query(`select set_config('session_replication_role', 'origin', true)`)
}

/** The rows of a firearms register hold the hash of their days, and of the row before. */
export const SEAL_REGISTERS = `do $$
declare
  _row fc_register_entries;
  _last fc_register_entries;
begin
  for _row in select * from fc_register_entries order by branch_id, register_type, entry_seq loop
    _row.prev_hash := case when _row.entry_seq > 1 then _last.row_hash end;
    _row.row_hash := internal.hash_of_entry(_row);
    update fc_register_entries set prev_hash = _row.prev_hash, row_hash = _row.row_hash where id = _row.id;
    _last := _row;
  end loop;
end $$`

async function moveBy(sql: Sql, { name, columns }: TimedTable, days: number): Promise<void> {
  // A date plus whole days stays a date; a moment moves by 24 hours a day, the same in every time zone.
  const changes = columns.map((column) => `${column} = ${column} + make_interval(days => ${days})`)
  await sql.exec(`update ${name} set ${changes.join(', ')}`)
}
