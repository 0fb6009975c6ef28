import { z } from 'zod'
import { DEMO_BUSINESS_TYPES, type DemoBusinessType } from '../../../src/shared/businessTypes'
import type { Sql } from '../../db/database'
import { openDemonstration, readDemonstration } from '../../seed/demonstration/company'
import { fillingSteps, leadTo } from '../../seed/demonstration/steps'
import { type AskCall, type FunctionCall, Refusal, serverFunction } from '../runtime/define'
import { deleteDiscardedPart } from './deletion'
import { checkReadiness, DEVICE, type Readiness } from './readiness'

const input = z.object({
  customer_id: z.uuid(),
  /** Made by whoever asks, who repeats the call with it until all is done. So a lost answer begins nothing anew. */
  run: z.uuid().default(() => crypto.randomUUID()),
  business_type: z.string().max(50).optional(),
  /** Makes a new one, and deletes the old one afterwards. */
  reset: z.boolean().default(false),
  delete_only: z.boolean().default(false),
})

interface Progress {
  ok: true
  /** Until then whoever asks goes on. */
  done: boolean
  run: string
  readiness?: Readiness
}

type Call = FunctionCall<z.output<typeof input>>

interface Run {
  id: string
  homeId: string
  demonstrationId: string | null
  step: number
  businessType: DemoBusinessType
}

/** One call works no longer than this: real tills wait meanwhile. */
const PORTION_MS = 90

/**
 * Makes, renews or deletes the demonstration in which a company trains. It finds that by itself and touches nothing else. What
 * is there stays until the new one is complete.
 */
export default serverFunction({
  access: 'signed-in',
  input,
  ask: tryOut,
  async run(call): Promise<Progress> {
    const { sql, input, answer } = call
    const homeId = await administeredHome(sql, input.customer_id)
    // The rows to come are nobody's act: logs say that he asked for them, not that he wrote each.
    const run = (await findRun(sql, homeId, input.run)) ?? (await begin(call, homeId))
    if ('done' in run) return run
    await sql.query(`select set_config('request.jwt.claims', '', true)`)
    await sql.query('savepoint work')
    try {
      return await goOn(sql, run, answer as Readiness | undefined)
    } catch (error) {
      await sql.query('rollback to savepoint work')
      throw await fail(call, run, error)
    }
  },
})

/** The company that trains, also where the demonstration itself is named. Only who runs all of it may ask. */
async function administeredHome(sql: Sql, companyId: string): Promise<string> {
  const { rows } = await sql.query<{ id: string }>(
    `select id from customers
     where id = access.home_of($1) and not is_demo and deleting_since is null and id = any (access.tenants('admin'))
     for no key update`,
    [companyId],
  )
  if (!rows[0]) {
    throw new Refusal('You have no right to change this demonstration. Ask who runs the whole company.')
  }
  return rows[0].id
}

async function findRun(sql: Sql, homeId: string, id: string): Promise<Run | Progress | undefined> {
  const { rows } = await sql.query<
    Run & { status: string; readiness: Readiness | null; error: string | null }
  >(
    `select
       audit.id, tenant_id as "homeId", demonstration_id as "demonstrationId", step, business_type as "businessType",
       status, readiness, error_message as error
     from demo_seed_audit as audit left join internal.demonstrations_in_progress as run on run_id = audit.id
     where audit.id = $1 and tenant_id = $2`,
    [id, homeId],
  )
  const [found] = rows
  if (!found) return undefined
  if (found.status === 'started' && found.step !== null) return found
  if (found.status.startsWith('success')) {
    return { ok: true, done: true, run: id, ...(found.readiness && { readiness: found.readiness }) }
  }
  throw new Refusal(found.error ?? 'Somebody else has begun this anew.')
}

