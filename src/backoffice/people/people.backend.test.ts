import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { callServerFunction } from '@/core/serverFunctions'
import { findOfflineWaiterByCode } from '@/device/staff/offlineRoster'
import { readTerminalSession } from '@/device/terminalSession'
import { followCommands } from '@/terminal/session/commands'
import { onTillLine, openTillLine } from '@/terminal/session/tillLine'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { everybody, membersOf, missingPhones, readMembers } from './people'
import { giveDrawnPin } from './staffPins'
import { tellTills } from './tellTills'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

newDevice()
vi.stubGlobal('WebSocket', WebSocket)

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  till.url = backend.url
  // Not before: the embedded Postgres would take itself for a page.
  vi.stubGlobal('window', new EventTarget())
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await signedInTill(backend)
  till.client = await clientFor(backend, tenant.people.customer_admin)
})

const give = (userId: string) => (pin: string) =>
  callServerFunction('manage-user', { action: 'set_pin', userId, pin })

it('draws another PIN where the first one is taken, and gives up on any other refusal', async () => {
  const { cashier, waiter } = tenant.people
  const pin = await giveDrawnPin(give(cashier.id), waiter.waiterCode!)
  expect(pin).toMatch(/^\d{4}$/)
  expect(pin).not.toBe(waiter.waiterCode)
  const stranger = (await newTenant(backend)).people.cashier
  await expect(giveDrawnPin(give(stranger.id))).rejects.toThrow('may not change')
})

it('brings a new PIN to the tills of the branch, for the time without a line', async () => {
  const { branchId, id: tenantId, people } = tenant
  const isOpen = new Promise<void>((done) => onTillLine(done))
  const ends = [followCommands(branchId), openTillLine(readTerminalSession()!)]
  await isOpen
  const pin = await giveDrawnPin(give(people.cashier.id))
  await tellTills({ tenantId, branchId })
  await vi.waitFor(
    async () => expect(await findOfflineWaiterByCode(branchId, pin)).toMatchObject({ id: people.cashier.id }),
    10_000,
  )
  for (const end of ends) end()
})

it('lists who works at a place, each once, and nobody who has left', async () => {
  const { id: tenantId, branchId, people } = tenant
  const sql = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)
  const [second] = (
    await backend.context.db.query<{ id: string }>(
      `insert into branches (customer_id, name, code) values ($1, 'Second', 'SEC') returning id`,
      [tenantId],
    )
  ).rows
  for (const person of [people.waiter, people.branch_manager])
    await sql(
      'insert into user_assignments (user_id, customer_id, branch_id) values ($1, $2, $3)',
      person.id,
      tenantId,
      second!.id,
    )
  await callServerFunction('delete-user', { userId: people.kitchen_user.id })
  const rolesAt = async (place: Parameters<typeof readMembers>[0]) =>
    (await readMembers(place)).map(({ role }) => role).sort()
  const here = ['branch_manager', 'branch_user', 'cashier', 'customer_admin', 'waiter']
  expect(await rolesAt({ tenantId })).toEqual(here)
  expect(await rolesAt({ tenantId, branchId })).toEqual(here)
  expect(await rolesAt({ tenantId, branchId: second!.id })).toEqual([
    'branch_manager',
    'customer_admin',
    'waiter',
  ])
  till.client = await clientFor(backend, await newPerson(backend, 'global_admin'))

  const find = (search: string, filters: { key: string; values: string[] }[] = [], limit = 100) =>
    everybody.read({ search, filters, sort: { key: 'full_name', direction: 'asc' }, skip: 0, limit })
  const { rows, total } = await find('', [], 2)
  expect(rows).toHaveLength(2)
  expect(total).toBeGreaterThan(20)
  const namesakes = [{ key: 'role', values: ['waiter', 'kitchen_user'] }]
  expect((await find(people.waiter.email.toUpperCase(), namesakes)).rows).toMatchObject([
    { id: people.waiter.id, role: 'waiter' },
  ])
  expect(await find(people.waiter.email, [{ key: 'status', values: ['pending'] }])).toEqual({
    rows: [],
    total: 0,
  })
  expect(await find(people.kitchen_user.email)).toMatchObject({ total: 0 })
  expect(await membersOf({}, people.waiter.id).queryFn()).toMatchObject([{ id: people.waiter.id }])

  const missing = await missingPhones.queryFn()
  await sql(`update profiles set phone = '+27821110000' where id = $1`, people.waiter.id)
  expect(await missingPhones.queryFn()).toBe(missing - 1)
})
