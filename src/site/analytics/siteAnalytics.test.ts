/*
 * Runs the analytics and tag modules against a stubbed backend, clock and navigator, and checks
 * what leaves the page: beacon bodies or script elements. Each case sets the address and stored
 * answers first and only then imports the module, because both modules do work while they load.
 * The teardown undoes storage, globals and module state, so that the next import begins like a
 * fresh page load.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

/**
 * One id for each tag, so that a script missing from a result was held back by the rules and not
 * by an empty setting.
 */
const SETTINGS = {
  meta_pixel_id: '123456789012345',
  ga4_measurement_id: 'G-1',
  google_ads_conversion_id: 'AW-1',
  plausible_domain: 'till.example',
}
vi.mock('@/core/backendClient', () => ({
  SESSION_KEY: 'session',
  backendClient: {
    // Has exactly the calls that loadAnalyticsSettings chains; another filter in that query needs
    // another link here.
    from: () => ({ select: () => ({ is: () => ({ maybeSingle: async () => ({ data: SETTINGS }) }) }) }),
  },
}))

/**
 * Since push returns the new length, the stubbed sendBeacon answers with a truthy number and the
 * fallback to fetch stays unused.
 */
const sent: Blob[] = []
beforeEach(() => {
  // Only Date stands still. Promises and timers run as usual, or awaiting an import or a body
  // could hang.
  vi.useFakeTimers({ now: new Date('2027-01-16T08:00:00Z'), toFake: ['Date'] })
  vi.stubGlobal('navigator', { language: 'en-ZA', sendBeacon: (_: string, body: Blob) => sent.push(body) })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  // Visitor id, page start, settings request and the flags of loaded tags live in module
  // variables; without this they would leak into the next case.
  vi.resetModules()
  localStorage.clear()
  sessionStorage.clear()
  sent.length = 0
  document.head.replaceChildren()
  // A leftover fbq would make loadMetaPixel skip its script, and later cases would miss it.
  for (const name of ['fbq', '_fbq', 'gtag', 'dataLayer'] as const) delete window[name]
})

/**
 * Changes the address without loading a page, as the router does.
 */
const goTo = (address: string) => window.history.replaceState(null, '', address)
const answer = (choice: object) => localStorage.setItem('tillora_cookie_consent', JSON.stringify(choice))

/** What the backend gets of a page view. */
async function view(address: string) {
  goTo(address)
  const { trackPageView } = await import('./siteAnalytics')
  trackPageView()
  return JSON.parse(await sent.at(-1)!.text())
}

it('tells visits apart by their silence, and remembers the last campaign without the secrets of an address', async () => {
  const first = await view('/auth?utm_source=mail&utm_campaign=june&code=s3cret#access_token=s3cret')
  expect(first).toMatchObject({
    event_name: 'pageview',
    path: '/auth?utm_source=mail&utm_campaign=june&code=',
    full_url: `${location.origin}/auth?utm_source=mail&utm_campaign=june&code=`,
    utm_campaign: 'june',
  })
  expect(sent[0]!.type).toBe('text/plain')
  const { visitor_id, session_id } = first

  // 29 minutes of silence keep the session and renew its time stamp. The next view, at 09:00,
  // comes 31 minutes after that, beyond the limit of 30, so it gets a new session id.
  vi.setSystemTime('2027-01-16T08:29:00Z')
  expect(await view('/changelog')).toMatchObject({ visitor_id, session_id, utm_source: 'mail' })
  vi.setSystemTime('2027-01-16T09:00:00Z')
  const later = await view('/changelog?gclid=ad')
  expect(later).toMatchObject({ visitor_id, gclid: 'ad' })
  expect(later.session_id).not.toBe(session_id)
  // The gclid replaced the whole stored campaign; the two are not merged.
  expect(await view('/changelog')).not.toHaveProperty('utm_source')
})

it('remembers nothing of a visitor who refuses it', async () => {
  // With a refusal both ids fall back to the one made at import, which stays the same while the
  // module lives.
  answer({ analytics: false })
  const { visitor_id } = await view('/auth?utm_source=mail')
  expect((await view('/changelog')).visitor_id).toBe(visitor_id)
  expect(Object.keys(localStorage)).toEqual(['tillora_cookie_consent'])
  expect(sessionStorage).toHaveLength(0)
})

it.each([
  ['/auth', '08:00:01.400', []],
  ['/auth', '08:00:02', [2000]],
  // Whoever has the address may count the stock.
  ['/count/s3cret', '08:00:02', []],
  ['/customer-display?pair=S3CRET', '08:00:02', []],
])('says how long %s was looked at until %s', async (address, time, told) => {
  goTo(address)
  await import('./siteAnalytics')
  // The page start was taken at import, 08:00:00. So 1400 ms stay under the limit of 1500 and send
  // nothing, while 2000 ms are reported.
  vi.setSystemTime(`2027-01-16T${time}Z`)
  window.dispatchEvent(new Event('pagehide'))
  const events = await Promise.all(sent.map(async (body) => JSON.parse(await body.text())))
  // Modules of the cases before this one still listen, each with a start of its own.
  expect([...new Set(events.map(({ duration_ms }) => duration_ms))]).toEqual(told)
})

const GOOGLE = 'https://www.googletagmanager.com/gtag/js'
const META = 'https://connect.facebook.net/en_US/fbevents.js'
const PLAUSIBLE = 'https://plausible.io/js/script.js'
const ALL = { analytics: true, marketing: true }

it.each([
  ['/auth', undefined, '', []],
  ['/auth', { analytics: true }, '', [`${GOOGLE}?id=G-1`, PLAUSIBLE]],
  ['/auth', { marketing: true }, '', [META, `${GOOGLE}?id=AW-1`]],
  ['/auth', ALL, '', [META, `${GOOGLE}?id=G-1`, PLAUSIBLE]],
  ['/auth?token_hash=s3cret', ALL, '', []],
  ['/kds/branch/station', ALL, '', []],
  ['/pos', ALL, '', []],
  ['/auth', ALL, 'session', []],
  ['/auth', ALL, 'terminal_locked_credentials', []],
])('lets tags in at %s after the answer %o beside the key "%s": %o', async (address, choice, key, loaded) => {
  goTo(address)
  if (choice) answer(choice)
  // Must precede the import: siteTags looks for keys as it loads.
  if (key) localStorage.setItem(key, 's3cret')
  const { followWithTags } = await import('./siteTags')
  await followWithTags()
  // The order counts too: Meta, Google, Plausible, as loadPixels adds them. With both ids Google's
  // script comes once, under the GA4 id.
  expect(Array.from(document.head.querySelectorAll('script'), ({ src }) => src)).toEqual(loaded)
})
