import type { Session } from '@supabase/supabase-js'
import { withTimeout } from '@/shared/withTimeout'
import { backendClient } from '../backendClient'
import { endSession } from './browserSession'
import { shareRole } from './roleNow'

/** The whole application waits for the answer, a till without a line too. */
const PATIENCE_MS = 5000

/** Everybody who is signed in may read the own role, unless he was blocked or his session still owes its code. */
const REFUSED = 403

/** In place of the role: the session was opened without the second factor that its user has. */
export const OWES_CODE = Symbol('owes code')

/** In place of the role: the platform's operator has shut the user out. */
export const BLOCKED = Symbol('blocked')

/** By this hint the backend tells one refusal from the other. */
const BLOCKED_HINT = 'account_blocked'

const RENEW_AGAIN_AFTER_MS = 60_000
let renewedAt = Number.NEGATIVE_INFINITY

/**
 * The client renews a token once it has run out, and knows nothing of one that the backend takes no longer, such as after its
 * keys have changed. The new one asks again. Who gets none has to sign in.
 */
async function renew(refused: string): Promise<void> {
  if (performance.now() - renewedAt < RENEW_AGAIN_AFTER_MS) return
  renewedAt = performance.now()
  const { error } = await backendClient.auth.refreshSession()
  if (error?.status !== 400) return
  // Another tab may have renewed it meanwhile.
  const { data } = await backendClient.auth.getSession()
  if (data.session?.access_token === refused) await endSession()
}

/** The user's one role, null without one, undefined without a connection. */
export async function readUserRole({
  user,
  access_token,
}: Session): Promise<string | null | undefined | typeof OWES_CODE | typeof BLOCKED> {
  if (!navigator.onLine) return undefined
  const query = backendClient
    .from('user_roles')
    .select('role')
    .eq('user_id', user.id)
    // A tab hears of a sign-in in another one before it finds the session in the storage, and would ask as nobody.
    .setHeader('Authorization', `Bearer ${access_token}`)
    .maybeSingle()
  // A query asks once more for each that waits for it.
  const reply = Promise.resolve(query)
  shareRole(
    user.id,
    reply.then(({ data, error }) => {
      if (error) throw error
      return data?.role ?? null
    }),
  )
  try {
    const { data, error, status } = await withTimeout(reply, PATIENCE_MS, 'reading the role')
    if (status === REFUSED) return error?.hint === BLOCKED_HINT ? BLOCKED : OWES_CODE
    if (status === 401) await renew(access_token)
    return status === 0 || status === 401 || status >= 500 ? undefined : (data?.role ?? null)
  } catch {
    return undefined
  }
}
