import { type ComponentType, Suspense, useEffect } from 'react'
import { onDemand } from '@/shared/onDemand'
import { usePageLoaded } from '../usePageLoaded'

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
  const loaded = usePageLoaded()
  return (
    loaded && (
      <Suspense>
        <VisitorsExtras />
      </Suspense>
    )
  )
}
