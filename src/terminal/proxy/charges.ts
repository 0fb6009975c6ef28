/*
 * Charges a patron's account in the terminal's own name and gives the outcome as a `ProxyAnswer`,
 * with a refusal in `error`.
 */
import type { AccountCharge } from '@/pos/sale/accountCharge'
import { getTerminalAuth } from '../terminalAuth'
import { askTerminalProxy } from '../terminalProxy'
import { answerOf, type ProxyAnswer, REGISTRATION_REQUIRED } from './answers'

/** The customer waits, but money that may have moved is worth asking for a while. */
const CHARGE_LIMIT_MS = 15_000

export async function chargePatronAccountViaProxy(
  charge: AccountCharge,
): Promise<ProxyAnswer<{ newBalance: number; duplicate: boolean }>> {
  const terminalAuth = getTerminalAuth({ branchId: charge.branchId, evenIfRefused: true })
  // Nothing has been sent at this point, so no money can have moved, whereas after a timeout the
  // charge may stand.
  if (!terminalAuth) return { ok: false, error: REGISTRATION_REQUIRED }
  return answerOf(
    askTerminalProxy(
      'charge_patron_account',
      terminalAuth,
      { ...charge },
      { fallback: 'charge failed', timeoutMs: CHARGE_LIMIT_MS },
    ),
  )
}
