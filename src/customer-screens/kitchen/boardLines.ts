import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { backendClient } from '@/core/backendClient'
import { keepLine, type LiveLine } from '@/core/liveLine'
import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import { noteActivity } from '@/core/session/inactivity'
import { noteBackendTime } from '@/device/backendClock'
import {
  type BoardStation,
  fetchKitchenOrders,
  type KitchenBoardItem,
  readBoardStations,
  type StationLink,
} from './kitchenLines'

const READ_EVERY_MS = 60_000
/** For a screen that nobody signs in on, while nothing tells it of changes. */
const READ_UNTOLD_EVERY_MS = 5_000
/** A table's order changes many rows at once. */
const CHANGES_SETTLE_MS = 300

const NO_LINES: KitchenBoardItem[] = []
const NO_STATIONS: BoardStation[] = []

const keyOf = (branchId: string, stationId?: string) => ['order_items', 'kitchen-board', branchId, stationId]

/** What the board shows, and how fresh it is. A failed read leaves what was there. */
export function useBoardLines(branchId: string, stationId: string | undefined, link?: StationLink) {
  const isTold = useToldByLink(link)
  const lines = useQuery({
    queryKey: [...keyOf(branchId, stationId), link?.token],
    queryFn: async () => {
      if (!link) return { items: await fetchKitchenOrders(branchId, stationId), stations: null }
      const askedAt = Date.now()
      const reply = await callServerFunction('fetch-kds-orders', link)
      noteBackendTime(reply.now, askedAt)
      return reply
    },
    refetchInterval: () => (link && !isTold() ? READ_UNTOLD_EVERY_MS : READ_EVERY_MS),
    refetchIntervalInBackground: true,
  })
  const stations = useQuery({
    queryKey: ['kitchen_stations', 'kitchen-board', branchId],
    queryFn: () => readBoardStations(branchId),
    enabled: !link,
  })
  useLiveChanges(branchId, !link)
  const newest = lines.data?.items.at(-1)?.id
  useEffect(() => {
    // Nobody is signed in by a link, but perhaps in another tab.
    if (newest && !link) noteActivity()
  }, [newest, link])
  const client = useQueryClient()
  return {
    lines: lines.data?.items ?? NO_LINES,
    stations: lines.data?.stations ?? stations.data ?? NO_STATIONS,
    isLoading: lines.isPending,
    /** When the last good read was, once a later one has failed. */
    outdatedSince: lines.isError || lines.failureCount > 0 ? lines.dataUpdatedAt : null,
    /** The server has answered that the link opens nothing any more. */
    isLinkRefused: lines.error instanceof ServerFunctionError && lines.error.kind === 'refused',
    readAgain: () =>
      Promise.all([
        client.invalidateQueries({ queryKey: ['order_items'] }),
        client.invalidateQueries({ queryKey: ['kitchen_stations'] }),
      ]),
  }
}

/** Reads at each change that the kitchen's own channel tells of. Gives whether it does. */
function useToldByLink(link: StationLink | undefined): () => boolean {
  const client = useQueryClient()
  const line = useRef<LiveLine>(null)
  const key = link && JSON.stringify(link)
  useEffect(() => {
    if (!key) return
    const { readSoon, stop } = reader(client)
    const own = keepLine(() => ({ station: JSON.parse(key) }), { onMessage: readSoon, onOpen: readSoon })
    line.current = own
    return () => {
      stop()
      own.close()
    }
  }, [key, client])
  return () => line.current?.isOpen() ?? false
}

/** A dish that is ordered, an order that moves to another table or is voided: all of it shows at once. */
function useLiveChanges(branchId: string, isOn: boolean): void {
  const client = useQueryClient()
  useEffect(() => {
    if (!isOn) return
    const { readSoon, stop } = reader(client)
    const channel = backendClient
      .channel(`kitchen-orders-${branchId}`)
      .on('postgres_changes', { event: '*', schema: 'public', table: 'order_items' }, readSoon)
      .on(
        'postgres_changes',
        { event: 'UPDATE', schema: 'public', table: 'sales', filter: `branch_id=eq.${branchId}` },
        readSoon,
      )
      // What came while a tablet slept is announced to nobody.
      .subscribe((status) => status === 'SUBSCRIBED' && readSoon())
    return () => {
      stop()
      void backendClient.removeChannel(channel)
    }
  }, [branchId, isOn, client])
}

/** On a busy evening the next change is never far: it must neither put off a reading nor break one off. */
function reader(client: QueryClient) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isChanged = false
  let isWatched = true
  const readSoon = () => {
    isChanged = true
    timer ??= setTimeout(async () => {
      isChanged = false
      await client.invalidateQueries({ queryKey: ['order_items'] })
      timer = undefined
      if (isChanged && isWatched) readSoon()
    }, CHANGES_SETTLE_MS)
  }
  const stop = () => {
    isWatched = false
    clearTimeout(timer)
  }
  return { readSoon, stop }
}
