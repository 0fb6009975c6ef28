import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { backendClient } from './backendClient'
import type { TableName } from './writes'

interface Watched {
  table: TableName
  /** As the live channel takes it: `ticket_id=eq.…`. */
  filter?: string
}

/** Many rows may change in one moment, and each would read the lists again. */
const PAUSE_MS = 500

/**
 * Has lists read again when rows of these tables change, for as long as the page is open. What changed while the line was down
 * is never announced: the lists are read anew when it is back.
 */
export function useTableNews(
  channelName: string,
  watched: readonly Watched[],
  /** The first words of the queries that show the rows; by itself the tables' own names. */
  queries: readonly string[] = watched.map(({ table }) => table),
  /** Longer where changes never end. */
  pauseMs = PAUSE_MS,
): void {
  const client = useQueryClient()
  const [tables, keys] = [JSON.stringify(watched), JSON.stringify(queries)]
  useEffect(() => {
    let waiting: ReturnType<typeof setTimeout> | undefined
    let wasOpen = false
    // Started by the first change, and not again by each that follows: else a busy hour would never be told.
    const readAgain = () => {
      waiting ??= setTimeout(() => {
        waiting = undefined
        for (const key of JSON.parse(keys) as string[]) void client.invalidateQueries({ queryKey: [key] })
      }, pauseMs)
    }
    const channel = backendClient.channel(channelName)
    for (const { table, filter } of JSON.parse(tables) as Watched[]) {
      channel.on(
        'postgres_changes',
        { event: '*', schema: 'public', table, ...(filter && { filter }) },
        readAgain,
      )
    }
    channel.subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      if (wasOpen) readAgain()
      wasOpen = true
    })
    return () => {
      clearTimeout(waiting)
      void backendClient.removeChannel(channel)
    }
  }, [channelName, tables, keys, pauseMs, client])
}
