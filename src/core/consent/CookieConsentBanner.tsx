import { lazy, Suspense, useEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { SiteInApplication } from '@/core/site/SiteInApplication'
import { isCustomerPage } from '../connectivity/offlinePages'
import { isTerminalRoute } from '../session/inactivity'
import { type CookieChoice, saveConsent } from './consent'
import { hasAnswered } from './cookieAnswer'

/** Most visits never show it. */
const ConsentCard = lazy(() => import('./ConsentCard'))

/** A visitor first sees the page, then the question. */
const SHOW_AFTER_MS = 1500

export function CookieConsentBanner() {
  const { pathname } = useLocation()
  const [visible, setVisible] = useState(false)

  useEffect(() => {
    if (hasAnswered()) return
    const timer = setTimeout(() => setVisible(true), SHOW_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])

  // Customers stand in front of some of these, and on a till it would lie over the buttons.
  const isTerminal = isTerminalRoute(pathname) || pathname.startsWith('/terminal/')
  if (!visible || isCustomerPage(pathname) || isTerminal) return null

  function choose(choice: CookieChoice) {
    setVisible(false)
    void saveConsent(choice)
  }
  return (
    <Suspense>
      <SiteInApplication>
        <ConsentCard onChoose={choose} />
      </SiteInApplication>
    </Suspense>
  )
}
