/*
 * Browsers ask before a page may reach programs on its own computer, and QZ Tray is one. A refusal looks to the page as
 * if nobody were there.
 */

const PLAIN_ADDRESS = 'http://localhost:8182/'

/** Time to find the browser's question, read it and answer. */
const QUESTION_MS = 60_000

/** Null in browsers that don't ask. */
async function permission(): Promise<PermissionState | null> {
  try {
    return (await navigator.permissions.query({ name: 'loopback-network' as PermissionName })).state
  } catch {
    return null
  }
}

/** Any answer will do. Browsers allow this address on secure pages too, and no certificate is in its way. */
const askPlainPort = (limitMs: number) =>
  fetch(PLAIN_ADDRESS, { mode: 'no-cors', cache: 'no-store', signal: AbortSignal.timeout(limitMs) })

export async function isQzListening(limitMs: number): Promise<boolean> {
  try {
    await askPlainPort(limitMs)
    return true
  } catch {
    return false
  }
}

/** Lets the browser ask its question where it still has to, and waits for the answer. */
export async function isLoopbackBlocked(): Promise<boolean> {
  const before = await permission()
  if (before !== 'prompt') return before === 'denied'
  try {
    await askPlainPort(QUESTION_MS)
    return false
  } catch (error) {
    // Where nobody listens there is no question either.
    return (error as Error).name === 'TimeoutError' || (await permission()) === 'denied'
  }
}
