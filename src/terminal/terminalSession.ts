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
