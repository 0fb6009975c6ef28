import 'fake-indexeddb/auto'
import { vi } from 'vitest'

/**
 * Gives plain Node what a terminal's browser has: local storage, the offline database and the online flag. For
 * tests that run a till against the real backend. Import it before the modules that are tested.
 */
export function newDevice(): { onLine: boolean } {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    get length() {
      return stored.size
    },
    key: (at: number) => [...stored.keys()][at] ?? null,
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, String(value)),
    removeItem: (key: string) => void stored.delete(key),
    clear: () => stored.clear(),
  })
  const line = { onLine: true }
  vi.stubGlobal('navigator', line)
  return line
}

/** Signs a terminal in on the device, as the terminal's own sign-in leaves it behind. */
export function signInTerminal(terminal: {
  terminalId: string
  branchId: string
  customerId: string
  deviceId: string
}): void {
  const { terminalId, branchId, customerId, deviceId } = terminal
  const session = { terminal_id: terminalId, branch_id: branchId, customer_id: customerId, kind: 'pos' }
  localStorage.setItem('terminal_session', JSON.stringify(session))
  const trust = { v: 2, deviceId, terminalId, branchId, customerId, issuedAt: new Date().toISOString() }
  localStorage.setItem('terminal_device_trust', JSON.stringify(trust))
}

interface FunctionCaller {
  functions: { invoke: (name: string, options?: { timeout?: number }) => Promise<unknown> }
}

/** The same client without its time limits: on a busy machine a test's backend must not look like a lost line. */
export function withoutTimeLimits<Client extends FunctionCaller>(client: Client): Client {
  const invoke = (name: string, options?: { timeout?: number }) =>
    client.functions.invoke(name, { ...options, timeout: undefined })
  return Object.create(client, { functions: { value: { invoke } } })
}
