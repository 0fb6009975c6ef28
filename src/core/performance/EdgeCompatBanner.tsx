/*
 * Warns users of Edge when the probe finds something that may block signing in, or when a later
 * error sounds like it. The button empties the caches and reloads; dismissing is remembered under
 * a key that each check reads first.
 */
import { useEffect, useState } from 'react'
import { Button } from '@/ui/Button'
import { activateWaitingWorker, clearAppCaches } from '../serviceWorker/appCaches'
import { BrowserBanner } from './BrowserBanner'
import { logEdgeCompat, probeBrowser } from './browserProbe'
import { isDismissed, rememberDismissal } from './dismissed'

const DISMISSED_KEY = 'edge_banner_dismissed'

/** Microsoft Edge's stricter privacy settings take away what signing in needs. */
export function EdgeCompatBanner() {
  const [visible, setVisible] = useState(false)
  const [fixing, setFixing] = useState(false)

  useEffect(() => {
    const probe = probeBrowser()
    // Leaving here also means that no error listener is added, so other browsers never see the
    // banner.
    if (!probe.isEdge || isDismissed(DISMISSED_KEY)) return
    if (probe.thirdPartyCookiesBlocked || !probe.serviceWorkerReady || probe.inPrivate) {
      setVisible(true)
      logEdgeCompat('BannerShown', JSON.stringify(probe))
    }
    const onError = ({ message }: ErrorEvent) => {
      // Storage is asked again because this listener outlives a dismissal: the next network error
      // would bring the banner back.
      if (/Auth|fetch|network/.test(message) && !isDismissed(DISMISSED_KEY)) setVisible(true)
    }
    window.addEventListener('error', onError)
    return () => window.removeEventListener('error', onError)
  }, [])

  async function fix() {
    // Never set back, since the reload ends this page.
    setFixing(true)
    // Without a network the caches are all there is to start from.
    if (navigator.onLine) {
      await clearAppCaches()
      // A worker that can't be activated doesn't hold up the reload.
      await activateWaitingWorker().catch(() => false)
    }
    logEdgeCompat('UserClickedFix')
    window.location.reload()
  }

  function dismiss() {
    rememberDismissal(DISMISSED_KEY)
    setVisible(false)
  }

  if (!visible) return null
  return (
    <BrowserBanner
      onDismiss={dismiss}
      action={
        <Button size="sm" variant="outline" disabled={fixing} onClick={fix}>
          {fixing ? 'Fixing…' : 'Fix Edge Issues'}
        </Button>
      }
    >
      Microsoft Edge detected — strict privacy settings may block login.
    </BrowserBanner>
  )
}
