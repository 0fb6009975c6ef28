import { queryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionReply, askForBranch } from '@/device/terminalProxy'
import type { CartLine } from '@/sale/cart/cartLine'
import { backendNow } from '@/shared/backendClock'
import { notify } from '@/ui/layers/toast'
import { playOverdueAlarm } from '../alertSounds'
import { EXTERNAL_ORDER_POLL_MS } from './externalOrders'
import {
  alertedOverdueIds,
  findNewOverdueIds,
  findOverdueCollectionIds,
  OVERDUE_TICK_MS,
} from './overdueOrders'
import { sendWebReturns } from './webReturns'
import { printWebSlips } from './webSlips'

export type ExternalOrder = ActionReply<'list_external_orders'>['orders'][number]

const NONE: never[] = []

/** Whoever shows it shares one list, which is read every half minute. */
const listOf = (branchId: string | null | undefined) =>
  queryOptions({
    queryKey: ['external-orders', branchId],
    queryFn: () => askForBranch('list_external_orders', branchId!, getTerminalAuth({ branchId }), {}),
    enabled: Boolean(branchId),
    refetchInterval: EXTERNAL_ORDER_POLL_MS,
    refetchIntervalInBackground: true,
  })

/** For the buttons that lead there: they are drawn anew only when a number changes. */
export function useExternalOrderCounts(branchId: string | null | undefined) {
  const { data } = useQuery({
    ...listOf(branchId),
    select: ({ orders, wooOrders }) => ({
      count: orders.length,
      pendingCount: orders.filter(({ state }) => state === 'pending').length,
      wooCount: wooOrders.length,
    }),
  })
  return data ?? NO_ORDERS
}

const NO_ORDERS = { count: 0, pendingCount: 0, wooCount: 0 }

/** What has come in from outside for the branch. */
export function useExternalOrders(branchId: string | null | undefined) {
  const { data, error, isPending, isFetching, refetch } = useQuery(listOf(branchId))
  const orders = data?.orders ?? NONE
  const overdueIds = useOverdue(orders)
  return {
    orders,
    overdueIds,
    isLoading: isPending && Boolean(branchId),
    isFetching,
    error,
    refresh: refetch,
  }
}

/** The alarm sounds once for each order, whichever part of the page sees it first. */
function useOverdue(orders: readonly ExternalOrder[]): ReadonlySet<string> {
  const [now, setNow] = useState(() => backendNow().getTime())
  useEffect(() => {
    const timer = setInterval(() => setNow(backendNow().getTime()), OVERDUE_TICK_MS)
    return () => clearInterval(timer)
  }, [])
  useEffect(() => {
    const late = findNewOverdueIds(orders, now, alertedOverdueIds)
    for (const id of late) alertedOverdueIds.add(id)
    if (late.length > 0) playOverdueAlarm()
  }, [orders, now])
  return useMemo(() => new Set(findOverdueCollectionIds(orders, now)), [orders, now])
}

/** Shows an order the moment it comes: the backend counts them for each branch, and tells every till the count. */
export function useLiveExternalOrders(branchId: string | null | undefined): void {
  const client = useQueryClient()
  useEffect(() => {
    if (!branchId) return
    const changed = () => void client.invalidateQueries({ queryKey: listOf(branchId).queryKey })
    const filter = `branch_id=eq.${branchId}`
    const channel = backendClient
      .channel(`external-orders-${branchId}`)
      .on('postgres_changes', { event: '*', schema: 'public', table: 'order_versions', filter }, changed)
      // Orders that came while the line was down.
      .subscribe((status) => status === 'SUBSCRIBED' && changed())
    return () => void backendClient.removeChannel(channel)
  }, [branchId, client])
}

/** Web orders are named once when no slip of their own will come out any more. */
const namedAsLate = new Set<string>()

/** Does what the till owes to web orders without anybody asking. */
export function useWebOrderDuties(branchId: string | null | undefined): void {
  const { data, dataUpdatedAt } = useQuery(listOf(branchId))
  // Each reading counts: a slip that didn't come out is due again after a while.
  useEffect(() => {
    if (!data || !branchId || !dataUpdatedAt) return
    void sendWebReturns()
    if (data.slipsDue) void printWebSlips(branchId)
    for (const { id, wc_order_number, isLate } of data.wooOrders) {
      if (!isLate || namedAsLate.has(id)) continue
      namedAsLate.add(id)
      notify.warning(`Online order #${wc_order_number} has not reached the kitchen`, {
        id: `late-${id}`,
        description: 'No slip of it has come out. Load it here, and the kitchen gets it with the sale.',
      })
    }
  }, [data, dataUpdatedAt, branchId])
}

/** What has happened elsewhere to a web order whose goods are on the screen. */
export function useCartWarning(
  branchId: string | null | undefined,
  lines: readonly CartLine[],
): string | undefined {
  const { data } = useQuery(listOf(branchId))
  const terminalId = getTerminalAuth({ branchId })?.terminalId
  const isAmong = (ids: readonly string[] | undefined) =>
    lines.some(({ wooOrderId }) => wooOrderId && ids?.includes(wooOrderId))
  if (isAmong(data?.soldWooOrders)) return 'This online order was rung up at another till. Clear this sale.'
  if (isAmong(data?.cancelledWooOrders)) {
    return "This online order was cancelled. Don't hand it out before you have asked the customer."
  }
  const taken = data?.wooOrders.filter((order) => order.till && order.loaded_terminal_id !== terminalId)
  return isAmong(taken?.map(({ id }) => id))
    ? 'Another till has taken this online order over. It can be paid once.'
    : undefined
}
