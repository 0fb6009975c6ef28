import { randomUUID } from 'node:crypto'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { BROKEN_VERSION, createUpdater, installedVersion } from '@/core/shell/standInUpdater'
import { newDevice } from '@/testing/device'
import { asker } from '../../../backend/functions/sync-terminal-data/fixtures'
import {
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../../backend/testing'
import { cancelForcedUpdate, countReached, orderUpdate, type Scope, versionFault } from './releases'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
const operator = await newPerson(backend, 'global_admin')
core.backendClient = await clientFor(backend, operator)
vi.stubEnv('VITE_BACKEND_URL', backend.url)
afterAll(() => backend.close())

let tenant: Tenant
beforeEach(async () => {
  tenant = await newTenant(backend)
})

const order = (target_version: string, { terminal_id, ...scope }: Partial<Scope> = {}, more = {}) =>
  orderUpdate(terminal_id ?? undefined)({
    id: randomUUID(),
    isNew: true,
    values: {},
    changes: { customer_id: tenant.id, ...scope, target_version, ...more },
    seen: {},
  })

async function newTill(at = tenant) {
  const identity = await trustDevice(backend, at)
  const ask = asker(await clientFor(backend), { terminalAuth: identity })
  return {
    identity,
    due: async (version = '1.0.152') => (await ask('due_desktop_update', { version })).update?.targetVersion,
    tell: (forceUpdateId: string, status: string, id: string = randomUUID()) =>
      ask('report_desktop_update', { id, forceUpdateId, phase: 'complete', status }),
  }
}

const events = async () =>
  (
    await db.query<{ status: string; from_version: string; to_version: string; forced: boolean }>(
      `select status, from_version, to_version, forced from desktop_update_events
       where terminal_id = $1 order by created_at`,
      [tenant.terminalId],
    )
  ).rows

it.each([
  ['', 'Target version required'],
  ['1.0.15', 'at least 1.0.146'],
  ['1.0.146', null],
  ['1.0.152', null],
  ['1.0.153', 'newest released version'],
  // Its first part would be read as 0.
  ['v1.0.150', 'such as 1.0.152'],
])('forces version "%s": %s', (version, fault) => {
  const said = versionFault(version, { minShell: '1.0.146', recommendedShell: '1.0.152' })
  if (fault) expect(said).toContain(fault)
  else expect(said).toBeNull()
})

it('reaches the terminals that an order names, once, and none by an older order', async () => {
  const [till, stranger] = [await newTill(), await newTill(await newTenant(backend))]
  const first = await order('1.0.147')
  expect(await till.due()).toBe('1.0.147')
  expect(await stranger.due()).toBeUndefined()
  await order('1.0.148', { branch_id: tenant.branchId })
  const newest = await order('1.0.150', { terminal_id: tenant.terminalId })
  expect(await till.due()).toBe('1.0.150')
  await till.tell(newest.id, 'started')
  expect(await till.due()).toBe('1.0.150')
  // It fails again with each attempt, and each interrupts the cashier.
  await till.tell(newest.id, 'failed')
  expect(await till.due()).toBeUndefined()
  await cancelForcedUpdate(newest.id)
  expect(await till.due()).toBeUndefined()

  const again = await order('1.0.151')
  // What it tells late of an older order says nothing about this one.
  await till.tell(first.id, 'success')
  expect(await till.due()).toBe('1.0.151')
  // Who has the version needs no update, and may move on from it.
  expect(await till.due('1.0.151')).toBeUndefined()
  expect(await till.due('1.0.152')).toBeUndefined()
  await expect(cancelForcedUpdate(newest.id)).rejects.toThrow('changed in the meantime')
  expect(again).toMatchObject({ active: true, countdown_seconds: 300 })
})

it('bears the name of the operator who orders it, whatever he sends', async () => {
  const other = await newPerson(backend, 'global_admin')
  const made = await order('1.0.150', {}, { created_by: other.id })
  expect(made.created_by).toBe(operator.id)
  const client = await clientFor(backend, other)
  const { error } = await client
    .from('desktop_force_updates')
    .update({ target_version: '1.0.1' })
    .eq('id', made.id)
    .select()
  expect(error?.code).toBe('42501')
})

it('counts the terminals that run the Windows program', async () => {
  const beat = (terminal: string, metrics: object) =>
    db.query(
      `insert into terminal_heartbeats (terminal_id, branch_id, customer_id, metrics) values ($1, $2, $3, $4)`,
      [terminal, tenant.branchId, tenant.id, JSON.stringify(metrics)],
    )
  const { rows } = await db.query<{ id: string }>(
    `insert into terminals (branch_id, terminal_code) values ($1, 'WEB') returning id`,
    [tenant.branchId],
  )
  await beat(rows[0]!.id, { is_desktop: false })
  await beat(tenant.terminalId, { is_desktop: true, shell_version: '1.0.146' })
  expect(await countReached({ customer_id: tenant.id })).toBe(1)
  expect(await countReached({ customer_id: tenant.id, branch_id: randomUUID() })).toBe(0)
})

it('is installed between two customers, and told once, although an answer is lost', async () => {
  newDevice()
  const { identity } = await newTill()
  const line = { loses: (_request: string): 'request' | 'answer' | null => null }
  const reach = globalThis.fetch
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    const lost = line.loses(String(init?.body))
    if (lost === 'request') throw new TypeError('Failed to fetch')
    const response = await reach(input, init)
    if (lost === 'answer') throw new TypeError('Failed to fetch')
    return response
  })
  const till = { isSelling: true, waited: 0, restart: vi.fn() }
  const updater = createUpdater({
    readStore: () => ({ terminal_device_trust: JSON.stringify(identity) }),
    isSelling: () => till.isSelling,
    raise: () => {},
    warn: () => {},
    restart: till.restart,
    async wait() {
      till.waited += 1
      expect(installedVersion()).toBe('1.0.152')
      // The sale outlasts the five minutes of warning.
      if (till.waited === 400) till.isSelling = false
    },
  })

  await order('1.0.150')
  line.loses = (request) => (request.includes('success') ? 'answer' : null)
  await updater.look()
  expect(till.waited).toBeGreaterThan(400)
  expect(till.restart).toHaveBeenCalledOnce()
  expect(installedVersion()).toBe('1.0.150')

  line.loses = () => 'request'
  await updater.look()
  line.loses = () => null
  await updater.look()
  const step = { from_version: '1.0.152', to_version: '1.0.150', forced: true }
  expect(await events()).toEqual([
    { ...step, status: 'started' },
    { ...step, status: 'success' },
  ])
  expect(till.restart).toHaveBeenCalledOnce()
})

it('leaves the old version where the new one fails, and asks no more', async () => {
  newDevice()
  const { identity } = await newTill()
  const restart = vi.fn()
  const updater = createUpdater({
    readStore: () => ({ terminal_device_trust: JSON.stringify(identity) }),
    isSelling: () => false,
    raise: () => {},
    warn: () => {},
    restart,
    wait: async () => {},
  })
  await order(BROKEN_VERSION)
  await updater.look()
  await updater.look()
  expect((await events()).map(({ status }) => status)).toEqual(['started', 'failed'])
  expect(installedVersion()).toBe('1.0.152')
  expect(restart).not.toHaveBeenCalled()
})
