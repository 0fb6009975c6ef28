import { backendClient } from '@/core/backendClient'
import type { Database } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'
import { count, day, money } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'

type Functions = Database['public']['Functions']
export type DailyBalance = Functions['reconcile_daily_balance']['Returns'][number]
export type BalanceIssue = Functions['balance_issues']['Returns'][number]
export type LineFix = Functions['auto_fix_sales_vs_items']['Returns'][number]
export type PaymentFix = Functions['auto_fix_sales_vs_payments']['Returns'][number]

/** What begins the key of every query of the audit. A repair has all of them read again. */
export const BALANCES = 'balances'

/** One day, or nothing where nothing was sold and no day end made. */
export async function reconcileDailyBalance(
  branchId: string,
  tradingDate: TradingDate,
): Promise<DailyBalance | null> {
  const { data } = await backendClient
    .rpc('reconcile_daily_balance', { p_branch_id: branchId, p_trading_date: tradingDate })
    .throwOnError()
  return data[0] ?? null
}

export async function reconcileDailyBalanceRange(branchId: string, days = 7): Promise<DailyBalance[]> {
  const { data } = await backendClient
    .rpc('reconcile_daily_balance_range', { p_branch_id: branchId, p_days: days })
    .throwOnError()
  return data
}

/** The sales that put a day at fault. */
export const readBalanceIssues = (branchId: string, tradingDate: TradingDate): Promise<BalanceIssue[]> =>
  readAllPages((from, to) =>
    backendClient
      .rpc('balance_issues', { p_branch_id: branchId, p_trading_date: tradingDate })
      .order('sold_at')
      .order('id')
      .range(from, to),
  )

export async function readHolidays(from: TradingDate): Promise<Map<TradingDate, string>> {
  const { data } = await backendClient
    .from('hr_public_holidays')
    .select('holiday_date, name')
    .gte('holiday_date', from)
    .limit(200)
    .throwOnError()
  return new Map(data.map(({ holiday_date, name }) => [holiday_date, name]))
}

export type CheckKind = 'items' | 'payments' | 'closure' | 'ledger'

/** Two figures of a day that have to agree. */
export interface BalanceCheck {
  kind: CheckKind
  label: string
  /** Null where there is nothing yet to compare. */
  value: number | null
  against: number
  ok: boolean
  hint: string
}

/** With its sign, and none for what rounding has left. */
export const differenceText = (amount: number): string => money(Math.abs(amount) < 0.005 ? 0 : amount)

export function checksOf(row: DailyBalance): BalanceCheck[] {
  const { sales_total: sales, next_day_total: later, has_closure: isClosed } = row
  const closed = row.closure_total + later
  const ledger = row.ledger_revenue + row.ledger_vat
  const ofSales = (other: number) => `Sales ${money(sales)} · Δ\u00a0${differenceText(sales - other)}`
  return [
    {
      kind: 'items',
      label: 'Sales vs Items',
      value: row.items_total,
      against: sales,
      ok: row.sales_vs_items_ok,
      hint: ofSales(row.items_total),
    },
    {
      kind: 'payments',
      label: 'Sales vs Payments',
      value: row.payments_total,
      against: sales,
      ok: row.sales_vs_payments_ok,
      hint: ofSales(row.payments_total),
    },
    {
      kind: 'closure',
      label: isClosed ? 'Sales vs Cash-Up' : 'Cash-Up not done',
      // What was sold after the close is counted the next day.
      value: isClosed ? closed : null,
      against: sales,
      ok: row.sales_vs_closure_ok,
      hint: isClosed
        ? `${txnsText(row.closure_count)} · Δ\u00a0${differenceText(sales - closed)}`
        : 'No day-end for this date',
    },
    {
      kind: 'ledger',
      label: isClosed ? 'Cash-Up vs Ledger' : 'Ledger',
      // Revenue and VAT stand in two accounts.
      value: ledger,
      against: isClosed ? closed : sales,
      ok: row.closure_vs_ledger_ok,
      hint: isClosed
        ? `Cash-Up ${money(closed)} · Δ\u00a0${differenceText(closed - ledger)}`
        : 'No closure to compare',
    },
  ]
}

const plural = (number: number, one: string) => `${count(number)} ${number === 1 ? one : `${one}s`}`
export const salesText = (number: number): string => plural(number, 'sale')
export const txnsText = (number: number): string => plural(number, 'txn')

