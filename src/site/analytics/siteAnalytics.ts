import { BACKEND_URL } from '@/core/backendAddress'
import { cookieAnswer } from '@/core/consent/cookieAnswer'
import { randomText } from '@/shared/ids'
import { isSecretRoute, pageAddress, sourceAddress } from './pageAddress'

/** Whoever comes back after a longer silence begins another visit. */
const SESSION_ENDS_AFTER_MS = 30 * 60_000
/** Whoever leaves sooner has read nothing. */
const SHORTEST_LOOK_MS = 1500

const CAMPAIGN_PARAMETERS = [
  'utm_source',
  'utm_medium',
  'utm_campaign',
  'utm_content',
  'utm_term',
  'fbclid',
  'gclid',
] as const
type Campaign = Partial<Record<(typeof CAMPAIGN_PARAMETERS)[number], string>>

/** Some pages are served without encryption, where browsers make no such ids. */
const newRandomId = (): string => crypto.randomUUID?.() ?? randomText(24)

/** Names a visitor for as long as the page lives, where nothing may be remembered or nothing can be. */
const passingId = newRandomId()

/** Runs what remembers something of the visitor, unless he refused that or the browser does. */
function remembering<Result>(remember: () => Result, otherwise: Result): Result {
  try {
    return cookieAnswer('analytics') === false ? otherwise : remember()
  } catch {
    return otherwise
  }
}

const getVisitorId = (): string =>
  remembering(() => {
    const id = localStorage.getItem('tq_vid') ?? newRandomId()
    localStorage.setItem('tq_vid', id)
    return id
  }, passingId)

const getSessionId = (): string =>
  remembering(() => {
    const now = Date.now()
    const isOver = now - Number(sessionStorage.getItem('tq_sid_ts')) > SESSION_ENDS_AFTER_MS
    const id = (!isOver && sessionStorage.getItem('tq_sid')) || newRandomId()
    sessionStorage.setItem('tq_sid', id)
    sessionStorage.setItem('tq_sid_ts', String(now))
    return id
  }, passingId)

/** The campaign that brought the visitor: the last that this tab has seen. */
function captureUtm(): Campaign {
  const address = new URLSearchParams(window.location.search)
  const found = CAMPAIGN_PARAMETERS.flatMap((name) => {
    const value = address.get(name)
    return value ? [[name, value]] : []
  })
  const campaign: Campaign = Object.fromEntries(found)
  return remembering(() => {
    if (found.length > 0) sessionStorage.setItem('tq_utm', JSON.stringify(campaign))
    return JSON.parse(sessionStorage.getItem('tq_utm') ?? '{}')
  }, campaign)
}

function analyticsBaseFields() {
  const { path, full } = pageAddress()
  return {
    visitor_id: getVisitorId(),
    session_id: getSessionId(),
    path,
    full_url: full,
    referrer: sourceAddress(),
    language: navigator.language,
    screen: `${screen.width}x${screen.height}`,
    ...captureUtm(),
  }
}

interface AnalyticsEvent {
  event_name: 'pageview' | 'page_duration'
  duration_ms?: number
}

/** Nobody waits for it, and nobody hears of it when it fails. */
function sendAnalyticsEvent(event: AnalyticsEvent): void {
  try {
    const address = `${BACKEND_URL}/functions/v1/track-event`
    // JSON by name would need another server's leave first, and a beacon can't ask for it: it is lost without a word.
    const body = new Blob([JSON.stringify({ ...analyticsBaseFields(), ...event })], { type: 'text/plain' })
    if (navigator.sendBeacon?.(address, body)) return
    fetch(address, { method: 'POST', body, keepalive: true }).catch(() => {})
  } catch (error) {
    console.info('This visit is not counted:', error)
  }
}

let pageStartedAt = Date.now()

export function markPageStart(): void {
  pageStartedAt = Date.now()
}

export const trackPageView = (): void => sendAnalyticsEvent({ event_name: 'pageview' })

function sendPageDuration(): void {
  const elapsed = Date.now() - pageStartedAt
  if (isSecretRoute(pageAddress().route) || elapsed <= SHORTEST_LOOK_MS) return
  sendAnalyticsEvent({ event_name: 'page_duration', duration_ms: elapsed })
}

// Some browsers raise only one of them when a page is left.
window.addEventListener('pagehide', sendPageDuration)
window.addEventListener('beforeunload', sendPageDuration)
