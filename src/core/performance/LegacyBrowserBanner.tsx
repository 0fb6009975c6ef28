/*
 * Tells users of Internet Explorer that it isn't supported, until they dismiss it.
 */
import { useState } from 'react'
import { BrowserBanner } from './BrowserBanner'
import { isDismissed, rememberDismissal } from './dismissed'

const DISMISSED_KEY = 'legacy_browser_dismissed'

export function LegacyBrowserBanner() {
  // Worked out once, on the first render, as the browser can't change while the page is open.
  // 'Trident/' finds version 11, which no longer says 'MSIE'.
  const [visible, setVisible] = useState(
    () => /MSIE |Trident\//i.test(navigator.userAgent) && !isDismissed(DISMISSED_KEY),
  )

  function dismiss() {
    rememberDismissal(DISMISSED_KEY)
    setVisible(false)
  }

  if (!visible) return null
  return (
    <BrowserBanner onDismiss={dismiss}>
      Internet Explorer is not supported. Please use the latest Chrome, Edge, Firefox, or Safari — reports and
      POS features will not load correctly here.
    </BrowserBanner>
  )
}
