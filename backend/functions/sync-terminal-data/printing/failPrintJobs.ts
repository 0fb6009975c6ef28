import type { Row } from '../../../../src/core/writes'
import type { Sql } from '../../../db/database'
import { raiseTicket } from '../support/raiseAlertTicket'
import { IS_FREE, type Unprinted } from './printJobs'

type Call = Parameters<typeof raiseTicket>[0]

interface Failure {
  pageId: string
  jobId: string
  error: string
  mayHavePrinted: boolean
}

interface Outcome {
  /** The id of the printer that takes over. */
  movedTo: string | null
  unprinted: Unprinted[]
}

const NOTHING_LOST: Outcome = { movedTo: null, unprinted: [] }

/** Before the second, the third and every later attempt. */
const WAITS = "(array[interval '2 seconds', interval '5 seconds', interval '10 seconds'])"

/**
 * Out of paper is out of paper for every slip: what else the page would try on this printer now fails with the one
 * that it tried. 200 slips would otherwise find out one after another, each waiting for an answer that never comes.
 * Those that have no attempts left go to another printer, or nowhere.
 */
export async function failPrintJobs(call: Call, failure: Failure): Promise<Outcome> {
  const { pageId, jobId, error, mayHavePrinted } = failure
  const failed = await call.sql.query<FailedJob>(
    `with tried as (
       select printer_id from print_jobs
       where id = $1 and branch_id = $2 and claimed_by = $3 and status in ('queued', 'retrying')
         and claimed_until is not null -- or this was told before, and the answer lost
     )
     update print_jobs j set status = 'retrying', claimed_by = $3, attempts = attempts + 1, error_message = $4,
       next_attempt_at = now() + ${WAITS}[least(attempts + 1, 3)],
       claimed_until = null, may_be_copy = may_be_copy
         or case when id = $1 then $5 else claimed_until is not null and claimed_by <> $3 end
     from tried
     where j.printer_id = tried.printer_id and (id = $1 or ${IS_FREE})
     returning id, j.printer_id, order_number, job_type = 'test' as "isTest",
       attempts >= max_attempts or job_type = 'test' as "isOver"`,
    [jobId, call.place.branchId, pageId, error, mayHavePrinted],
  )
  // Who tests a printer reads at once what is wrong with it, and wants no paper out of another.
  const tests = failed.rows.flatMap(({ id, isTest }) => (isTest ? id : []))
  if (tests.length > 0) {
    await call.sql.query(`update print_jobs set status = 'failed' where id = any ($1::uuid[])`, [tests])
    await markBroken(call.sql, failed.rows[0]!.printer_id)
  }
  const given = failed.rows.filter(({ isOver, isTest }) => isOver && !isTest)
  if (!given[0]) return NOTHING_LOST
  return giveUpOn(call, given[0].printer_id, given, error)
}

interface FailedJob {
  id: string
  printer_id: string
  order_number: string | null
  isTest: boolean
  isOver: boolean
}

const markBroken = (sql: Sql, printerId: string) =>
  sql.query<Row<'branch_printers'>>(`update branch_printers set status = 'error' where id = $1 returning *`, [
    printerId,
  ])

async function giveUpOn(call: Call, printerId: string, jobs: FailedJob[], error: string): Promise<Outcome> {
  const { sql } = call
  const jobIds = jobs.map(({ id }) => id)
  // Before another is looked for, or two dead printers would hand the jobs to each other for ever.
  const broken = await markBroken(sql, printerId)
  const movedTo = await tryAutoReroute(sql, broken.rows[0]!, jobIds)
  if (movedTo) return { movedTo, unprinted: [] }
  await createFailureTicket(call, broken.rows[0]!, error)
  await sql.query(`update print_jobs set status = 'failed' where id = any ($1::uuid[])`, [jobIds])
  const orders = jobs.flatMap(({ order_number }) => order_number ?? [])
  return { movedTo: null, unprinted: [{ problem: `${broken.rows[0]!.name}: ${error}`, orders }] }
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
    // The one that tried may have no way to it.
    `update print_jobs set printer_id = $2, status = 'queued', attempts = 0, next_attempt_at = now(), claimed_by = null,
       error_message = 'Auto-rerouted to ' || $3
     where id = any ($1::uuid[])`,
    [jobIds, rows[0].id, rows[0].name],
  )
  return rows[0].id
}

async function createFailureTicket(call: Call, printer: Row<'branch_printers'>, error: string) {
  const branch = await call.sql.query<{ name: string }>('select name from branches where id = $1', [
    printer.branch_id,
  ])
  const branchName = branch.rows[0]?.name ?? 'Unknown'
  const address = printer.ip_address ? ` (${printer.ip_address})` : ''
  const description = [
    `Automatic alert: Printer "${printer.name}" (${printer.model ?? 'unknown model'}) failed after maximum retry attempts.`,
    '',
    `Error: ${error}`,
    `Connection: ${printer.connection_type ?? 'unconfigured'}${address}`,
    `Branch: ${branchName}`,
    `Time: ${new Date().toISOString()}`,
  ].join('\n')
  await raiseTicket(call, {
    ticketNumber: `AUTO-PRN-${Date.now().toString(36).toUpperCase()}`,
    subject: `Printer Failure: ${printer.name} — ${branchName}`,
    description,
    priority: 'high',
  })
}
