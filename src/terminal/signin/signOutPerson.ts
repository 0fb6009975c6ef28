import { endSession } from '@/core/session/browserSession'
import { logTerminalActivity } from '../activityLog/activityLog'

/**
 * A terminal works in its own name. Whoever has set it up, or looked into his office on it, would leave that office
 * open to the next cashier. Never fails: without a line he is signed out on this device alone.
 */
export async function signOutPerson(): Promise<void> {
  try {
    await endSession()
  } catch (error) {
    const text = 'Signed out of the back office on this device. The server could not be told'
    console.warn(`[terminal] ${text}:`, error)
    logTerminalActivity('auth', text, error, 'warn')
  }
}
