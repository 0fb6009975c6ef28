import { callServerFunction } from '@/core/serverFunctions'

/** Nobody waits longer for a check that lets everybody pass when it fails. */
const PATIENCE_MS = 5_000

export async function precheckLoginIp(): Promise<{ blocked: boolean }> {
  try {
    const reply = await callServerFunction(
      'log-login-attempt',
      { action: 'pre-check' },
      { timeoutMs: PATIENCE_MS },
    )
    return { blocked: reply?.blocked === true }
  } catch {
    return { blocked: false }
  }
}

/** The log is for the operator; the person who signs in must not notice when it fails. */
export async function logLoginAttempt(
  email: string,
  success: boolean,
  failureReason?: string,
): Promise<void> {
  const attempt = { email, success, failure_reason: failureReason }
  await callServerFunction('log-login-attempt', attempt, { timeoutMs: PATIENCE_MS }).catch(() => {})
}
