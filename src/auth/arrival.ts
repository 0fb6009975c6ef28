import { isAuthRetryableFetchError, type User } from '@supabase/supabase-js'
import { backendClient, connect, SESSION_KEY } from '@/core/backendClient'
import { callServerFunction, type ServerFunctionError } from '@/core/serverFunctions'
import {
  clearMfaVerified,
  forgetTrustedBrowser,
  isMfaVerified,
  markMfaVerified,
  trustBrowser,
  trustedBrowserSecret,
} from '@/core/session/mfaDevice'
import { sendMobileCode, verifyMobileCode } from './mobileCode'

/*
 * Between the password and the code of the second factor a person is arriving. The backend refuses such a session
 * nearly everything, so it is kept from the rest of the application, from other tabs and from the till in one of them:
 * they go on as if nobody had signed in, and hear of the person once everything has been proved.
 */

const ARRIVAL_KEY = `${SESSION_KEY}-arriving`

let client: typeof backendClient | undefined

/** Kept by this tab alone, also while it is reloaded: phones do that to a page when their owner reads the message. */
export function arrivingClient(): typeof backendClient {
  client ??= connect({
    storage: window.sessionStorage,
    storageKey: ARRIVAL_KEY,
    autoRefreshToken: false,
    detectSessionInUrl: false,
  })
  return client
}

/** The client renews a token a minute and a half before its end. */
const CLOCK_TOLERANCE_S = 60

export const isArriving = (): boolean => sessionStorage.getItem(ARRIVAL_KEY) !== null

/** The arriving person's way has ended here; the session itself may go on. */
export const forgetArrival = (): void => sessionStorage.removeItem(ARRIVAL_KEY)

/** The sign-in took so long that it counts no more. */
export class ArrivalExpiredError extends Error {
  override readonly name = 'ArrivalExpiredError'
  override readonly message = 'Your sign-in has expired. Please enter your password again.'
}

class NoAnswerError extends Error {
  override readonly name = 'NoAnswerError'
  override readonly message = 'The server did not answer.'
  readonly hint = 'Check your internet connection, then reload this page to go on.'
}

/** The arriving person's session; an old one is renewed first. */
async function arrivingSession() {
  const { data, error } = await arrivingClient().auth.getSession()
  if (data.session) return data.session
  if (isAuthRetryableFetchError(error)) throw new NoAnswerError()
  forgetArrival()
  throw new ArrivalExpiredError()
}

/** Whether the arriving person has to enter a code. */
export async function owesCode(): Promise<boolean> {
  // The code was accepted, and the line broke before anybody heard of it.
  if (isMfaVerified()) return false
  const { user } = await arrivingSession()
  const { data, error } = await arrivingClient()
    .from('user_mfa_settings')
    .select('sms_mfa_enabled')
    .eq('user_id', user.id)
    .maybeSingle()
  if (error) throw new NoAnswerError()
  return data?.sms_mfa_enabled === true && !(await isTrustedBrowser(user.id))
}

async function isTrustedBrowser(userId: string): Promise<boolean> {
  const browser_secret = trustedBrowserSecret(userId)
  if (!browser_secret) return false
  try {
    await callServerFunction('mfa-verify-code', { browser_secret }, { client: arrivingClient() })
    return true
  } catch (error) {
    if ((error as ServerFunctionError).kind === 'refused') forgetTrustedBrowser(userId)
    return false
  }
}

/** Calls a server function for the arriving person. */
async function asArriving<Reply>(call: (client: typeof backendClient) => Promise<Reply>): Promise<Reply> {
  await arrivingSession()
  return call(arrivingClient()).catch((error) => {
    if ((error as ServerFunctionError).kind !== 'identity') throw error
    forgetArrival()
    throw new ArrivalExpiredError()
  })
}

/** `unlessGood` keeps the last code where it would still be accepted. */
export const textCode = (unlessGood: boolean) =>
  asArriving((client) => sendMobileCode({ client, unlessGood }))

export async function enterCode(code: string, isToBeTrusted: boolean): Promise<void> {
  const { user } = await arrivingSession()
  const { browser_secret } = await asArriving((client) =>
    verifyMobileCode(code, 'Verification failed', { client, trustBrowser: isToBeTrusted }),
  )
  markMfaVerified()
  if (typeof browser_secret === 'string') trustBrowser(user.id, browser_secret)
}

/** From here on the application works for the person. */
export async function letIn(): Promise<User> {
  const session = await arrivingSession()
  markMfaVerified()
  const { data, error } = await backendClient.auth.setSession(session)
  if (isAuthRetryableFetchError(error)) throw new NoAnswerError()
  forgetArrival()
  if (error) {
    clearMfaVerified()
    throw new ArrivalExpiredError()
  }
  // Here the client reads from the token when it ends, by the backend's clock. On a device whose own is slow that would be
  // too late; a new token is reckoned by the device's.
  const lateBy = (data.session?.expires_at ?? 0) - (session.expires_at ?? 0)
  if (lateBy > CLOCK_TOLERANCE_S) await backendClient.auth.refreshSession()
  return session.user
}

export async function turnBack(): Promise<void> {
  clearMfaVerified()
  // Only here: whoever lacks the code must not sign the person out elsewhere.
  await arrivingClient().auth.signOut({ scope: 'local' })
  forgetArrival()
}
