import { notify } from '@/ui/layers/toast'
import { isCustomerPage } from '../connectivity/offlinePages'
import { activateWaitingWorker } from '../serviceWorker/appCaches'
import { reloadPage } from '../serviceWorker/offlineCopy'
import { currentRoute } from '../shell/currentRoute'
import { isDesktop } from '../shell/platform'
import { assetsNamedIn } from './assetNames'

const FIRST_CHECK_MS = 5000
const CHECK_EVERY_MS = 5 * 60_000
/** Nobody has touched the device for this long: nobody minds that it reloads. */
const IDLE_MS = 5 * 60_000

/** Nothing is lost when one of these reloads. */
const SAFE_ROUTES = ['/', '/auth', '/terminal-login', '/desktop-update', '/install']

/** A field has the focus there day and night, for the scanner or for whoever comes next. */
const WITH_WAITING_FIELD = ['/lookup', '/terminal-login']

/** The build for which this tab was last reloaded. */
const RELOADED_KEY = 'tillora.reloadedForBuild'

const INPUT_EVENTS = ['mousemove', 'mousedown', 'keydown', 'touchstart', 'pointerdown', 'wheel']

let started = false
let lastInput = performance.now()
/** The build that this page came from, as far as the page can tell. */
let baseline: string | null = null
let announced: string | null = null

/** Looks for a new build of the application and moves to it as soon as that disturbs nobody. */
export function startVersionCheck(): void {
  if (started || typeof window === 'undefined' || !/^https?:$/.test(window.location.protocol)) return
  // A frame is reloaded by the page around it.
  if (window.self !== window.top) return
  started = true
  for (const event of INPUT_EVENTS) {
    window.addEventListener(event, noteInput, { capture: true, passive: true })
  }
  setTimeout(checkForNewVersion, FIRST_CHECK_MS)
  setInterval(checkForNewVersion, CHECK_EVERY_MS)
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') checkForNewVersion()
  })
}

function noteInput(): void {
  lastInput = performance.now()
}

async function checkForNewVersion(): Promise<void> {
  const published = await publishedSignature()
  if (!published) return
  baseline ??= signatureOfPage(published)
  if (published === baseline) return
  console.log('[VersionCheck] New version detected.')
  if (isTill() || waitsForSafeRoute()) announceNewVersion(published)
  // The server has just answered, so the page will come back.
  if (mayReload()) reloadFor(published)
}

/** A page that started without a network is the one kept on the device, and may be older than what is published. */
function signatureOfPage(published: string): string {
  const script = document.querySelector('script[type="module"][src*="/assets/"]')?.getAttribute('src') ?? ''
  const own = assetSignature(script)
  return published.includes(own) ? published : own
}

/** On a bad line the old page may come back. It then leaves people in peace until the check after the next. */
function reloadFor(signature: string): void {
  if (sessionStorage.getItem(RELOADED_KEY) === signature) {
    sessionStorage.removeItem(RELOADED_KEY)
    return
  }
  sessionStorage.setItem(RELOADED_KEY, signature)
  window.location.reload()
}

async function publishedSignature(): Promise<string | null> {
  try {
    const response = await fetch(`${window.location.origin}/?_vc=${Date.now()}`, {
      cache: 'no-store',
      headers: { 'Cache-Control': 'no-cache, no-store, must-revalidate', Pragma: 'no-cache' },
    })
    if (!response.ok) return null
    return assetSignature(await response.text())
  } catch {
    return null
  }
}

export function assetSignature(html: string): string {
  return assetsNamedIn(html).sort().join('|')
}

function announceNewVersion(signature: string): void {
  if (signature === announced) return
  announced = signature
  // Kept on the device by the time somebody taps "Update now", it opens on any line.
  activateWaitingWorker().catch(() => {})
  window.dispatchEvent(new CustomEvent('tillora:new-js-version', { detail: { hash: signature } }))
  notify('Tillora update available', {
    id: 'new-version',
    description: 'A new version is ready. Finish the current sale, then tap Update now.',
    duration: Number.POSITIVE_INFINITY,
    action: { label: 'Update now', onClick: reloadPage },
  })
}

const route = () => currentRoute().toLowerCase()
const isTill = () => route() === '/pos'
const isIdle = () => performance.now() - lastInput >= IDLE_MS

/** A terminal of the Windows shell comes back to its sign-in, all but these: nobody leaves them or taps "Update now". */
const waitsForSafeRoute = () =>
  isDesktop() && !isCustomerPage(route()) && !route().startsWith('/kitchen') && !route().startsWith('/kds/')

function isSafeRoute(): boolean {
  return SAFE_ROUTES.includes(route()) || route().startsWith('/legal/')
}

export function mayReload(): boolean {
  const isLeftAlone = WITH_WAITING_FIELD.includes(route()) && isIdle()
  if (isEditing() && !isLeftAlone) {
    console.log('[VersionCheck] User is typing, deferring refresh')
    return false
  }
  if (waitsForSafeRoute()) {
    if (!isSafeRoute() || !isIdle()) return false
    console.log('[VersionCheck] Desktop safe-to-reload gate satisfied — reloading.')
    return true
  }
  if (isTill()) return false
  // Customers use these by themselves, without anybody who could tap "Update now".
  return !['/kiosk', '/lookup'].includes(route()) || isIdle()
}

/** A half-filled form is lost by a reload, also while a list or a button in it has the focus. */
function isEditing(): boolean {
  const focused = document.activeElement
  return (
    focused instanceof HTMLInputElement ||
    focused instanceof HTMLTextAreaElement ||
    (focused instanceof HTMLElement && focused.isContentEditable) ||
    document.querySelector('[role="dialog"][data-state="open"], [role="alertdialog"][data-state="open"]') !==
      null
  )
}
