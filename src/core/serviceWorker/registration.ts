import { probeBrowser } from '../performance/browserProbe'
import { BUILD_LOCK } from './applicationCache'
import { keepOfflineCopy } from './offlineCopy'

const UPDATE_EVERY_MS = 60 * 60_000

/** Lets the application start without a network from its second load on. `?sw=off` in the address opens it without. */
export function registerServiceWorker(): void {
  if (!('serviceWorker' in navigator) || !/^https?:$/.test(window.location.protocol)) return
  // Sources keep their names when they change: a worker left here by a build would answer with old ones.
  if (import.meta.env.DEV || new URLSearchParams(window.location.search).get('sw') === 'off') {
    void removeServiceWorkers()
    return
  }
  holdBuild()
  // The first screen needs the line more than the worker does.
  if (document.readyState === 'complete') void register()
  else window.addEventListener('load', register, { once: true })
}

async function register(): Promise<void> {
  try {
    const registration = await navigator.serviceWorker.register('/sw.js')
    registration.waiting?.postMessage({ type: 'SKIP_WAITING' })
    registration.addEventListener('updatefound', () => activateWhenInstalled(registration.installing))
    if (probeBrowser().isEdge) setInterval(() => registration.update().catch(() => {}), UPDATE_EVERY_MS)
  } catch (error) {
    console.warn('[sw] registration failed', error)
  }
  keepOfflineCopy()
}

function activateWhenInstalled(installing: ServiceWorker | null): void {
  installing?.addEventListener('statechange', () => {
    if (installing.state === 'installed' && navigator.serviceWorker.controller) {
      installing.postMessage({ type: 'SKIP_WAITING' })
    }
  })
}

/** Keeps this page's screens in the worker's store, however many new builds come while it is open. */
function holdBuild(): void {
  const script = document.querySelector<HTMLScriptElement>('script[type="module"][src*="/assets/"]')
  if (!script) return
  const name = BUILD_LOCK + new URL(script.src).pathname
  void navigator.locks?.request(name, { mode: 'shared' }, () => new Promise(() => {}))
}

async function removeServiceWorkers(): Promise<void> {
  try {
    const registrations = await navigator.serviceWorker.getRegistrations()
    await Promise.all(registrations.map((registration) => registration.unregister()))
  } catch {
    // The page works as well with the worker as without it.
  }
}
