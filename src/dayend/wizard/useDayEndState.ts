import { useQuery } from '@tanstack/react-query'
import type { TradingDate } from '@/shared/tradingDay'
import { type DayEndState, readDayEnd } from '../closeDay'

/** Tables are paid and drawers counted while somebody stands here and waits for it. */
const REFRESH_MS = 15_000

interface Day {
  branchId: string
  tradingDate: TradingDate | null
  coveredDates: TradingDate[] | null
}

/** The day as it stands now. `error` with a `state` says that it couldn't be read again. */
export function useDayEndState({ branchId, tradingDate, coveredDates }: Day, withItems: boolean) {
  const { data, error, dataUpdatedAt, refetch } = useQuery({
    queryKey: ['day_end_closures', branchId, tradingDate, coveredDates, withItems, 'wizard'],
    queryFn: () => readDayEnd(branchId, tradingDate, coveredDates, withItems),
    refetchInterval: REFRESH_MS,
    placeholderData: (last?: DayEndState) =>
      !tradingDate || last?.tradingDate === tradingDate ? last : undefined,
  })
  return { state: data, error, readAt: dataUpdatedAt, refresh: refetch }
}
