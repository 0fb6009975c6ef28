import { useQuery } from '@tanstack/react-query'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { joinSales, readCompanySales } from './companySales'

const REFRESH_MS = 60_000

/** Little changes in days that are over, and a quarter of a large company takes a second to add up. */
const EARLIER_KEPT_MS = 60 * 60_000

/** What a company has sold in the last days. Nothing while a part of them is unknown: it would pass for the whole. */
export function useCompanySales(tenantId: string | undefined, periodDays: number) {
  const today = sastDateString()
  const key = ['sales', 'company', tenantId, periodDays, today]
  const now = useQuery({
    queryKey: key,
    queryFn: () => readCompanySales(tenantId!, today, today, periodDays),
    enabled: Boolean(tenantId),
    refetchInterval: REFRESH_MS,
  })
  const hasEarlier = periodDays > 1
  const earlier = useQuery({
    queryKey: [...key, 'earlier'],
    queryFn: () =>
      readCompanySales(tenantId!, addDays(today, 1 - periodDays), addDays(today, -1), periodDays),
    enabled: Boolean(tenantId) && hasEarlier,
    staleTime: EARLIER_KEPT_MS,
    gcTime: EARLIER_KEPT_MS,
    refetchInterval: EARLIER_KEPT_MS,
  })
  const sales = hasEarlier ? now.data && earlier.data && joinSales(now.data, earlier.data) : now.data
  return {
    today,
    sales,
    error: now.error ?? earlier.error,
    updatedAt: now.dataUpdatedAt,
    isFetching: now.isFetching || earlier.isFetching,
    refresh: () => Promise.all([now.refetch(), hasEarlier && earlier.refetch()]),
  }
}
