import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query'
import { isCutOff } from './deviceSales'
import { type FoundSale, findSales, type SaleFilter, type Wanted } from './findSales'

/** Where sales are looked for. */
export interface SaleSources {
  live: typeof findSales
  /** Shown until the others come, and in their place without a line. */
  kept?: typeof findSales
}

const BACKEND: SaleSources = { live: findSales }

export interface SaleSearch {
  branchId: string
  filter?: SaleFilter
  sources?: SaleSources
}

export function useFoundSales({ branchId, filter, sources = BACKEND }: SaleSearch, wanted: Wanted) {
  const client = useQueryClient()
  const listOf = (search: Wanted, source: keyof SaleSources = 'live') => ({
    queryKey: ['sales', 'find', branchId, filter, search, source],
    queryFn: () => sources[source]!(branchId, search, filter),
    // Another till may have refunded it a moment ago.
    staleTime: 0,
    retry: false,
  })
  const live = useQuery({ ...listOf(wanted), placeholderData: keepPreviousData })
  const kept = useQuery({
    ...listOf(wanted, 'kept'),
    // To look through a month keeps a slow till busy, so it does that only where it has to.
    enabled: Boolean(sources.kept) && (!wanted.text || live.isError || isCutOff()),
  })
  // What the backend said a minute ago lacks the sale whose receipt is asked for.
  const isCurrent = live.isFetchedAfterMount && !live.isPlaceholderData && !live.error
  return {
    sales: (isCurrent ? undefined : kept.data) ?? live.data,
    error: live.error,
    isSettled: !live.isFetching && !kept.isFetching,
    refetch: live.refetch,
    async find(search: Wanted): Promise<FoundSale[]> {
      try {
        return await client.fetchQuery(listOf(search))
      } catch (error) {
        if (!sources.kept) throw error
        return client.fetchQuery(listOf(search, 'kept'))
      }
    },
  }
}
