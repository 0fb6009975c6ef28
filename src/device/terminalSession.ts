import { getDeviceTrust } from '@/core/shell/deviceTrust'
import { clearShellCreds } from '@/core/shell/shellCreds'

const STORAGE_KEY = 'terminal_session'

/** A till, or a device that customers use by themselves: to order, or to see what something costs. */
export type TerminalKind = 'pos' | 'kiosk' | 'lookup'

/** The terminal that is signed in on this device. */
export interface TerminalSession {
  terminal_id: string
  terminal_code?: string | null
  branch_id?: string | null
  customer_id?: string | null
  user_id?: string | null
  /** Absent after an administrator took the device over: then it is a till. */
  kind?: TerminalKind
  logged_in_at?: string
  offline_login?: boolean
  admin_takeover?: boolean
}

export function readTerminalSession(): TerminalSession | null {
  try {
    const session = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    // An earlier release let people run a kiosk in their own name, with their office behind it.
    const isSomebodys = session?.admin_takeover && isPublic(session)
    return session?.terminal_id && !isSomebodys ? session : null
  } catch {
    return null
  }
}

/** Whether sales are rung up on this device, and not only looked at. Between two sign-ins a terminal stays one. */
export const isTerminalDevice = (): boolean =>
  readTerminalSession() !== null || Boolean(getDeviceTrust()?.terminalId)

const isPublic = ({ kind = 'pos' }: TerminalSession) => kind !== 'pos'

/**
 * Customers serve themselves at it, be it to order or to check a price. It gets its menu from the backend, and nothing
 * about people, drawers or other sales.
 */
export function isKiosk(): boolean {
  const session = readTerminalSession()
  return session !== null && isPublic(session)
}

/** Throws when the device doesn't take it: the till would ask for its sign-in again at the next start. */
export function writeTerminalSession(session: TerminalSession): void {
  localStorage.setItem(STORAGE_KEY, JSON.stringify(session))
}

/** The device stays registered, and what waits to be uploaded stays too. */
export async function endTerminalSession(): Promise<void> {
  localStorage.removeItem(STORAGE_KEY)
  // Else the shell would bring it back at the next start.
  await clearShellCreds([STORAGE_KEY])
}
