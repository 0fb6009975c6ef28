import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { runQzDiagnostics } from './qzDiagnostics'

type Outcome = 'open' | 'error' | number | null

/** What becomes of a socket: an event at once, an opening after so many milliseconds, or nothing at all. */
let sockets: { wss: Outcome; ws: Outcome }
let opened: string[]
/** What the browser says of its permission, one answer after the other. */
let permissions: string[]
/** Resolves when something answers on the plain port, and fails when nobody is there. */
let plainPort: () => Promise<unknown>

class FakeSocket {
  onopen = () => {}
  onerror = () => {}
  close = () => {}
  constructor(address: string) {
    opened.push(address)
    const outcome = sockets[address.startsWith('wss') ? 'wss' : 'ws']
    if (outcome === 'error') setTimeout(() => this.onerror(), 1)
    else if (outcome !== null) setTimeout(() => this.onopen(), outcome === 'open' ? 1 : outcome)
  }
}

const somebody = async () => new Response()
const nobody = async () => Promise.reject(new TypeError('Failed to fetch'))
const unanswered = async () => Promise.reject(new DOMException('signal timed out', 'TimeoutError'))

beforeEach(() => {
  vi.useFakeTimers()
  opened = []
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.stubGlobal('fetch', () => plainPort())
  vi.stubGlobal('navigator', {
    permissions: {
      // Browsers that don't know the name throw.
      query: async () => {
        const state = permissions.length > 1 ? permissions.shift() : permissions[0]
        if (state === 'unknown') throw new TypeError('not a valid value')
        return { state }
      },
    },
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const WELL = 'over the secure channel'
const OLD = 'on the insecure channel only'
const ABSENT = 'No response'
const UNTRUSTED = 'self-signed'
const BLOCKED = 'The browser keeps this site'

it.each<[string, string, string, Outcome, Outcome, typeof plainPort, string]>([
  ['runs', 'https:', 'unknown', 'open', null, somebody, WELL],
  ['is slow', 'https:', 'unknown', 3999, null, somebody, WELL],
  ['is too slow', 'https:', 'unknown', 4001, null, somebody, ABSENT],
  // The secure port alone looks the same to the page in both cases.
  ['has a certificate that nobody trusts', 'https:', 'granted', 'error', null, somebody, UNTRUSTED],
  ['is not running', 'https:', 'granted', 'error', null, nobody, ABSENT],
  ['is older than 2.2', 'http:', 'unknown', 'error', 'open', somebody, OLD],
  ['the browser blocks', 'https:', 'denied', 'error', null, nobody, BLOCKED],
  ['somebody blocks when the browser asks', 'https:', 'prompt denied', 'error', null, nobody, BLOCKED],
  ['the browser asks about in vain', 'https:', 'prompt', null, null, unanswered, BLOCKED],
  // Where nobody is to be reached, the browser has nothing to ask.
  ['is not running before the first question', 'https:', 'prompt', 'error', null, nobody, ABSENT],
])('knows a QZ Tray that %s', async (_name, protocol, states, wss, ws, answer, verdict) => {
  permissions = states.split(' ')
  sockets = { wss, ws }
  plainPort = answer
  vi.stubGlobal('location', { protocol })
  const running = runQzDiagnostics()
  await vi.advanceTimersByTimeAsync(4000)
  expect((await running).verdict).toContain(verdict)
  // A secure page never tries the plain port, and one that is blocked tries none.
  expect(opened).toHaveLength(verdict === BLOCKED ? 0 : protocol === 'https:' ? 1 : 2)
})
