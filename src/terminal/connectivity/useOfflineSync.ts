import { useEffect, useSyncExternalStore } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { readTerminalSession } from '../terminalSession'
import {
  getSyncStatus,
  type OfflineSyncStatus,
  subscribeSyncStatus,
  syncPendingSales,
  watchTerminal,
} from './connectivityMonitor'

/** Whether the terminal has a line, and what waits to be sent. While a screen uses it, what waits is sent by itself. */
export function useOfflineSync(): { status: OfflineSyncStatus; syncPendingSales: () => Promise<void> } {
  const { context } = usePortalContext()
  // Tills run without anybody signed in to the back office, and then there is no scope but the terminal's own.
  const terminal = readTerminalSession()
  const branchId = terminal?.branch_id ?? context.branchId
  const customerId = terminal?.customer_id ?? context.customerId
  const status = useSyncExternalStore(subscribeSyncStatus, getSyncStatus)
  useEffect(() => watchTerminal({ branchId, customerId }), [branchId, customerId])
  return { status, syncPendingSales }
}
