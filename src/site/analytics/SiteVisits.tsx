import { isShellRuntime } from '@/core/shell/platform'
import { MarketingPresenceTracker } from './MarketingPresenceTracker'
import { PageViewTracker } from './PageViewTracker'

/**
 * What the operator learns of visits and of who is online. Terminals only tell how long they were open. Blockers judge files
 * by their names, and a device that misses one file of a build stores none: hence this one.
 */
export default function SiteVisits() {
  if (isShellRuntime) return null
  return (
    <>
      <PageViewTracker />
      <MarketingPresenceTracker />
    </>
  )
}
