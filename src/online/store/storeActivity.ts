import { backendClient } from '@/core/backendClient'
import { reachedRow } from '@/core/writes'
import { toCsv } from '@/shared/csv'

export interface QueueCounts {
  queued: number
  running: number
  done: number
  failed: number
  dead: number
}

export interface DeadJob {
  id: string
  kind: string | null
  last_error: string | null
  updated_at: string
}

const DEAD_JOBS_SHOWN = 10

export async function readQueue(storeId: string): Promise<{ counts: QueueCounts; dead: DeadJob[] }> {
  const [counts, dead] = await Promise.all([
    backendClient.rpc('web_shop_queue', { _store_id: storeId }).throwOnError(),
    backendClient
      .from('woocommerce_sync_jobs')
      .select('id, kind, last_error, updated_at')
      .eq('store_id', storeId)
      .eq('state', 'dead')
      .order('updated_at', { ascending: false })
      .limit(DEAD_JOBS_SHOWN)
      .throwOnError(),
  ])
  return { counts: counts.data as unknown as QueueCounts, dead: dead.data }
}

export async function requeue({ id }: Pick<DeadJob, 'id'>): Promise<void> {
  const { data } = await backendClient
    .from('woocommerce_sync_jobs')
    .update({ state: 'queued', attempts: 0, next_run_at: new Date().toISOString(), last_error: null })
    .eq('id', id)
    .select('id')
    .throwOnError()
  reachedRow(data)
}

export interface Operation {
  operation: string
  total: number
  success: number
  latency: number
}

export interface LastDay {
  operations: Operation[]
  orders: number
  revenue: number
  /** From the order until it was ready, on average. */
  minutes: number
}

export async function readLastDay(branchId: string): Promise<LastDay> {
  const { data } = await backendClient.rpc('web_shop_day', { _branch_id: branchId }).throwOnError()
  return data as unknown as LastDay
}

export const errorRate = ({ total, success }: Operation): number => 1 - success / total

/** Read by other programs in this form. */
export const lastDayFile = (operations: readonly Operation[]): string =>
  toCsv(
    [
      ['operation', 'total', 'success', 'error_rate', 'avg_latency_ms'],
      ...operations.map((row) => [
        row.operation,
        row.total,
        row.success,
        `${(errorRate(row) * 100).toFixed(1)}%`,
        Math.round(row.latency),
      ]),
    ],
    { byteOrderMark: false, lineEnd: '\n' },
  )
