import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { callServerFunction } from '@/core/serverFunctions'
import { followCommands } from '@/terminal/session/commands'
import { onTillLine, openTillLine } from '@/terminal/session/tillLine'
import { findOfflineWaiterByCode } from '@/terminal/staff/offlineRoster'
import { readTerminalSession } from '@/terminal/terminalSession'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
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
