/*
 * Leads a restore through repeated calls and keeps its state in `internal.restores` between them.
 * On each call `ask` fetches and unpacks the next portion of the file, and `run` checks the
 * caller's rights and then takes one step. Portions are staged until one of another company, or
 * the end of the file, shows that a company is complete; then its rows are written. The caller
 * sends the `restoreId` back until `done` is true.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'
import { type Entry, readEntries } from './file'
import { isTooMuch, type RestoreReport, settleDocuments, stage, withUnsettled, writeCompany } from './restore'

interface GoesOn {
  done: false
  restoreId: string
  rowsRead: number
  rowsInAll: number
}

interface Portion {
  begins: number
  length: number
  company_id: string | null
  rows: number
  begun_at: string
}

/**
 * `next_part` is an offset in bytes within the file, not the number of a portion.
 */
interface State {
  next_part: number
  rows_read: number
  report: RestoreReport | null
  is_done: boolean
  awaits_job: boolean
  failure: string | null
  /** Whose rows wait to be written. */
  company_id: string | null
  /**
   * Says that rows are staged. `company_id` can't tell this, as it is null for the platform's own
   * rows too.
   */
  is_read: boolean
}

/**
 * A null `portion` means that the file has been read to its end. A null answer means that there
 * was nothing to read from, or that the restore is done.
 */
interface Answer {
  portion: Portion | null
  entries: Entry[]
}

const JOB_PAUSE_MS = 1000

/**
 * The first portion lies behind the file's beginning, not at 0, so the next one at or after the
 * offset is looked for.
 */
const NEXT_PORTION = `select begins, length, company_id, rows, begun_at from internal.backup_parts
  where backup_id = $1 and begins >= $2 order by begins limit 1`

/**
 * Puts a backup back, in as many calls as it takes: while one runs, nobody else is served. The first ones only compare the file
 * with today. What differs is written at the end, all of a company at once.
 */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ backupId: z.uuid(), dryRun: z.boolean(), restoreId: z.uuid().optional() }),
  async ask({ input, read, readFile }): Promise<Answer | null> {
    // On the first call no restore exists yet, so the left join finds none and the defaults start
    // at offset 0.
    const [backup] = await read<{
      bucket: string
      path: string
      next: number
      is_done: boolean
      awaits_job: boolean
    }>(
      `select storage_bucket as bucket, storage_path as path, coalesce(next_part, 0) as next, coalesce(is_done, false) as is_done,
         coalesce(awaits_job, false) as awaits_job
       from system_backups b left join internal.restores r on r.id = $2 and r.backup_id = b.id
       where b.id = $1 and storage_path is not null`,
      [input.backupId, input.restoreId ?? null],
    )
    if (!backup || backup.is_done) return null
    // Whoever asks would ask again at once.
    if (backup.awaits_job) await new Promise((resolve) => setTimeout(resolve, JOB_PAUSE_MS))
    const [portion] = await read<Portion>(NEXT_PORTION, [input.backupId, backup.next])
    if (!portion) return { portion: null, entries: [] }
    const content = await readFile(backup.bucket, backup.path, portion.begins, portion.length)
    return content && { portion, entries: await readEntries(content) }
  },
  async run({
    sql,
    caller,
    input,
    answer,
  }): Promise<GoesOn | (RestoreReport & { done: true; restoreId: string })> {
    const { backupId, dryRun } = input
    // Asked on every call, since rights can end while a restore is going on.
    await mustAdminister(sql, backupId, caller.role === 'service_role')
    const { rows: sums } = await sql.query<{ rows: number }>(
      'select coalesce(sum(rows), 0)::int as rows from internal.backup_parts where backup_id = $1',
      [backupId],
    )
    const restoreId = input.restoreId ?? crypto.randomUUID()
    // Begins the restore or goes on with it. An id that belongs to another backup, or to a trial
    // where this is none, updates nothing and returns no row. The new `touched_at` keeps
    // `makeBackups` from deleting the restore, which it does after a day without a call.
    const { rows: states } = await sql.query<State>(
      `insert into internal.restores as r (id, backup_id, is_dry_run) values ($1, $2, $3)
       on conflict (id) do update set touched_at = now()
       where r.backup_id = excluded.backup_id and r.is_dry_run = excluded.is_dry_run
       returning next_part, rows_read, report, is_done, awaits_job, failure, company_id, is_read`,
      [restoreId, backupId, dryRun],
    )
    const state = states[0]
    if (!state) throw new Refusal('This restore was begun for something else. Start again.')
    if (state.failure) {
      throw new Refusal(`The restore failed, and nothing of this company was changed: ${state.failure}`)
    }
    const before = state.report ?? NOTHING(dryRun)
    // Has to come before the answer is looked at: `ask` gives null for a finished restore, and
    // that would be taken for a lost file. A repeated call gets the same report again.
    if (state.is_done) return { done: true, restoreId, ...before }
    const { portion, entries } = (answer as Answer | null) ?? gone()
    const goesOn = (rowsRead: number): GoesOn => ({
      done: false,
      restoreId,
      rowsRead,
      rowsInAll: sums[0]!.rows,
    })

    // While a job or unsettled documents are waited for, nothing is staged and the offset stays,
    // so the same portion is read again next time.
    if (state.awaits_job || (await settleDocuments(sql, restoreId))) return goesOn(Number(state.rows_read))
    // Another call was faster.
    if (portion && portion.begins < state.next_part) return goesOn(Number(state.rows_read))
    // A portion of another company isn't staged yet. The offset doesn't move past it, so it comes
    // again once the company before it is written.
    if (portion && (!state.is_read || portion.company_id === state.company_id)) {
      await stage(sql, restoreId, entries, caller.role === 'service_role')
      const rowsRead = Number(state.rows_read) + portion.rows
      // A portion that begins at 90 and is 1,000 long sets `next_part` to 1,090, where the next
      // one begins.
      await sql.query(
        `update internal.restores set next_part = $2, rows_read = $3, company_id = $4, begun_at = $5, is_read = true
         where id = $1`,
        [restoreId, portion.begins + portion.length, rowsRead, portion.company_id, portion.begun_at],
      )
      return goesOn(rowsRead)
    }

    let report = before
    // Reached with staged rows only when their company is complete: the portion is another
    // company's, or there is none left.
    if (state.is_read) {
      if (await isTooMuch(sql, restoreId)) {
        // Too much for one call, so it is left to a job; until that is over, calls only wait and
        // ask again.
        await sql.query('update internal.restores set awaits_job = true where id = $1', [restoreId])
        return goesOn(Number(state.rows_read))
      }
      report = await writeCompany(sql, { id: restoreId, company_id: state.company_id, report: before })
      // With a portion left, another company follows, and the restore isn't done.
      if (portion || (await settleDocuments(sql, restoreId))) return goesOn(Number(state.rows_read))
    }
    report = await withUnsettled(sql, restoreId, report)
    await sql.query('update internal.restores set report = $2::jsonb, is_done = true where id = $1', [
      restoreId,
      JSON.stringify(report),
    ])
    // A trial leaves the backup's status and notes as they were.
    if (!dryRun) await noteRestored(sql, backupId, report)
    return { done: true, restoreId, ...report }
  },
})

