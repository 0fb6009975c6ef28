import { clearShellCreds } from '@/core/shell/shellCreds'

const STORAGE_KEY = 'terminal_session'

/** The terminal that is signed in on this device. */
export interface TerminalSession {
  terminal_id: string
  terminal_code?: string | null
  branch_id?: string | null
  customer_id?: string | null
  user_id?: string | null
  /** Absent after an administrator took the device over: then it is a till. */
  kind?: 'pos' | 'kiosk'
  logged_in_at?: string
  offline_login?: boolean
  admin_takeover?: boolean
}

export function readTerminalSession(): TerminalSession | null {
  try {
    const session = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    return session?.terminal_id ? session : null
  } catch {
    return null
  }
}

/** Customers serve themselves at it. It gets its menu from the backend, and nothing about people, drawers or other sales. */
export const isKiosk = (): boolean => readTerminalSession()?.kind === 'kiosk'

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
