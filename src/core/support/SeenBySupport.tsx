import { lazy, Suspense, useEffect, useState, useSyncExternalStore } from 'react'
import { ownLine } from './ownLine'

/** A screen sells without it, so a part that doesn't arrive must not take the page with it. */
const SupportHosts = lazy(() =>
  import('@/terminal/remote-support/SupportHosts').catch(() => ({ default: () => null })),
)

/** A till that starts has more urgent things to load. */
const LOADED_AFTER_MS = 3000

/** On the screens of a shop, once they stand. All other pages load nothing of it. */
export function SeenBySupport() {
  const isScreen = useSyncExternalStore(ownLine.subscribe, ownLine.current) !== null
  const [isDue, setDue] = useState(false)
  useEffect(() => {
    if (!isScreen) return
    const timer = setTimeout(setDue, LOADED_AFTER_MS, true)
    return () => clearTimeout(timer)
  }, [isScreen])
  return (
    isDue && (
      <Suspense>
        <SupportHosts />
      </Suspense>
    )
  )
}
