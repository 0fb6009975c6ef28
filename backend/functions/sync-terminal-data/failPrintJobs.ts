import type { Row } from '../../../src/core/writes'
import type { Sql } from '../../db/database'

interface Failure {
  branchId: string
  pageId: string
  userId: string | null
  jobId: string
  error: string
  mayHavePrinted: boolean
}

/** Before the second, the third and every later attempt. */
const WAITS = "(array[interval '2 seconds', interval '5 seconds', interval '10 seconds'])"

/**
 * Out of paper is out of paper for every slip: what the page has waiting for this printer fails with the one that it
 * tried. 200 slips would otherwise find out one after another, each waiting for an answer that never comes.
 * Gives the printer to which those went that have no attempts left.
 */
export async function failPrintJobs(sql: Sql, failure: Failure): Promise<string | null> {
  const { branchId, pageId, jobId, error, mayHavePrinted } = failure
  const failed = await sql.query<{ id: string; printer_id: string; isOver: boolean }>(
    `with tried as (
       select printer_id from print_jobs
       where id = $1 and branch_id = $2 and claimed_by = $3 and status in ('queued', 'retrying')
         and claimed_until is not null -- or this was told before, and the answer lost
     )
     update print_jobs j set status = 'retrying', attempts = attempts + 1, error_message = $4,
       next_attempt_at = now() + ${WAITS}[least(attempts + 1, 3)],
       claimed_until = null, may_be_copy = may_be_copy or case when id = $1 then $5 else claimed_until is not null end
     from tried
     where j.printer_id = tried.printer_id and claimed_by = $3 and status in ('queued', 'retrying')
       and (id = $1 or next_attempt_at <= now() and (claimed_until is null or claimed_until <= now()))
     returning id, j.printer_id, attempts >= max_attempts as "isOver"`,
    [jobId, branchId, pageId, error, mayHavePrinted],
  )
  const given = failed.rows.filter(({ isOver }) => isOver)
  if (!given[0]) return null
  return giveUpOn(
    sql,
    given[0].printer_id,
    given.map(({ id }) => id),
    failure,
  )
}

async function giveUpOn(sql: Sql, printerId: string, jobIds: string[], failure: Failure) {
  // Before another is looked for, or two dead printers would hand the jobs to each other for ever.
  const broken = await sql.query<Row<'branch_printers'>>(
    `update branch_printers set status = 'error' where id = $1 returning *`,
    [printerId],
  )
  const movedTo = await tryAutoReroute(sql, broken.rows[0]!, jobIds)
  if (movedTo) return movedTo
  await createFailureTicket(sql, broken.rows[0]!, failure)
  await sql.query(`update print_jobs set status = 'failed' where id = any ($1::uuid[])`, [jobIds])
  return null
}

async function tryAutoReroute(sql: Sql, broken: Row<'branch_printers'>, jobIds: string[]) {
  const { rows } = await sql.query<{ id: string; name: string }>(
    `select id, name from branch_printers
     where branch_id = $1 and printer_type is not distinct from $2 and is_active and status = 'online' and id <> $3
     order by name, id limit 1`,
    [broken.branch_id, broken.printer_type, broken.id],
  )
  if (!rows[0]) return null
  await sql.query(
    `update print_jobs set printer_id = $2, status = 'queued', attempts = 0, next_attempt_at = now(),
       error_message = 'Auto-rerouted to ' || $3
     where id = any ($1::uuid[])`,
    [jobIds, rows[0].id, rows[0].name],
  )
  return rows[0].id
}

/** None while an earlier slip of the same day still stands among the failures: every order would bring another. */
async function createFailureTicket(sql: Sql, printer: Row<'branch_printers'>, failure: Failure) {
  const known = await sql.query(
    `select from print_jobs
     where printer_id = $1 and status = 'failed' and created_at > now() - interval '1 day' limit 1`,
    [printer.id],
  )
  if (known.rows[0]) return
  const branch = await sql.query<{ name: string }>('select name from branches where id = $1', [
    printer.branch_id,
  ])
  const branchName = branch.rows[0]?.name ?? 'Unknown'
  const address = printer.ip_address ? ` (${printer.ip_address})` : ''
  const description = [
    `Automatic alert: Printer "${printer.name}" (${printer.model ?? 'unknown model'}) failed after maximum retry attempts.`,
    '',
    `Error: ${failure.error}`,
    `Connection: ${printer.connection_type ?? 'unconfigured'}${address}`,
    `Branch: ${branchName}`,
    `Time: ${new Date().toISOString()}`,
  ].join('\n')
  await sql.query(
    `insert into support_tickets (ticket_number, subject, description, priority, status, category, created_by)
     values ($1, $2, $3, 'high', 'open', 'hardware', $4)`,
    [
      `AUTO-PRN-${Date.now().toString(36).toUpperCase()}`,
      `Printer Failure: ${printer.name} — ${branchName}`,
      description,
      failure.userId,
    ],
  )
}
