import { lazy, Suspense } from 'react'
import { getDeviceTrust } from '@/core/shell/deviceTrust'
import { readTerminalSession } from '../terminalSession'

const LocalJournalPanel = lazy(async () => ({
  default: (await import('./LocalJournalPanel')).LocalJournalPanel,
}))

/** For pages of the office. It compares what this device has sold, and an office's laptop has sold nothing. */
export function DeviceJournal() {
  if (!readTerminalSession() && !getDeviceTrust()?.terminalId) return null
  return (
    <Suspense>
      <LocalJournalPanel />
    </Suspense>
  )
}
