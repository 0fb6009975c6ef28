import { useQuery } from '@tanstack/react-query'
import type { TradingDate } from '@/shared/tradingDay'
import { getQueuedClosures } from '../offlineCashUp'

const TRY_EVERY_MS = 15_000

/**
 * The day's end that waits on this device, because nobody answered when it was made. A till sends it by itself; in the
 * back office nobody else does, so this tries while somebody looks.
 */
export function useWaitingDayEnd(branchId: string, tradingDate: TradingDate | null | undefined) {
  const { data } = useQuery({
    queryKey: ['day_end_closures', branchId, 'waiting'],
    queryFn: async () => {
      const queued = async () =>
        (await getQueuedClosures()).filter(({ payload }) => payload.branch_id === branchId)
      if ((await queued()).length === 0) return []
      // All that a device uploads is large, and hardly ever does a day end wait.
      const { drainAll } = await import('@/terminal/queue/drainAll')
      await drainAll()
      return queued()
    },
    refetchInterval: ({ state }) => (state.data?.length ? TRY_EVERY_MS : false),
  })
  return data?.find(({ payload }) => payload.trading_date === tradingDate)
}
