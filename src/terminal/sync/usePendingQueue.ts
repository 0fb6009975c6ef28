import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { refreshPendingCount } from '../connectivity/connectivityMonitor'
import { getOfflineSyncSummary } from '../queue/offlineQueue'
import { listPendingItems } from '../queue/queueRepair'

/** Uploads go on behind the dialog, and other windows have their own. */
const READ_EVERY_MS = 3_000

const QUEUE = 'pending-queue'

/** How much waits on this device, and while asked for, what it is. */
export function usePendingQueue({ listed }: { listed: boolean }) {
  const client = useQueryClient()
  const options = { refetchInterval: READ_EVERY_MS, staleTime: 0, retry: false }
  const summary = useQuery({ queryKey: [QUEUE, 'summary'], queryFn: getOfflineSyncSummary, ...options })
  const items = useQuery({
    queryKey: [QUEUE, 'items'],
    queryFn: listPendingItems,
    enabled: listed,
    ...options,
  })
  const reload = useCallback(async () => {
    // The screen behind the dialog shows the same number.
    await Promise.all([client.invalidateQueries({ queryKey: [QUEUE] }), refreshPendingCount()])
  }, [client])
  return { total: summary.data?.total, items, reload }
}
