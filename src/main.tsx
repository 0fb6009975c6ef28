import { startTransition } from 'react'
import { createRoot } from 'react-dom/client'
import '@/ui/theme.css'
import { installNetworkTracker } from '@/core/connectivity/connectivity'
import { hardenDomMutations } from '@/core/errors/domGuard'
import { installGlobalErrorHooks } from '@/core/errors/errorReporter'
import { installRequestTiming } from '@/core/performance/performanceSampler'
import { AppRoot } from '@/core/routes/AppRoot'
import { preloadPage } from '@/core/routes/routes'
import { registerServiceWorker } from '@/core/serviceWorker/registration'
import { currentRoute } from '@/core/shell/currentRoute'
import { isDesktop } from '@/core/shell/platform'
import { rehydrateFromShell } from '@/core/shell/shellCreds'
import { installJournalHooks } from '@/core/startup/journalHooks'
import { watchTabWake } from '@/core/startup/watchTabWake'
import { startVersionCheck } from '@/core/versions/versionCheck'
import { withTimeout } from '@/shared/withTimeout'
import { installFastTapLock } from '@/ui/touch/fastTap'

/** A shell that doesn't answer costs the terminal its stored sign-in, not its start. */
const REHYDRATE_LIMIT_MS = 1500
/** On a slow line the skeleton of a page is better than nothing. */
const FIRST_PAGE_LIMIT_MS = 500
const BOOT_SYNC_AFTER_MS = 3500
const VERSION_PIN_AFTER_MS = 5000

declare global {
  interface Window {
    /** Tells the Android app that this build runs in its web view. */
    __tilloraAndroidWebCompatible?: boolean
  }
}

// Each of the next three that wraps `fetch` wraps what it finds: the order decides who sees whose requests.
installFastTapLock(currentRoute)
installNetworkTracker()
window.__tilloraAndroidWebCompatible = true
hardenDomMutations()
installGlobalErrorHooks()
installRequestTiming()
if (isDesktop()) installJournalHooks()

import('@/core/versions/bootMigrations')
  .then(({ runBootMigrations }) => runBootMigrations())
  .catch((error) => console.warn('[BootMigrations] error', error))
startVersionCheck()
if (isDesktop()) {
  setTimeout(() => {
    import('@/terminal/bootSync/desktopBootSync')
      .then(({ runDesktopBootSync }) => runDesktopBootSync())
      .catch((error) => console.warn('[BootSync] error', error))
  }, BOOT_SYNC_AFTER_MS)
  setTimeout(() => {
    import('@/core/versions/terminalVersionPin')
      .then(({ checkTerminalVersionPin }) => checkTerminalVersionPin())
      .catch((error) => console.warn('[TerminalPin] error', error))
  }, VERSION_PIN_AFTER_MS)
}
registerServiceWorker()
watchTabWake(() => {
  console.info('[EdgeCompat] Tab woke up — refreshing critical state')
  window.dispatchEvent(new Event('tillora:tabwake'))
})

function render(): void {
  const { dataset } = document.documentElement
  // Its styles have not arrived: the page waits for the line (`index.html`).
  if (dataset.start === 'broken') return
  dataset.start = 'done'
  sessionStorage.removeItem('tillora.brokenStarts')
  const root = createRoot(document.getElementById('root')!, {
    // Their boundary reports them as what they are; by way of the console they would arrive there first.
    onCaughtError: (error, { componentStack }) => console.warn(error, componentStack),
  })
  // Only a transition goes on without drawing the skeleton when the page is there already.
  startTransition(() => root.render(<AppRoot />))
}

const firstPage = withTimeout(preloadPage(currentRoute()), FIRST_PAGE_LIMIT_MS, 'loading the page').catch(
  () => {},
)
withTimeout(rehydrateFromShell(), REHYDRATE_LIMIT_MS, 'reading the shell')
  .catch(() => {})
  .then(() => firstPage)
  .then(render)