const NOTHING = (dryRun: boolean): RestoreReport => ({
  dryRun,
  totalRestored: 0,
  tablesProcessed: 0,
  tablesWithErrors: 0,
  details: {},
  membersBack: 0,
})

function gone(): never {
  throw new Refusal('The file of this backup is gone, so nothing can be restored from it.')
}

async function mustAdminister(sql: Sql, backupId: string, isServer: boolean): Promise<void> {
  const { rows: reach } = await sql.query<{ is_any: boolean }>(
    `select $1 or access.is_operator() or access.tenants('admin') <> '{}' or access.branches('admin') <> '{}' as is_any`,
    [isServer],
  )
  if (!reach[0]!.is_any) throw new Refusal('You have no right to restore backups.')
  // A company's administrator reaches backups without a branch, a branch's administrator those of
  // the branch. The platform's backup has no company, so the comparisons fail and only an operator
  // or the server gets it.
  const { rows } = await sql.query<{ is_going: boolean }>(
    `select exists (select from customers c where c.id = b.customer_id and deleting_since is not null) as is_going
     from system_backups b
     where id = $1 and ($2 or access.is_operator()
       or branch_id is null and customer_id = any (access.tenants('admin')) or branch_id = any (access.branches('admin')))`,
    [backupId, isServer],
  )
  if (!rows[0]) throw new Refusal('This backup is not among yours. It may have been deleted.')
  if (rows[0].is_going) throw new Refusal('This company is being deleted. Restore it when that is over.')
}

async function noteRestored(sql: Sql, backupId: string, report: RestoreReport): Promise<void> {
  // If 98 of 100 rows came back in one table and 50 of 50 in another, 2 are left and the backup is
  // marked as partial.
  const left = Object.values(report.details).reduce(
    (sum, { attempted, restored }) => sum + attempted - restored,
    0,
  )
  await sql.query('update system_backups set status = $2, notes = $3, restored_at = now() where id = $1', [
    backupId,
    left > 0 ? 'partial' : 'restored',
    left > 0 ? `${left} rows could not come back` : null,
  ])
}
