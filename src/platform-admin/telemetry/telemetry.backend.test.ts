import { afterAll, expect, it, vi } from 'vitest'
import { insert } from '../../../backend/schema/openSchema'
import { startStandInModel } from '../../../backend/standInModel'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { startTimedJobs } from '../../../backend/timedJobs'
import { aiBilling, aiBillingFile, billedCalls } from './aiBilling'
import { aiUsage, callsOf } from './aiUsage'
import { cloudUsage } from './cloudUsage'
import { blocks, closeIncident, releaseAddress, securityFigures } from './security'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
const operator = await newPerson(backend, 'global_admin')
core.backendClient = await clientFor(backend, operator)
// What the demo company begins with.
await db.exec('truncate blocked_ips, security_incidents, subscription_usage_logs')
afterAll(() => backend.close())

const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()

it('counts all sign-ins of a day, and the blocks that still hold', async () => {
  await db.query(
    `insert into login_attempts (email, ip_address, success, created_at)
     select 'a@b.test', '203.0.113.9', number > 30, now() - number * interval '1 minute' from generate_series(1, 150) number`,
  )
  await insert(db, 'login_attempts', { success: false, created_at: ago(25 * 60) })
  const block = (ip_address: string, auto_blocked: boolean, minutes: number) =>
    insert(db, 'blocked_ips', { ip_address, auto_blocked, blocked_at: ago(minutes) })
  await block('203.0.113.1', true, 16)
  await block('203.0.113.2', false, 600)
  // Two attempts at once may both have been the last.
  await block('203.0.113.3', true, 1)
  await block('203.0.113.3', true, 1)
  const incident = await insert(db, 'security_incidents', { incident_type: 'too_many_failed_sign_ins' })
  expect(await securityFigures.queryFn()).toEqual({
    attempts: 150,
    failed: 30,
    blocked: 2,
    open_incidents: 1,
  })

  await releaseAddress('203.0.113.3')
  await expect(releaseAddress('203.0.113.3')).rejects.toThrow('no longer blocked')
  const { data } = await blocks().eq('is_active', true)
  expect(data?.map(({ ip_address }) => ip_address)).toEqual(['203.0.113.2'])
  expect(await closeIncident({ id: incident, status: 'dismissed' })).toMatchObject({
    resolved_by: operator.id,
  })
  await expect(closeIncident({ id: incident, status: 'resolved' })).rejects.toThrow('changed in the meantime')
})

it('tells who called which AI function, when, and what is billed', async () => {
  const [busy, quiet] = [await newTenant(backend), await newTenant(backend)]
  const call = (tenant_id: string | null, feature: string | null, minutes: number, more = {}) =>
    insert(db, 'subscription_usage_logs', {
      metric: 'ai_call',
      tenant_id,
      feature,
      recorded_at: ago(minutes),
      ...more,
    })
  await call(busy.id, 'ocr-menu', 50 * 60, { count: 4 })
  await call(busy.id, 'ocr-menu:success', 50 * 60, { count: null })
  await call(busy.id, 'ask-tillora', 5, { count: 2, metadata: '{"asked": "the \\"best\\" dish"}' })
  await call(null, null, 5)
  await call(busy.id, 'ocr-grv', 91 * 24 * 60)
  const manager = await clientFor(backend, quiet.people.customer_admin)
  const model = await startStandInModel()
  const own = backend.context.setting
  vi.spyOn(backend.context, 'setting').mockImplementation(
    (name) => (model.settings as Record<string, string>)[name] ?? own(name),
  )
  model.answers(() => ({ products: [{ name: 'Soup', price: 50 }] }))
  const menu = { imageBase64: '/9j/', mimeType: 'image/jpeg', tenant_id: '' }
  await manager.functions.invoke('ocr-menu', { body: menu })
  await manager.functions.invoke('ocr-menu', { body: { ...menu, imageBase64: 'AAAA' } })
  model.close()

  const usage = await aiUsage(720, { tenant: busy.id }).queryFn()
  expect(usage).toMatchObject({
    units: 9,
    tenants: [
      {
        id: busy.id,
        calls: 3,
        units: 7,
        top_feature: 'ocr-menu',
        top_units: 5,
        peak_calls: 2,
        peak_units: 5,
      },
      expect.anything(),
      expect.anything(),
    ],
    features: [
      { id: 'ocr-menu', calls: 2, units: 5 },
      { id: 'ask-tillora', calls: 1, units: 2 },
    ],
  })
  expect(usage.tenants.map(({ id }) => id).toSorted()).toEqual([busy.id, quiet.id, 'none'].toSorted())
  const listed = async (tenant: string, bucket?: string) => {
    const drill = { title: '', calls: 0, units: 0, since: usage.since, tenant, bucket }
    return (await callsOf(drill, 720)()).data?.map(({ feature_key }) => feature_key)
  }
  expect(await listed('none')).toEqual(['unknown'])
  expect(await listed(busy.id, usage.tenants[0]!.peak)).toEqual(['ocr-menu', 'ocr-menu'])
  expect((await aiUsage(1, { feature: 'ask-tillora' }).queryFn()).buckets).toMatchObject([{ units: 2 }])

  const bill = await aiBilling.queryFn()
  expect(bill).toMatchObject({
    calls: 5,
    billed_units: 8,
    tenants: [{ id: busy.id, units: 7 }, { id: quiet.id }],
  })
  const { data: lines } = await billedCalls(bill.since)()
  expect(lines).toHaveLength(5)
  const file = aiBillingFile(lines!.filter(({ tenant_id }) => tenant_id !== quiet.id)).csv.split('\n')
  expect(file).toHaveLength(5)
  expect(file.find((line) => line.includes('ask-tillora'))).toMatch(
    /"2","\{""asked"":""the \\""best\\"" dish""\}"$/,
  )
  expect(file.find((line) => line.includes('"entry"'))).toMatch(/,"","entry",.*"1",$/)
})

