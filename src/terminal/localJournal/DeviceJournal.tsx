import { Suspense } from 'react'
import { isTerminalDevice } from '@/device/terminalSession'
import { onDemand } from '@/shared/onDemand'

const LocalJournalPanel = onDemand(async () => ({
  default: (await import('./LocalJournalPanel')).LocalJournalPanel,
}))

/** For pages of the office. It compares what this device has sold, and an office's laptop has sold nothing. */
export function DeviceJournal() {
  if (!isTerminalDevice()) return null
  return (
    <Suspense>
      <LocalJournalPanel />
    </Suspense>
  )
}
