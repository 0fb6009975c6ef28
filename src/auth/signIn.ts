import { backendClient } from '@/core/backendClient'
import { callServerFunction, type ServerFunctionError } from '@/core/serverFunctions'
import { clearMfaVerified } from '@/core/session/mfaDevice'
import { ACCOUNT_BLOCKED } from '@/shared/failures/causes'
import { arrivingClient } from './arrival'
import { confirmFacesOf } from './face/faceBrowser'
import { logLoginAttempt, precheckLoginIp } from './loginAttempts'

/** A refusal in words for the person; `hint` says more where the fixed text alone would mislead. */
export class SignInRefusal extends Error {
  constructor(
    message: string,
    readonly code?: string,
    readonly hint?: string,
  ) {
    super(message)
  }
}

export async function refuseBlockedAddress(): Promise<void> {
  if ((await precheckLoginIp()).blocked) {
    throw new SignInRefusal('Access denied. Your IP has been blocked. Contact administrator.')
  }
}

export async function verifyPerson(token: string): Promise<void> {
  try {
    await callServerFunction('verify-turnstile', { token })
  } catch (error) {
    const { kind, reply } = error as ServerFunctionError
    const codes = Array.isArray(reply?.errors) && reply.errors.length ? ` (${reply.errors.join(', ')})` : ''
    throw new SignInRefusal(
      `Human verification failed${codes}. Please wait for the check to complete and try again.`,
      undefined,
      kind === 'connection' ? 'The server did not answer. Check your internet connection.' : undefined,
    )
  }
}

export async function signInWithPassword(email: string, password: string): Promise<void> {
  clearMfaVerified()
  const { error } = await arrivingClient().auth.signInWithPassword({ email, password })
  if (error) {
    await logLoginAttempt(email, false, error.message)
    if (error.code === 'user_banned') {
      throw new SignInRefusal(ACCOUNT_BLOCKED.title, error.code, ACCOUNT_BLOCKED.hint)
    }
    throw new SignInRefusal(error.message, error.code)
  }
  await logLoginAttempt(email, true)
  await confirmFacesOf(email)
}

/** For whom the backend has recognised by something else than his password. The second factor is asked for all the same. */
export async function signInWithToken(token_hash: string): Promise<void> {
  clearMfaVerified()
  const { error } = await arrivingClient().auth.verifyOtp({ token_hash, type: 'magiclink' })
  if (error) throw new SignInRefusal(error.message, error.code)
}

/** Whether the person has just opened a company's account and is not done with setting it up. */
export async function isNewHere(userId: string): Promise<boolean> {
  const { data } = await backendClient
    .from('signup_onboarding_checklist')
    .select('id, completed_at')
    .eq('user_id', userId)
    .limit(1)
    .maybeSingle()
  return data !== null && !data.completed_at
}
