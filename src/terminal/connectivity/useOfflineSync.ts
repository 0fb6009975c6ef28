import { useEffect, useState, useSyncExternalStore } from 'react'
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
  // On most tills nobody is signed in to the back office, and the terminal alone knows where it stands.
  const [terminal] = useState(readTerminalSession)
  const branchId = terminal?.branch_id ?? context.branchId
  const customerId = terminal?.customer_id ?? context.customerId
  const status = useSyncExternalStore(subscribeSyncStatus, getSyncStatus)
  useEffect(() => watchTerminal({ branchId, customerId }), [branchId, customerId])
  return { status, syncPendingSales }
}
