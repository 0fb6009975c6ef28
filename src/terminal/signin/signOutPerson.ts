import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { callServerFunction } from '@/core/serverFunctions'
import { endSession, explainSignOut } from '@/core/session/browserSession'
import { forgetAllTrust } from '@/core/session/mfaDevice'

/**
 * A terminal works in its own name. Whoever has set it up, or looked into his office on it, would leave that office
 * open to the next cashier, and his password alone would open it again where the browser is trusted. Never fails:
 * without a line he is signed out on this device alone.
 */
export async function signOutPerson(): Promise<void> {
  const secrets = forgetAllTrust()
  await orNote('Signed out of the back office on this device. The server could not be told', () => {
    explainSignOut('You were signed out because the till was opened on this device.')
    return endSession()
  })
  for (const browser_secret of secrets) {
    await orNote('This device is no longer trusted by anybody. The server could not be told', () =>
      callServerFunction('mfa-forget-browser', { browser_secret }),
    )
  }
}

async function orNote(text: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work()
  } catch (error) {
    console.warn(`[terminal] ${text}:`, error)
    logTerminalActivity('auth', text, error, 'warn')
  }
}