/** How a day end differs from the sales that have arrived, late ones left out. */
export function cashUpFaults(row: DailyBalance, issues: readonly BalanceIssue[]) {
  const late = issues.filter((issue) => issue.is_late)
  const voided = issues.filter((issue) => issue.voided_since)
  const counted = row.closure_total + row.next_day_total + sumOf(late)
  const beyond = row.has_closure ? counted - row.sales_total : 0
  const sales = row.closure_count - voided.length + late.length
  return {
    late,
    voided,
    /** Counted, and no longer or not yet here. */
    isMissing: row.missing_sales > 0 || (beyond - sumOf(voided) > 0.01 && sales > row.sales_count),
    hasOtherFigures: Math.abs(beyond) > 0.01,
  }
}

const sumOf = (issues: readonly BalanceIssue[]) => issues.reduce((sum, { amount }) => sum + amount, 0)

export async function amendDayEnd(branchId: string, tradingDate: TradingDate): Promise<void> {
  await backendClient
    .rpc('amend_day_end', { p_branch_id: branchId, p_trading_date: tradingDate })
    .throwOnError()
}

/** What a repair of the lines would do, before it is done. */
export async function previewLineFix(branchId: string, tradingDate: TradingDate): Promise<LineFix[]> {
  const { data } = await backendClient
    .rpc('auto_fix_sales_vs_items', {
      p_branch_id: branchId,
      p_trading_date: tradingDate,
      p_preview: true,
    })
    .throwOnError()
  return data
}

export async function fixLines(branchId: string, tradingDate: TradingDate): Promise<LineFix[]> {
  const { data } = await backendClient
    .rpc('auto_fix_sales_vs_items', { p_branch_id: branchId, p_trading_date: tradingDate })
    .throwOnError()
  return data
}

/** Adds what the payments of a day's sales lack, or says what it would add. */
export async function addMissingPayments(
  branchId: string,
  tradingDate: TradingDate,
  isPreview = false,
): Promise<PaymentFix[]> {
  const { data } = await backendClient
    .rpc('auto_fix_sales_vs_payments', {
      p_branch_id: branchId,
      p_trading_date: tradingDate,
      p_preview: isPreview,
    })
    .throwOnError()
  return data
}

export type TakenBy = 'cash' | 'card' | 'eft'

/** Says how the money was taken that the payments of a sale lack. */
export async function correctPayments(saleId: string, method: TakenBy): Promise<void> {
  await backendClient.rpc('correct_sale_payments', { p_sale_id: saleId, p_method: method }).throwOnError()
}

export interface Posted {
  sales: number
  deposits: number
  failed: number
  /** Why the first one failed. */
  reason?: string
}

/** Posts what the ledger lacks, a day at a time: a month at once would take longer than the backend waits. */
export async function postMissing(
  branchId: string,
  days: readonly TradingDate[],
  onDay?: (done: number) => void,
): Promise<Posted> {
  const result: Posted = { sales: 0, deposits: 0, failed: 0 }
  for (const [done, date] of days.entries()) {
    onDay?.(done)
    const { data } = await backendClient
      .rpc('repost_missing_sales_to_gl', { _branch_id: branchId, _from_date: date, _to_date: date })
      .throwOnError()
    for (const { sale_id, status } of data) {
      if (status === 'posted') result[sale_id ? 'sales' : 'deposits']++
      else {
        result.failed++
        result.reason ??= status.replace(/^error: /, '')
      }
    }
  }
  return result
}

export function postedText({ sales, deposits, failed, reason }: Posted): string {
  if (sales + deposits + failed === 0) return 'No missing sales found'
  const posted = [salesText(sales), ...(deposits > 0 ? [plural(deposits, 'cash deposit')] : [])]
  const done = `Reposted ${posted.join(' and ')} to GL`
  return failed ? `${done}, ${count(failed)} failed: ${reason}` : done
}

/** A day in a sentence, for who can't see the calendar. */
export const dayText = (row: DailyBalance): string =>
  `${day(row.trading_date)}, ${money(row.sales_total)}, ${plural(row.sales_count, 'receipt')}, ${row.overall_ok ? 'balanced' : 'needs attention'}`
