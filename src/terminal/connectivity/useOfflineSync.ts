import { useEffect, useSyncExternalStore } from 'react'
import { useTerminalPlace } from '../useTerminalPlace'
import {
  getSyncStatus,
  type OfflineSyncStatus,
  subscribeSyncStatus,
  syncPendingSales,
  watchTerminal,
} from './connectivityMonitor'

/** Whether the terminal has a line, and what waits to be sent. While a screen uses it, what waits is sent by itself. */
export function useOfflineSync(): { status: OfflineSyncStatus; syncPendingSales: () => Promise<void> } {
  const { branchId, tenantId } = useTerminalPlace()
  const status = useSyncExternalStore(subscribeSyncStatus, getSyncStatus)
  useEffect(() => watchTerminal({ branchId, tenantId }), [branchId, tenantId])
  return { status, syncPendingSales }
}
