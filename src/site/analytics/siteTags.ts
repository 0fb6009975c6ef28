import { backendClient, SESSION_KEY } from '@/core/backendClient'
import { isCustomerPage } from '@/core/connectivity/offlinePages'
import { cookieAnswer } from '@/core/consent/cookieAnswer'
import { safeAddress } from '@/core/errors/safeAddress'
import { isTerminalRoute } from '@/core/session/inactivity'
import { isShellRuntime } from '@/core/shell/platform'
import { isRegisteredDevice } from '@/core/shell/shellCreds'
import type { Row } from '@/core/writes'
import { isSecretRoute, pageAddress } from './pageAddress'

/*
 * Tags are scripts of advertisers and counting services. They can read whatever the page can, so they never share one with
 * the keys of a session or a till: where those come in, the page is loaded anew without them.
 */

const META_PIXEL = import.meta.env.VITE_META_PIXEL_SCRIPT ?? 'https://connect.facebook.net/en_US/fbevents.js'
const GOOGLE_TAG = import.meta.env.VITE_GOOGLE_TAG_SCRIPT ?? 'https://www.googletagmanager.com/gtag/js'
const PLAUSIBLE = import.meta.env.VITE_PLAUSIBLE_SCRIPT ?? 'https://plausible.io/js/script.js'

type TagSettings = Partial<
  Pick<
    Row<'analytics_settings'>,
    'meta_pixel_id' | 'ga4_measurement_id' | 'plausible_domain' | 'google_ads_conversion_id'
  >
>

type Call = (...told: unknown[]) => void

/** Keeps the calls until the pixel's own script has come and takes them over. */
interface MetaPixel extends Call {
  callMethod?: Call
  queue: unknown[]
  push: Call
  loaded: boolean
  version: string
}

declare global {
  interface Window {
    fbq?: Call
    _fbq?: Call
    dataLayer?: unknown[]
    gtag?: Call
  }
}

let settingsRequest: Promise<TagSettings> | undefined

/** Read once for each page load. Without an answer there are no tags. */
function loadAnalyticsSettings(): Promise<TagSettings> {
  settingsRequest ??= (async () => {
    const { data } = await backendClient
      .from('analytics_settings')
      .select('meta_pixel_id, ga4_measurement_id, plausible_domain, google_ads_conversion_id')
      .is('tenant_id', null)
      .maybeSingle()
    return data ?? {}
  })()
  return settingsRequest
}

let pixelsLoaded = false

function loadPixels(settings: TagSettings): void {
  if (pixelsLoaded) return
  pixelsLoaded = true
  if (settings.meta_pixel_id) loadMetaPixel(settings.meta_pixel_id)
  loadGoogleTag(settings)
  if (settings.plausible_domain) injectScript(PLAUSIBLE, { 'data-domain': settings.plausible_domain })
}

function loadMetaPixel(id: string): void {
  if (!window.fbq) {
    const pixel: MetaPixel = Object.assign(
      (...told: unknown[]) => (pixel.callMethod ? pixel.callMethod(...told) : void pixel.queue.push(told)),
      { queue: [], push: (...told: unknown[]) => pixel(...told), loaded: true, version: '2.0' },
    )
    window.fbq = pixel
    window._fbq = pixel
    injectScript(META_PIXEL)
  }
  window.fbq('init', id)
  window.fbq('track', 'PageView')
}

function loadGoogleTag({ ga4_measurement_id: ga4, google_ads_conversion_id: ads }: TagSettings): void {
  const first = ga4 || ads
  if (!first) return
  injectScript(`${GOOGLE_TAG}?id=${encodeURIComponent(first)}`)
  window.dataLayer ??= []
  const entries = window.dataLayer
  window.gtag = function gtag() {
    // Google's script tells calls from other entries by their kind, which no array has.
    // biome-ignore lint/complexity/noArguments: see above
    entries.push(arguments)
  }
  window.gtag('js', new Date())
  // Pages change without being loaded, so each is told by itself.
  if (ga4) window.gtag('config', ga4, { send_page_view: false })
  if (ads) window.gtag('config', ads)
}

let areTagsHere = false

function injectScript(source: string, attributes: Record<string, string> = {}): void {
  areTagsHere = true
  if ([...document.scripts].some((script) => script.getAttribute('src') === source)) return
  const script = document.createElement('script')
  script.src = source
  script.async = true
  script.defer = true
  for (const [name, value] of Object.entries(attributes)) script.setAttribute(name, value)
  document.head.append(script)
}

/** What the visitor has allowed. */
function allowedOf(settings: TagSettings): TagSettings {
  const analytics = cookieAnswer('analytics') === true
  const marketing = cookieAnswer('marketing') === true
  return {
    ga4_measurement_id: analytics ? settings.ga4_measurement_id : null,
    plausible_domain: analytics ? settings.plausible_domain : null,
    meta_pixel_id: marketing ? settings.meta_pixel_id : null,
    google_ads_conversion_id: marketing ? settings.google_ads_conversion_id : null,
  }
}

const holdsKeys = (): boolean =>
  isShellRuntime || isRegisteredDevice() || localStorage.getItem(SESSION_KEY) !== null

function mayBeFollowed(route: string): boolean {
  const { href } = window.location
  const isOfTill = isTerminalRoute(route) || isCustomerPage(route) || route.startsWith('/terminal/')
  return !isOfTill && !isSecretRoute(route) && safeAddress(href) === href
}

let areTagsShutOut = false

/** Policies of a page add up: from here on the browser refuses these scripts, whoever smuggles them in. */
function shutOutTags(): void {
  if (areTagsShutOut) return
  areTagsShutOut = true
  const policy = document.querySelector<HTMLMetaElement>('meta[http-equiv="Content-Security-Policy"]')
  const scripts = policy?.content.split('; ').find((rule) => rule.startsWith('script-src '))
  if (!scripts) return
  const tags = [META_PIXEL, GOOGLE_TAG, PLAUSIBLE].map((script) => new URL(script, location.href).origin)
  const stricter = document.createElement('meta')
  stricter.httpEquiv = 'Content-Security-Policy'
  stricter.content = scripts
    .split(' ')
    .filter((source) => !tags.includes(source))
    .join(' ')
  document.head.append(stricter)
}

/** Tells the tags of the page that the visitor is on, or gets rid of them where they must not be. */
export async function followWithTags(): Promise<void> {
  const { route, path, full } = pageAddress()
  const isBarred = () => holdsKeys() || !mayBeFollowed(pageAddress().route)
  if (areTagsHere && isBarred()) return window.location.reload()
  if (holdsKeys()) shutOutTags()
  const isAllowed = cookieAnswer('analytics') || cookieAnswer('marketing')
  if (areTagsShutOut || isBarred() || !isAllowed) return
  const settings = allowedOf(await loadAnalyticsSettings())
  // Somebody may have signed in, or gone on, while the settings were read.
  if (isBarred() || pageAddress().path !== path) return
  loadPixels(settings)
  window.fbq?.('track', 'PageView')
  if (settings.ga4_measurement_id) {
    window.gtag?.('event', 'page_view', { page_path: route, page_location: full })
  }
}

if (holdsKeys()) shutOutTags()
