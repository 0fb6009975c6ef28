import { newId } from '@/shared/ids'
import { backendClient } from '../backendClient'
import { storeAnswer } from './cookieAnswer'

const CONSENT_VERSION = '1.0'
const SESSION_ID_KEY = 'tillora_session_id'

export interface CookieChoice {
  /** False for a visitor who wants none of the optional cookies. */
  given: boolean
  analytics: boolean
  marketing: boolean
}

/** Tells the visits of one browser tab apart without telling who it is. */
export function getConsentSessionId(): string {
  const known = sessionStorage.getItem(SESSION_ID_KEY)
  if (known) return known
  const id = newId()
  sessionStorage.setItem(SESSION_ID_KEY, id)
  return id
}

/** The answer counts from here on, whether or not the log of it can be written. */
export async function saveConsent({ given, analytics, marketing }: CookieChoice): Promise<void> {
  const choice = { essential: true, analytics, marketing }
  storeAnswer({ ...choice, version: CONSENT_VERSION, timestamp: new Date().toISOString() })
  const { error } = await backendClient.from('cookie_consent_log').insert({
    ...choice,
    session_id: getConsentSessionId(),
    consent_given: given,
    consent_version: CONSENT_VERSION,
  })
  if (error) console.error('Failed to log cookie consent:', error)
}