async function begin({ sql, input, keep, caller }: Call, homeId: string): Promise<Run> {
  const { run: id, reset, delete_only } = input
  const businessType = knownType(reset ? await lastType(sql, homeId) : input.business_type)
  const note = (status: string, error: string | null) =>
    sql.query(
      `insert into demo_seed_audit (id, tenant_id, user_id, business_type, mode, status, phase, error_message)
       values ($1, $2, (select id from profiles where id = $3), $4, $5, $6, 'company', $7)`,
      [
        id,
        homeId,
        caller.userId,
        businessType,
        delete_only ? 'delete' : reset ? 'reset' : 'create',
        status,
        error,
      ],
    )
  const { rows } = await sql.query<{ isBusy: boolean; exists: boolean }>(
    `select
       exists (
         select from internal.demonstrations_in_progress as run where home_id = $1 and internal.is_under_way(run)
       ) as "isBusy",
       demo_tenant_id is not null as exists
     from customers where id = $1`,
    [homeId],
  )
  const { isBusy, exists } = rows[0]!
  const refusal = isBusy
    ? 'Somebody is working on this demonstration already. Please try again in a moment.'
    : exists && !reset && 'This company has a demonstration already.'
  if (refusal) {
    await note('skipped_locked', refusal)
    await keep()
    throw new Refusal(refusal)
  }
  await note('started', null)
  await sql.query(
    `with given_up as (
       delete from internal.demonstrations_in_progress where home_id = $1 returning run_id
     )
     update demo_seed_audit set status = 'failed', error_message = 'Nobody went on with it' from given_up where id = run_id`,
    [homeId],
  )
  await sql.query(
    'insert into internal.demonstrations_in_progress (home_id, run_id, step) values ($1, $2, $3)',
    [homeId, id, delete_only ? LEFT_TO_DELETE : 0],
  )
  if (delete_only) await sql.query('update customers set demo_tenant_id = null where id = $1', [homeId])
  return { id, homeId, demonstrationId: null, step: delete_only ? LEFT_TO_DELETE : 0, businessType }
}

/** What the company's last demonstration was, or else what it is itself. */
async function lastType(sql: Sql, homeId: string): Promise<string | undefined> {
  const { rows } = await sql.query<{ type: string }>(
    `select coalesce(
       (select business_type from demo_seed_audit
        where tenant_id = $1 and status like 'success%' and mode <> 'delete' order by created_at desc limit 1),
       business_type) as type
     from customers where id = $1`,
    [homeId],
  )
  return rows[0]?.type
}

const knownType = (type: string | undefined): DemoBusinessType =>
  DEMO_BUSINESS_TYPES.find(({ value }) => value === type)?.value ?? 'other'

/** Beyond all steps of the filling. */
const TO_TRY_OUT = 10_000
const LEFT_TO_DELETE = 10_001

async function goOn(sql: Sql, run: Run, readiness: Readiness | undefined): Promise<Progress> {
  if (run.step === LEFT_TO_DELETE) {
    return (await deleteDiscardedPart(sql, run.homeId)) ? next(sql, run) : finish(sql, run)
  }
  if (run.step === TO_TRY_OUT) {
    if (!readiness) return next(sql, run)
    await sql.query('delete from terminal_trusted_devices where device_id = $1', [DEVICE])
    // The check is nobody's activity. What people did in the one before still says how far they have come.
    await sql.query('delete from demo_activity_log where tenant_id = $1', [run.demonstrationId])
    await sql.query(
      `update demo_activity_log set tenant_id = $1
       where tenant_id in (select id from internal.discarded_demonstrations() where demo_tenant_id = $2)`,
      [run.demonstrationId, run.homeId],
    )
    await sql.query('update demo_seed_audit set readiness = $2 where id = $1', [
      run.id,
      JSON.stringify(readiness),
    ])
    return next(sql, { ...run, step: LEFT_TO_DELETE })
  }
  if (!run.demonstrationId) {
    const demonstrationId = await openDemonstration(sql, run.homeId, run.businessType)
    return next(sql, { ...run, demonstrationId })
  }
  return fill(sql, run, run.demonstrationId)
}

