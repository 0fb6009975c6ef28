import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { backendClient } from '@/core/backendClient'

/** An order comes with its lines, and several may come at once. */
const TELL_AFTER_MS = 300

/** Where the live news is lost, a waiting customer is found this much later. */
export const READ_AGAIN_MS = 30_000

/** Reads a branch's orders again whenever one has come or moved on, wherever that happened. */
export function useOrderNews(table: 'delivery_orders' | 'platform_orders', branchId?: string): void {
  const client = useQueryClient()
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    function readSoon() {
      clearTimeout(timer)
      timer = setTimeout(() => client.invalidateQueries({ queryKey: [table] }), TELL_AFTER_MS)
    }
    const wanted = {
      event: '*',
      schema: 'public',
      table,
      ...(branchId && { filter: `branch_id=eq.${branchId}` }),
    }
    const channel = backendClient
      .channel(`${table}-${branchId ?? 'all'}`)
      .on('postgres_changes', wanted as typeof wanted & { event: '*' }, readSoon)
      // What came while nobody listened.
      .subscribe((status) => status === 'SUBSCRIBED' && readSoon())
    return () => {
      clearTimeout(timer)
      void backendClient.removeChannel(channel)
    }
  }, [client, table, branchId])
}
