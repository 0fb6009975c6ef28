import { backendClient } from '../backendClient'

/** The user's one role, null without one, undefined when it couldn't be read. */
export async function readUserRole(userId: string): Promise<string | null | undefined> {
  try {
    const { data, error } = await backendClient
      .from('user_roles')
      .select('role')
      .eq('user_id', userId)
      .maybeSingle()
    return error ? undefined : (data?.role ?? null)
  } catch {
    return undefined
  }
}
