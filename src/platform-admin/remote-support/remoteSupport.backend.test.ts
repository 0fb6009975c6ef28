import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  trustDevice,
} from '../../../backend/testing'
import type { RemoteInput, RemoteInputAck } from '../../core/support/remoteSupport'
import { inputLog } from './inputLog'
import { inputsOf } from './mirrorHistory'
import { findDevices, type OnlineDevice, watchDevices } from './onlineDevices'
import { endSession, openSession, type SupportAgent } from './supportSessions'

const core = vi.hoisted(() => ({ backendClient: null as unknown as Client }))
vi.mock('@/core/backendClient', () => core)
vi.mock('@/core/refusals', () => ({ noteRefusal: () => {} }))

let backend: Backend
let agent: SupportAgent
let person: Person
beforeAll(async () => {
  backend = await startTestBackend()
  person = await newPerson(backend, 'global_admin')
  agent = { id: person.id, name: person.fullName }
  core.backendClient = await clientFor(backend, person)
})
const screens: Client[] = []
afterEach(async () => {
  for (const screen of screens.splice(0)) await screen.removeAllChannels()
})
afterAll(() => backend.close())

async function openKiosk() {
  const tenant = await newTenant(backend)
  await backend.context.db.query(`update terminals set kind = 'kiosk' where id = $1`, [tenant.terminalId])
  const terminalAuth = await trustDevice(backend, tenant)
  const device = { deviceKey: `kiosk:${tenant.terminalId}`, deviceType: 'kiosk' } as OnlineDevice
  /** Each time on a connection of its own. Returns how it breaks. */
  async function announce(told: object = device) {
    const screen = await clientFor(backend)
    screens.push(screen)
    const { data } = await screen.functions.invoke('open-channels', {
      body: { terminalAuth, forSupport: true },
    })
    await screen.realtime.setAuth(data.token)
    const channel = screen.channel('support-screen-presence', {
      config: { private: true, presence: { key: device.deviceKey, enabled: true } },
    })
    await new Promise((done) => channel.subscribe((status) => status === 'SUBSCRIBED' && done(null)))
    await channel.track(told)
    return () => screen.removeAllChannels()
  }
  return { tenant, device, announce }
}

it('lists screens by what the backend knows of them, whatever they say', async () => {
  const one = await openKiosk()
  const other = await openKiosk()
  const lists: OnlineDevice[][] = []
  const stop = watchDevices({
    onDevices: (devices) => lists.push(devices),
    onLine: () => {},
    onFailure: (error) => expect(error).toBeNull(),
  })
  const leave = await one.announce({
    ...one.device,
    label: 'POS · Head office',
    branchId: other.tenant.branchId,
  })
  await other.announce({ deviceKey: 'kiosk:nowhere', deviceType: 'kiosk' })
  await vi.waitFor(() => expect(lists.at(-1)).toHaveLength(1), 5000)
  const [listed] = lists.at(-1)!
  const { rows } = await backend.context.db.query(
    `select 'Kiosk · ' || terminal_code as label, branches.name as branch, customers.name as company
     from terminals join branches on branches.id = branch_id join customers on customers.id = customer_id
     where terminals.id = $1`,
    [one.tenant.terminalId],
  )
  expect(listed).toMatchObject(rows[0]!)
  const { company, branch } = listed!
  expect(findDevices([listed!], `${branch.toUpperCase()} kiosk`)).toHaveLength(1)
  expect(findDevices([listed!], one.tenant.terminalId)).toHaveLength(1)
  expect(findDevices([listed!], `${company} till`)).toHaveLength(0)

  // A second tab, or the same page before anybody has missed its broken line.
  const leaveAgain = await one.announce()
  await vi.waitFor(() => expect(lists.at(-1)).toHaveLength(2), 5000)
  await leave()
  await vi.waitFor(() => expect(lists.at(-1)).toHaveLength(1), 5000)
  await leaveAgain()
  await vi.waitFor(() => expect(lists.at(-1)).toEqual([]), 5000)
  stop()
})

it('keeps each press with the verdict of the device, also where that came first', async () => {
  const { device } = await openKiosk()
  const session = await openSession(device, agent, { remoteControl: true })
  const failures: unknown[] = []
  const log = inputLog(session, (error) => failures.push(error))
  const press = (ts: number, selector: string): RemoteInput => ({ kind: 'click', selector, ts })
  const answer = (original: RemoteInput, verdict: Partial<RemoteInputAck> = {}) =>
    log.judge({ applied: !verdict.reason, blocked: false, ts: 0, original, ...verdict })
  const inputs = [press(1, '#tea'), press(2, '#card'), press(3, '#gone'), press(4, '#late')] as const
  for (const input of inputs) log.note(input)
  await answer(inputs[1], { blocked: true, reason: 'selector_blocked:[data-payment-confirm]' })
  await answer(inputs[0])
  await answer(inputs[2], { reason: 'target_not_found' })
  // A second answer changes nothing.
  await answer(inputs[1], { reason: 'target_not_found' })
  // The kiosk was switched off.
  log.close()
  const stored = async () =>
    Object.fromEntries(
      (await inputsOf(session.id).queryFn()).map(({ target_selector, ...row }) => [
        target_selector,
        [row.blocked, row.block_reason],
      ]),
    )
  await vi.waitFor(async () => expect((await stored())['#late']).toEqual([false, 'no_answer']))
  expect(await stored()).toMatchObject({
    '#tea': [false, null],
    '#card': [true, 'selector_blocked:[data-payment-confirm]'],
    '#gone': [false, 'target_not_found'],
  })
  expect(failures).toEqual([])

  await endSession(session.id)
  await endSession(session.id)
  // Nobody may steer without a trace.
  const unseen = await openSession(device, agent, { remoteControl: false })
  inputLog(unseen, (error) => failures.push(error)).note(press(5, '#tea'))
  await vi.waitFor(() => expect(failures).toHaveLength(1))
})
