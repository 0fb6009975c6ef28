import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { insert } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { countVersions, fleetFigures } from './fleet'
import { importBundle, type SyncRun, syncRunFile, syncRuns } from './syncRuns'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
const shop = await newTenant(backend)
beforeAll(async () => {
  core.backendClient = await clientFor(backend, await newPerson(backend, 'global_admin'))
})
afterAll(() => backend.close())

it('lists more terminals than one reply holds, those first that need help, and counts them all', async () => {
  await db.exec('delete from terminals')
  await db.query(
    `insert into terminals (branch_id, terminal_code) select $1, 'T' || n from generate_series(1, 1205) n`,
    [shop.branchId],
  )
  async function beat(code: string, status: string, app_version: unknown, more: object = {}) {
    const { rows } = await db.query<{ id: string }>('select id from terminals where terminal_code = $1', [
      code,
    ])
    const place = { terminal_id: rows[0]!.id, branch_id: shop.branchId }
    await insert(db, 'terminal_heartbeats', {
      ...{ ...place, status, is_online: true, metrics: JSON.stringify({ app_version }) },
      ...more,
    })
  }
  await beat('T1', 'healthy', ' 1.0.146 ')
  await beat('T2', 'warning', '1.0.145-beta', { queue_depth: 7 })
  await beat('T3', 'critical', '1.0.99', { is_online: false })
  await beat('T4', 'critical', 'v1.0.150')
  await beat('T5', 'healthy', 7, {
    ...{ is_online: false, offline_since: new Date().toISOString() },
    offline_alert_level: 'warn',
  })
  const { backendClient } = core as { backendClient: Awaited<ReturnType<typeof clientFor>> }
  const codes = async (order: string, ascending: boolean) =>
    (
      await backendClient
        .from('fleet_terminals')
        .select('terminal_code')
        .in('terminal_code', ['T1', 'T2', 'T3', 'T4', 'T5'])
        .order(order, { ascending })
        .throwOnError()
    ).data.map(({ terminal_code }) => terminal_code)
  expect(await codes('version_order', true)).toEqual(['T5', 'T4', 'T3', 'T2', 'T1'])
  expect(await codes('health_order', false)).toEqual(['T5', 'T4', 'T2', 'T3', 'T1'])
  expect((await codes('sync_order', false)).slice(0, 2)).toEqual(['T5', 'T2'])

  const figures = await fleetFigures.queryFn()
  expect(figures).toMatchObject({
    ...{ is_watched: false, terminals: 1205, heard: 5, online: 3 },
    offline: { warn: 1, alert: 0, critical: 0 },
  })
  expect(figures.grades).toContainEqual({ status: 'critical', terminals: 2, silent: 1 })
  expect(countVersions(figures.versions)).toMatchObject({
    upToDate: { terminals: 2 },
    below: { terminals: 2, versions: expect.arrayContaining(['1.0.99', 'v1.0.150']) },
    unknown: { terminals: 1201, versions: [''] },
  })
  const owner = await clientFor(backend, shop.people.customer_admin)
  expect((await owner.from('fleet_terminals').select('id')).data).toEqual([])
  expect((await owner.rpc('fleet_figures')).error?.code).toBe('42501')
})

it('takes in the events of a bundle once, and those of its own company alone', async () => {
  const terminal_id = await insert(db, 'terminals', { branch_id: shop.branchId, terminal_code: 'SYNC' })
  const event = { terminal_id, direction: 'upload', entity: 'sales', started_at: '2027-01-02T09:00:00Z' }
  const told = (bundle: unknown) => importBundle(new File([JSON.stringify(bundle)], 'till.json'))
  const bundle = { customer_id: shop.id, events: [event, event, { ...event, error: 'It said "no", twice' }] }
  expect(await told(bundle)).toBe('Imported 3 events from bundle')
  expect(await told({ ...bundle, events: [...bundle.events, { ...event, row_count: 2 }] })).toBe(
    'Imported 1 event from bundle. Known already: 3',
  )
  const other = await newTenant(backend)
  await expect(told({ ...bundle, customer_id: other.id })).rejects.toThrow('don’t belong')
  for (const bad of [null, [1], { events: [] }, { customer_id: shop.id }]) {
    await expect(told(bad)).rejects.toThrow('Invalid sync bundle')
  }

  const { data } = (await syncRuns()) as { data: SyncRun[] }
  const runs = data.filter((run) => run.terminal_id === terminal_id)
  expect(runs).toHaveLength(4)
  const failed = runs.find(({ error }) => error)!
  expect(failed).toMatchObject({ terminal_code: 'SYNC', branch_id: shop.branchId })
  expect(syncRunFile([failed, { ...failed, error: null, entity: 'a,b' }]).csv.split('\n')).toEqual([
    'started_at,terminal_id,branch_id,direction,entity,row_count,status,error',
    expect.stringMatching(/,upload,sales,0,,"It said ""no"", twice"$/),
    expect.stringMatching(/,upload,"a,b",0,,""$/),
  ])
})
