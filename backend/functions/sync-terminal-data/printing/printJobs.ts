import type { Row } from '../../../../src/core/writes'
import type { Sql } from '../../../db/database'

/*
 * The print queue of a branch. A job is claimed before it is printed, so that no two tills print it.
 */

/** The slowest way to a printer gives up after 20 s. A till that says nothing for this long has died. */
const CLAIM = "interval '60 seconds'"

/** The page that queued a job has first call on it: it knows a way to the printer, and may still be busy. */
const LATE = "interval '20 seconds'"

/** Somebody stands at the printer and waits for its test, and has tried something else by then. */
export const TEST_MS = 20_000

/** Cooked now, an order of this age would surprise everybody. */
const STALE = `case job_type when 'test' then ${TEST_MS} * interval '1 millisecond' else interval '30 minutes' end`

/**
 * What the page $3 may take: its own jobs as soon as they are due, and so those that nobody has begun and that were left
 * to whoever reaches the printer; those of others once they are late.
 */
export const IS_FREE = `status in ('queued', 'retrying') and next_attempt_at between now() - ${STALE} and now()
  and (claimed_by = $3 or claimed_by is null and claimed_until is null
    or next_attempt_at <= now() - ${LATE} and (claimed_until is null or claimed_until <= now()))`

/** Nobody prints it, although it is due: the till that reaches the printer is switched off, or has no line. */
export const IS_LATE = `status in ('queued', 'retrying') and next_attempt_at < now() - interval '1 minute'
  and (claimed_until is null or claimed_until <= now())`

/** A print job that the page which got it must print now, or say that it could not. */
interface TakenPrintJob {
  id: string
  job_type: string | null
  /** The bytes of the printer's commands, with each NUL as two 0x1F. */
  payload: string
  printer: Row<'branch_printers'>
  /** An earlier attempt may have reached the paper. */
  mayBeCopy: boolean
}

export interface PrintQueueReply {
  job: TakenPrintJob | null
  /** When the page should ask again for jobs of its own; null when it has none left. */
  waitMs: number | null
}

/**
 * Has other tills print what these printers were given: what hangs on a till is printed there, all else wherever it can be
 * reached. They hear of it when the transaction has ended.
 */
export async function callTills(sql: Sql, printerIds: string[], ownId: string | null): Promise<void> {
  await sql.query(
    `select realtime.send(jsonb_build_object('printerId', p.id), 'print-now', 'pos-cmd:' || t.id, true)
     from branch_printers p
     join terminals t on t.branch_id = p.branch_id and t.is_active and t.id is distinct from $2
       and (t.id = p.assigned_terminal_id or p.assigned_terminal_id is null
         or p.connection_type in ('network', 'network_ip'))
     where p.id = any ($1::uuid[])`,
    [printerIds, ownId],
  )
}

/** Screens that show the branch's print jobs read them again. It says no more than that, so everybody may hear it. */
export async function tellJobsChanged(sql: Sql, branchId: string): Promise<void> {
  await sql.query(`select realtime.send('{}', 'changed', 'print-jobs:' || $1::text, false)`, [branchId])
}

interface Request {
  branchId: string
  pageId: string
  printerIds: string[]
}

/**
 * Claims the job that has waited longest. A page prints one job at a time on each printer, so what it holds already
 * when it asks is a job that it never heard of: the answer was lost.
 */
export async function takePrintJob(sql: Sql, request: Request): Promise<PrintQueueReply> {
  const { branchId, pageId, printerIds } = request
  const taken = await sql.query<TakenPrintJob>(
    `with due as (
       select id from print_jobs
       where branch_id = $1 and printer_id = any ($2::uuid[])
         and ${IS_FREE}
       order by created_at, id limit 1 for update skip locked
     )
     update print_jobs j set claimed_by = $3, claimed_until = now() + ${CLAIM},
       may_be_copy = may_be_copy or claimed_until is not null and claimed_by <> $3
     from due, branch_printers p
     where j.id = due.id and p.id = j.printer_id
     returning j.id, j.job_type, j.payload #>> '{}' as payload, may_be_copy as "mayBeCopy", to_json(p) as printer`,
    [branchId, printerIds, pageId],
  )
  if (taken.rows[0]) return { job: taken.rows[0], waitMs: null }
  const waiting = await sql.query<{ waitMs: number | null }>(
    `select ceil(extract(epoch from min(next_attempt_at) - now()) * 1000)::float8 as "waitMs"
     from print_jobs
     where branch_id = $1 and printer_id = any ($2::uuid[]) and claimed_by = $3 and status in ('queued', 'retrying')`,
    [branchId, printerIds, pageId],
  )
  return { job: null, waitMs: waiting.rows[0]!.waitMs }
}

/** Slips of one printer that nobody tries any more. */
export interface Unprinted {
  /** "Printer: what is wrong with it". */
  problem: string
  /** The numbers of the orders, where they are known. */
  orders: string[]
}

/** What nobody could print in time turns up among the failures, where people look. */
export async function failStaleJobs(sql: Sql, branchId: string): Promise<Unprinted[]> {
  const { rows } = await sql.query<Unprinted>(
    `with stale as (
       update print_jobs set status = 'failed', claimed_until = null,
         may_be_copy = may_be_copy or claimed_until is not null,
         error_message = concat_ws(' — ', nullif(error_message, ''),
           case job_type when 'test' then 'No till that reaches the printer has answered' else 'Not printed within 30 minutes' end)
       where branch_id = $1 and status in ('queued', 'retrying') and next_attempt_at < now() - ${STALE}
         and (claimed_until is null or claimed_until <= now())
         returning printer_id, job_type, order_number, created_at
     )
     select name || ': Not printed within 30 minutes' as problem,
       coalesce(jsonb_agg(order_number order by stale.created_at) filter (where order_number is not null), '[]') as orders
     from stale join branch_printers p on p.id = printer_id
     where job_type is distinct from 'test'
     group by p.id`,
    [branchId],
  )
  return rows
}
