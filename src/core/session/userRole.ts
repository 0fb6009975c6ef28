import type { Session } from '@supabase/supabase-js'
import { withTimeout } from '@/shared/withTimeout'
import { backendClient } from '../backendClient'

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
  try {
    const { data, error, status } = await withTimeout(query, PATIENCE_MS, 'reading the role')
    if (status === REFUSED) return error?.hint === BLOCKED_HINT ? BLOCKED : OWES_CODE
    // A token that has run out is renewed, and the new one asks again.
    return status === 0 || status === 401 || status >= 500 ? undefined : (data?.role ?? null)
  } catch {
    return undefined
  }
}
