import { type ComponentType, Suspense, useEffect, useState } from 'react'
import { onDemand } from '../onDemand'

/** Nobody waits for these: they come once the page has all it needs. */
const VisitorsExtras = onDemand(() => import('./VisitorsExtras'))

declare global {
  interface Window {
    /** What was tapped before there was anything that could answer (visitors.html). */
    earlyTap?: HTMLButtonElement | null
  }
}

export function VisitorsPage({ Page }: { Page: ComponentType }) {
  useEffect(() => window.earlyTap?.click(), [])
  return (
    <>
      <Page />
      <AfterLoad />
    </>
  )
}

function AfterLoad() {
  const [loaded, setLoaded] = useState(false)
  useEffect(() => {
    const note = () => setLoaded(true)
    if (document.readyState === 'complete') note()
    window.addEventListener('load', note)
    return () => window.removeEventListener('load', note)
  }, [])

  return (
    loaded && (
      <Suspense>
        <VisitorsExtras />
      </Suspense>
    )
  )
}
