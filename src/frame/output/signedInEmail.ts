/*
 * Gives the signed-in user's email from the session, or undefined without one.
 */
import { backendClient } from '@/core/backendClient'

export async function signedInEmail(): Promise<string | undefined> {
  const { data } = await backendClient.auth.getSession()
  return data.session?.user.email
}
