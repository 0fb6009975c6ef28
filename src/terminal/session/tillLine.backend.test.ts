/*
 * Joins a till and its customer display through a started backend over real sockets, and checks
 * what each hears before and after a break or a change of code. The till speaks through the one
 * line that the tillLine module holds, the display through a line of its own. Whatever a test
 * opens leaves its closing function in `open`, which is emptied after the test.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { callTerminal } from '@/core/callTerminal'
import { keepLine, type LineListener } from '@/core/liveLine'
import { readTerminalSession } from '@/device/terminalSession'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import { type Backend, clientFor, startTestBackend, type Tenant } from '../../../backend/testing'
import { onTillLine, onTillMessage, openTillLine, showOnDisplays } from './tillLine'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let tenant: Tenant
const sockets: WebSocket[] = []
const open: (() => void)[] = []

newDevice()
// The stub notes each socket that is made, of till and display alike, so that a test can cut them
// from outside.
vi.stubGlobal(
  'WebSocket',
  class extends WebSocket {
    constructor(address: string, protocols?: string[]) {
      super(address, protocols)
      sockets.push(this)
    }
  },
)

beforeAll(async () => {
  backend = await startTestBackend()
  till.url = backend.url
  // Not before: the embedded Postgres would take itself for a page.
  vi.stubGlobal('window', new EventTarget())
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await signedInTill(backend)
})
afterEach(() => {
  // `splice(0)` hands over the closing functions and empties the list at once, so none of them
  // runs again after a later test.
  for (const close of open.splice(0)) close()
})

async function tillOpens(): Promise<void> {
  // The callback is registered before the line is opened. `onTillLine` does not report a line that
  // is open already, so the other order could wait for ever.
  const isOpen = new Promise<void>((done) => open.push(onTillLine(done)))
  open.push(openTillLine(readTerminalSession()!))
  await isOpen
}

async function displayOpens(pairingCode: string, listener: Partial<LineListener> = {}) {
  const heard: unknown[] = []
  const onOpen = vi.fn()
  // Not by `openTillLine`: that would put the display's line in place of the till's, and
  // `showOnDisplays` would send on the wrong one.
  const line = keepLine(() => ({ pairingCode }), {
    onMessage: (channel, event, payload) => heard.push([channel, event, payload]),
    onOpen,
    ...listener,
  })
  open.push(line.close)
  await vi.waitFor(() => expect(onOpen).toHaveBeenCalled())
  return { line, heard, onOpen }
}

async function pairingCode(): Promise<string> {
  const { rows } = await backend.context.db.query<{ code: string }>(
    'select customer_display_code as code from terminals where id = $1',
    [tenant.terminalId],
  )
  return rows[0]!.code
}

it('brings a till and its display together, and again after the line was broken', async () => {
  await tillOpens()
  const present = vi.fn()
  open.push(onTillMessage('present', present))
  const { line, heard, onOpen } = await displayOpens(await pairingCode())
  expect(line.send('present', 'here', {})).toBe(true)
  await vi.waitFor(() => expect(present).toHaveBeenCalledWith('here', {}))
  expect(showOnDisplays('cd', { total: 42 })).toBe(true)
  await vi.waitFor(() => expect(heard).toEqual([['shown', 'cd', { total: 42 }]]))

  // Registered after the first opening and before the cut, so that it can only mean the line that
  // comes back.
  const tillIsBack = new Promise<void>((done) => open.push(onTillLine(done)))
  for (const socket of sockets) socket.terminate()
  await vi.waitFor(() => expect(showOnDisplays('cd', { total: 50 })).toBe(false))
  await tillIsBack
  // Till and display come back each in their own time. The second call of `onOpen` shows that the
  // display is there again before 58 is sent.
  await vi.waitFor(() => expect(onOpen).toHaveBeenCalledTimes(2))
  expect(showOnDisplays('cd', { total: 58 })).toBe(true)
  await vi.waitFor(() => expect(heard.at(-1)).toEqual(['shown', 'cd', { total: 58 }]))
})

it('leaves a display behind whose code was changed', async () => {
  await tillOpens()
  const old = await displayOpens(await pairingCode())
  till.client = await clientFor(backend, tenant.people.branch_manager)
  await backend.context.db.query('update terminals set customer_display_code = default where id = $1', [
    tenant.terminalId,
  ])
  // The new code in the database does not move the till by itself. It renews its line when it
  // hears `renew-line`, and this promise waits for the opening that follows.
  const tillHasMoved = new Promise<void>((done) => open.push(onTillLine(done)))
  await callTerminal(tenant.terminalId, 'renew-line')
  await tillHasMoved
  const { heard } = await displayOpens(await pairingCode())
  showOnDisplays('cd', { total: 42 })
  await vi.waitFor(() => expect(heard).toEqual([['shown', 'cd', { total: 42 }]]))
  // Checked last, when the new display has already heard the message. Any earlier, an empty list
  // would prove nothing.
  expect(old.heard).toEqual([])
})
