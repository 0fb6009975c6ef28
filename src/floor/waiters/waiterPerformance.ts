import { backendClient } from '@/core/backendClient'
import type { Period } from '@/frame/output/periodPresets'
import { askReport } from '@/reports/report/askReport'
import type { ReportReply } from '@/reports/report/report'

/** The days are those of the trading dates, as in every report. */
export interface WaiterScope extends Period {
  customerId: string
  branchId: string
}

/** What each waiter has sold, the best first. */
export async function loadWaiterPerformance({ branchId, from, to }: WaiterScope) {
  const { data } = await backendClient
    .rpc('get_waiter_performance', { p_branch_id: branchId, p_start_date: from, p_end_date: to })
    .throwOnError()
  return data.map((row, place) => ({ ...row, rank: place + 1 }))
}

export type WaiterPerformance = Awaited<ReturnType<typeof loadWaiterPerformance>>[number]

/** Each tip is in one of the three: what is pooled is shared, and a tip on a card is still owed to the waiter. */
export interface WaiterTipSummary {
  waiter_id: string | null
  name: string
  cash: number
  card: number
  pooled: number
  total: number
}

export async function loadWaiterTipsSummary(scope: WaiterScope): Promise<WaiterTipSummary[]> {
  const { rows } = (await askReport('waiter-tips', scope, {})) as ReportReply<WaiterTipSummary>
  return rows
}

const ALERTS_SHOWN = 20

/** Those that nobody has resolved, however old they are. */
export async function loadFraudAlerts(branchId: string) {
  const { data } = await backendClient
    .from('waiter_fraud_alerts')
    .select('*, waiter:profiles!waiter_id(full_name)')
    .eq('branch_id', branchId)
    .eq('is_resolved', false)
    .order('created_at', { ascending: false })
    .limit(ALERTS_SHOWN)
    .throwOnError()
  return data
}

export type FraudAlert = Awaited<ReturnType<typeof loadFraudAlerts>>[number]

export function totalsOf(rows: readonly WaiterPerformance[], tips: readonly WaiterTipSummary[]) {
  const sales = rows.reduce((sum, row) => sum + row.total_sales, 0)
  const orders = rows.reduce((sum, row) => sum + row.order_count, 0)
  return {
    sales,
    orders,
    tables: rows.reduce((sum, row) => sum + row.tables_served, 0),
    averageBill: orders > 0 ? sales / orders : 0,
    tips: tips.reduce((sum, { total }) => sum + total, 0),
    cashTips: tips.reduce((sum, { cash }) => sum + cash, 0),
  }
}
