import type { PostgrestError } from '@supabase/supabase-js'
import { backendClient } from '@/core/backendClient'
import { isAuthOrRlsError } from '@/core/rightsError'
import { endOfTradingDayIso, isBackDated, startOfTradingDayIso, type TradingDate } from '@/shared/tradingDay'

export interface ClosedDay {
  branch_id: string
  trading_date: TradingDate
  closed_at: string
  cash_counted?: number | null
  cash_expected?: number | null
  variance?: number | null
}

/**
 * What a day end leaves to do on the backend: its sales are filed under the day, its drawers are closed and its
 * forgotten tabs voided. All of it may be repeated, and none touches what was opened after the close, however
 * late an offline day end arrives. A caller without the rights gets this done by `close-day-end`.
 */
export async function settleClosedDay(day: ClosedDay): Promise<void> {
  await attributeSales(day.branch_id, day.trading_date)
  await closeDrawers(day)
  await voidForgottenTabs(day)
}

/** Only files the sales for reports, so a failure must not hold the day end back. */
export async function attributeSales(branchId: string, tradingDate: TradingDate): Promise<void> {
  const { error } = await backendClient.rpc('attribute_sales_to_trading_day', {
    _branch_id: branchId,
    _trading_date: tradingDate,
    _window_end: endOfTradingDayIso(tradingDate),
  })
  if (error && !isAuthOrRlsError(error))
    console.warn('[offlineCashUp] attribute_sales_to_trading_day failed', error)
}

async function closeDrawers(day: ClosedDay): Promise<void> {
  const open = await backendClient
    .from('cash_register_sessions')
    .select('id')
    .eq('branch_id', day.branch_id)
    .eq('status', 'open')
    .lte('opened_at', endOfTradingDayIso(day.trading_date))
    .lte('opened_at', day.closed_at)
  if (isRefused(open.error) || !open.data?.length) return
  // The count is the branch's. Written into each of several drawers it would stand there several times.
  const amounts =
    open.data.length === 1
      ? {
          closing_balance: Number(day.cash_counted ?? 0),
          expected_balance: Number(day.cash_expected ?? 0),
          variance: Number(day.variance ?? 0),
        }
      : {}
  const { error } = await backendClient
    .from('cash_register_sessions')
    .update({ ...amounts, status: 'closed', closed_at: day.closed_at })
    .in(
      'id',
      open.data.map(({ id }) => id),
    )
    .eq('status', 'open')
  isRefused(error)
}

async function voidForgottenTabs(day: ClosedDay): Promise<void> {
  let tabs = backendClient
    .from('sales')
    .update({ payment_status: 'voided', payment_method: 'voided' })
    .eq('branch_id', day.branch_id)
    .eq('payment_status', 'pending')
    // A paid sale is pending too while its lines are on their way, and carries its till's id. It is no tab.
    .is('client_sale_id', null)
    .lte('created_at', day.closed_at)
  if (isBackDated(day.trading_date)) {
    tabs = tabs
      .gte('created_at', startOfTradingDayIso(day.trading_date))
      .lte('created_at', endOfTradingDayIso(day.trading_date))
  }
  const { error } = await tabs
  isRefused(error)
}

/** Throws for every other failure: the day end then stays queued, and the next replay does the rest. */
function isRefused(error: PostgrestError | null): boolean {
  if (error && !isAuthOrRlsError(error)) throw error
  return error !== null
}