async function fill(sql: Sql, run: Run, demonstrationId: string): Promise<Progress> {
  const steps = fillingSteps(run.businessType)
  const demonstration = await readDemonstration(sql, demonstrationId)
  const end = performance.now() + PORTION_MS
  let { step } = run
  // What takes as long as the last one did must still fit in.
  for (let took = 0; step < steps.length && performance.now() + took < end; ) {
    const begun = performance.now()
    const isUnfinished = await steps[step]!.run(sql, demonstration)
    if (!isUnfinished) step += 1
    took = performance.now() - begun
  }
  if (step < steps.length) return next(sql, { ...run, step }, steps[step]!.phase)
  await leadTo(sql, run.homeId, demonstrationId)
  return next(sql, { ...run, step: TO_TRY_OUT }, 'readiness')
}

async function next(sql: Sql, { id, step, demonstrationId }: Run, phase?: string): Promise<Progress> {
  await sql.query(
    `update internal.demonstrations_in_progress set step = $2, demonstration_id = $3, touched_at = now() where run_id = $1`,
    [id, step, demonstrationId],
  )
  if (phase) await sql.query('update demo_seed_audit set phase = $2 where id = $1', [id, phase])
  return { ok: true, done: false, run: id }
}

async function finish(sql: Sql, { id }: Run): Promise<Progress> {
  await sql.query('delete from internal.demonstrations_in_progress where run_id = $1', [id])
  const { rows } = await sql.query<{ readiness: Readiness | null }>(
    `update demo_seed_audit set
       status = case when readiness -> 'passed' = 'false' then 'success_with_warnings' else 'success' end,
       phase = 'done', duration_ms = extract(epoch from now() - created_at) * 1000
     where id = $1 returning readiness`,
    [id],
  )
  const readiness = rows[0]?.readiness
  if (readiness && !readiness.passed) {
    await report(sql, id, 'DEMO_SEED_INCOMPLETE', 'A demonstration was made with some issues')
  }
  return { ok: true, done: true, run: id, ...(readiness && { readiness }) }
}

/** Keeps what is known of it. What was made so far is deleted by the clock. */
async function fail({ sql, keep }: Call, { id }: Run, error: unknown): Promise<Refusal> {
  const { message, stack } = error instanceof Error ? error : new Error(String(error))
  await sql.query('delete from internal.demonstrations_in_progress where run_id = $1', [id])
  const { rows } = await sql.query<{ phase: string }>(
    `update demo_seed_audit set
       status = 'failed', error_message = $2, error_stack = $3,
       duration_ms = extract(epoch from now() - created_at) * 1000
     where id = $1 returning phase`,
    [id, message, stack ?? null],
  )
  await report(sql, id, 'DEMO_SEED_FAILED', message)
  await keep()
  return new Refusal(message, { phase: rows[0]?.phase })
}

/** The operator's list of errors. */
async function report(sql: Sql, runId: string, type: string, message: string): Promise<void> {
  await sql.query(
    `insert into error_logs as known (error_type, error_message, context, severity, tenant_id, cause)
     select $2, $3, jsonb_build_object('tenant_id', tenant_id, 'run', id, 'readiness', readiness), 'high', tenant_id,
       md5($2 || $3)
     from demo_seed_audit where id = $1
     on conflict (cause, internal.day_of(created_at)) where not is_resolved
     do update set occurrences = known.occurrences + 1, timestamp = now()`,
    [runId, type, message],
  )
}

/** Once it is complete, it is tried out from outside, as its people will use it. */
async function tryOut(call: AskCall<z.output<typeof input>>): Promise<Readiness | undefined> {
  const [run] = await call.read<{ id: string; caller: string }>(
    `select demonstration_id as id, access.caller() as caller
     from internal.demonstrations_in_progress
     where run_id = $1 and step = $2 and home_id = any (access.tenants('admin'))`,
    [call.input.run, TO_TRY_OUT],
  )
  return run && checkReadiness(call, run.id, run.caller).catch(couldNotTry)
}

/** Whatever stands in the way of trying it, it is there, and the operator has to look. */
const couldNotTry = (error: unknown): Readiness => ({
  passed: false,
  checks: [{ name: 'It can be tried out', passed: false, detail: String(error) }],
})
