import { withTimeout } from '@/shared/withTimeout'
import { backendClient, openedWithSession, SESSION_KEY } from '../backendClient'

/** Lives as long as the browser tab: without it, a session in the page's storage is left over from a closed browser. */
const ACTIVE_FLAG = 'browser_session_active'

/** Held by every page with a signed-in user, so that a second tab isn't taken for a browser that starts anew. */
const SIGNED_IN_LOCK = 'tillora.signedIn'

/** A page that is being reloaded lets go of it, and holds it again by then. */
const RELOAD_MS = 2000
const LOOK_AGAIN_MS = 200

const SIGN_OUT_LIMIT_MS = 5000

let releaseLock: (() => void) | undefined

export function markSessionActive(): void {
  sessionStorage.setItem(ACTIVE_FLAG, 'true')
  if (releaseLock || !navigator.locks) return
  const held = new Promise<void>((resolve) => {
    releaseLock = resolve
  })
  void navigator.locks.request(SIGNED_IN_LOCK, { mode: 'shared' }, () => held)
}

export function unmarkSession(): void {
  sessionStorage.removeItem(ACTIVE_FLAG)
  releaseLock?.()
  releaseLock = undefined
}

export async function isLeftOverSession(): Promise<boolean> {
  if (!localStorage.getItem(SESSION_KEY)) return false
  if (openedWithSession) return false
  if (sessionStorage.getItem(ACTIVE_FLAG)) {
    // Reloaded, and other tabs may be looking for it.
    markSessionActive()
    return false
  }
  for (let waited = 0; navigator.locks && waited <= RELOAD_MS; waited += LOOK_AGAIN_MS) {
    const { held } = await navigator.locks.query()
    if (held?.some(({ name }) => name === SIGNED_IN_LOCK)) return false
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS))
  }
  return true
}

const REASON_KEY = 'tillora.signedOutBecause'

/** Tells the other tabs, which share the session, why it ends. */
export function explainSignOut(reason: string): void {
  if (!localStorage.getItem(SESSION_KEY)) return
  localStorage.setItem(REASON_KEY, reason)
  localStorage.removeItem(REASON_KEY)
}

/** Calls back with the reason when another tab is about to end the session. Returns how to stop it. */
export function onSignOutElsewhere(explain: (reason: string) => void): () => void {
  const hear = ({ key, newValue }: StorageEvent) => {
    if (key === REASON_KEY && newValue) explain(newValue)
  }
  window.addEventListener('storage', hear)
  return () => window.removeEventListener('storage', hear)
}

/** Ends the session on this device only: the same person's phone and tills stay signed in. */
export async function endSession(): Promise<void> {
  try {
    const signOut = backendClient.auth.signOut({ scope: 'local' })
    const { error } = await withTimeout(signOut, SIGN_OUT_LIMIT_MS, 'signing out')
    if (error) throw error
  } catch (error) {
    // The client keeps a session that the server wasn't told about, and the next person here would be in it.
    localStorage.removeItem(SESSION_KEY)
    // Now it has nothing to tell the server, and lets all pages know that nobody is signed in.
    await backendClient.auth.signOut({ scope: 'local' }).catch(() => {})
    throw error
  }
}