it('counts what timed jobs and tables cost, from when somebody began to look', async () => {
  const read = () => cloudUsage.queryFn()
  const of = <Row extends { id: string }>(rows: Row[], id: string) => rows.find((row) => row.id === id)
  expect(await read()).toMatchObject({ writes_since: null, jobs: [] })

  const noteWrites = () => db.query('select internal.note_usage()')
  // Else what the demonstration's rows have cost may be counted only after the first note.
  await db.query('select pg_stat_force_next_flush()')
  await noteWrites()
  // As it stands two hours later, after the counter has begun anew with a crash.
  await db.exec(`update internal.table_writes set noted_at = now() - interval '2 hours';
    update internal.table_writes set counted = 1e9 where name = 'sales';`)
  await insert(db, 'login_attempts', { success: true })
  await insert(db, 'login_attempts', { success: true })
  await db.query('select pg_stat_force_next_flush()')
  expect(of((await read()).tables, 'login_attempts')).toMatchObject({ writes_day: 2, writes_hour: 2 })
  await noteWrites()
  await db.exec(`update internal.table_writes set noted_at = noted_at - interval '70 minutes'`)
  const later = await read()
  expect(of(later.tables, 'login_attempts')).toMatchObject({ writes_day: 2, writes_hour: 0 })
  expect(of(later.tables, 'sales')!.writes_day).toBeGreaterThanOrEqual(0)

  const fails = { name: 'fails', run: () => Promise.reject(new Error('no line')), everyMinutes: 5 }
  const log = vi.spyOn(console, 'error').mockReturnValue()
  await startTimedJobs(backend.context, [fails, { procedure: 'internal.note_usage', everyMinutes: 10 }])()
  await startTimedJobs(backend.context, [fails])()
  expect(log).toHaveBeenCalledTimes(2)
  log.mockRestore()
  // What the scheduler of a hosted project keeps.
  await db.exec(`create schema cron;
    create table cron.job (jobid bigint, jobname text, schedule text, command text, active boolean);
    create table cron.job_run_details (jobid bigint, status text, start_time timestamptz, end_time timestamptz);
    insert into cron.job values (7, 'mails', '* * * * *', 'select net.http_post(''https://x.test/functions/v1/mails'')', true);
    insert into cron.job_run_details values
      (7, 'succeeded', now() - interval '1 hour', now() - interval '1 hour' + interval '40 ms'),
      (7, 'failed', now() - interval '2 hours', now() - interval '2 hours' + interval '20 ms'),
      (7, 'failed', now() - interval '2 days', now() - interval '2 days');`)
  const { jobs } = await read()
  expect(jobs).toMatchObject([
    { name: 'mails', schedule: '* * * * *', calls_function: true, runs: 2, failures: 1, avg_ms: 30 },
    { name: 'fails', every_minutes: 5, calls_function: false, runs: 2, failures: 2 },
    { name: 'note usage', runs: 1, failures: 0 },
  ])
})
