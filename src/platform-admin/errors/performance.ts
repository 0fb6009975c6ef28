import { sastDateString, sastTimeString } from '@/shared/tradingDay'

export interface Speed {
  p50: number
  p95: number
}

interface Calls {
  calls: number
  failed: number
}

export interface PerformanceFigures extends Calls {
  samples: number
  /** Null where nothing was measured. */
  api: Speed | null
  db: Speed | null
  buckets: (Calls & { at: string; api_p95: number | null; db_p95: number | null })[]
  endpoints: { type: string; name: string; calls: number; failures: number; p95: number }[]
}

/** In percent; null where there were no calls. */
export const errorRate = ({ calls, failed }: Calls): number | null =>
  calls > 0 ? Math.round((failed / calls) * 10_000) / 100 : null

export const needsOf = (rate: number) => (rate > 5 ? 'now' : rate > 1 ? 'soon' : undefined)

const DAY_MINUTES = 1440

/** Over several days the time alone would stand there once for each of them. */
export function bucketLabel(at: string, windowMinutes: number): string {
  const time = sastTimeString(at)
  if (windowMinutes <= DAY_MINUTES) return time
  const [, month, date] = sastDateString(at).split('-')
  return `${date}/${month} ${time}`
}
