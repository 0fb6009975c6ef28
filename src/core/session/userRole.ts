import { withTimeout } from '@/shared/withTimeout'
import { backendClient } from '../backendClient'

/** The whole application waits for the answer, a till without a line too. */
const PATIENCE_MS = 5000

/** The user's one role, null without one, undefined without a connection. */
export async function readUserRole(userId: string): Promise<string | null | undefined> {
  if (!navigator.onLine) return undefined
  const query = backendClient.from('user_roles').select('role').eq('user_id', userId).maybeSingle()
  try {
    const { data, status } = await withTimeout(query, PATIENCE_MS, 'reading the role')
    return status === 0 || status >= 500 ? undefined : (data?.role ?? null)
  } catch {
    return undefined
  }
}
