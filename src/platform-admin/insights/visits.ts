import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'

export const ANALYTICS_DAY_RANGES = [1, 7, 14, 30, 90].map((value) => ({ value, label: `${value}d` }))

/** A name and how often it was met. */
export type TopRow = { name: string; value: number }

export interface VisitFigures {
  counted_at: string
  /** Too many to count while the page is open. */
  nightly?: true
  visitors: number
  sessions: number
  pageviews: number
  facebook_ads: number
  conversions: number
  days: { day: string; views: number; visitors: number }[]
  lists: Partial<
    Record<'sources' | 'pages' | 'campaigns' | 'countries' | 'cities' | 'devices' | 'browsers', TopRow[]>
  >
}

/** Null while a long window waits for its first night. */
export const visitsQuery = (days: number) =>
  queryOptions({
    queryKey: ['analytics_events', days],
    async queryFn() {
      const { data } = await backendClient.rpc('visit_figures', { _days: days }).throwOnError()
      return data as unknown as VisitFigures | null
    },
  })

const NOT_TOLD = '(none)'

/** Places that nothing told: a bar of all visits would look like one. */
export const isUntold = (rows: readonly TopRow[] = []): boolean => rows.every(({ name }) => name === NOT_TOLD)
