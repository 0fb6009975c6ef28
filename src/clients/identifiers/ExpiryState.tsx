/*
 * Turns the states expired, expiring and valid into an urgency and a wording for State. The badge
 * for one paper works its state out from a date through expiryOf, the others are handed the state.
 * A state missing from the tables shows as its own text.
 */
import { type Expiry, expiryOf } from '@/shared/expiry'
import { State } from '@/ui/figures/State'

const NEEDS = { expired: 'now', expiring: 'soon', valid: undefined } as const
const WORDS = { expired: 'Expired', expiring: 'Expiring', valid: 'Valid' }
const CLIENT_WORDS = {
  expired: 'Licence expired',
  expiring: 'Licence expiring',
  valid: 'Licences valid',
}

export function ExpiryState({ expiry }: { expiry: string }) {
  return <State needs={NEEDS[expiry as Expiry]}>{WORDS[expiry as Expiry] ?? expiry}</State>
}

/** How long one paper is still good. */
export function IdentifierExpiryBadge({ expiresAt }: { expiresAt: string | null | undefined }) {
  // Without a date nothing is drawn, so a paper that has none isn't passed off as valid.
  return expiresAt && <ExpiryState expiry={expiryOf(expiresAt)} />
}

/** The same of all that a client has on file. */
export function ClientLicenceBadge({ expiry }: { expiry: string | null }) {
  return expiry && <State needs={NEEDS[expiry as Expiry]}>{CLIENT_WORDS[expiry as Expiry] ?? expiry}</State>
}
