import { backendClient } from '@/core/backendClient'
import { tabPath } from '@/frame/tabs/officePage'
import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'

interface Sums {
  total: number
  count: number
}

interface HourSums extends Sums {
  /** False for the day before. */
  is_today: boolean
  /** Above 23 in a night that goes on past midnight. */
  hour: number
}

/** Today at a branch, read at one moment. */
export interface BranchFigures {
  trading_date: TradingDate
  /** After midnight, while the night goes on, the day after it. A backend of an earlier release doesn't say it. */
  until?: TradingDate
  sales: Sums
  /** Yesterday up to the same hour. */
  before: Sums
  refunds: Sums
  /** Of the drawers that were closed today: one that is over makes up for none that is short. */
  cash_variance: number
  low_stock: number
  open_registers: number
  staff_on_shift: number
  open_tabs: number
  deliveries: number
  /** Goods that have arrived and aren't booked yet. */
  receipts: number
  hours: HourSums[]
  top_sellers: { name: string; quantity: number; total: number }[]
}

export async function readBranchFigures(branchId: string): Promise<BranchFigures> {
  const { data } = await backendClient.rpc('branch_figures', { _branch_id: branchId }).throwOnError()
  return data as unknown as BranchFigures
}

const FIRST_HOUR = 6
const LAST_HOUR = 23

/**
 * The hours in which shops trade, the same every day, so that the picture can be read at a glance. Those of a night stand beside them
 * where there are any: before them, or after them while it goes on.
 */
export function hoursOf({ hours }: Pick<BranchFigures, 'hours'>) {
  const find = (hour: number, isToday: boolean) =>
    hours.find((each) => each.hour === hour && each.is_today === isToday)
  const known = hours.map(({ hour }) => hour)
  const last = Math.max(LAST_HOUR, ...known)
  const first = last > LAST_HOUR ? FIRST_HOUR : Math.min(FIRST_HOUR, ...known)
  return Array.from({ length: last - first + 1 }, (_, place) => {
    const hour = first + place
    const today = find(hour, true)
    return {
      label: `${hour % 24}h`,
      now: today?.total ?? 0,
      orders: today?.count ?? 0,
      before: find(hour, false)?.total ?? 0,
    }
  })
}

/** The hour with the most sales, the earlier of two that are alike. */
export function peakHour(figures: Pick<BranchFigures, 'hours'>): string {
  let peak = { label: '—', orders: 0 }
  for (const hour of hoursOf(figures)) if (hour.orders > peak.orders) peak = hour
  return peak.label
}

/** More than this in a day has a reason that somebody should know. */
export const CASH_TOLERANCE = 50
export const MANY_REFUNDS = 5
export const MANY_LOW = 10

/** A report of the day whose figures led to it. */
export const reportPath = (
  report: string,
  { trading_date, until = trading_date }: Pick<BranchFigures, 'trading_date' | 'until'>,
): string => `${tabPath('reports')}&report=${report}&from=${trading_date}&to=${until}`

export interface ActionItem {
  needs?: 'now' | 'soon'
  title: string
  detail: string
  action: string
  path: string
}

/** What somebody has to see to, the most urgent first. */
export function actionItems(figures: BranchFigures): ActionItem[] {
  const { cash_variance, low_stock, receipts, deliveries, refunds, open_registers } = figures
  const items: (ActionItem | false)[] = [
    cash_variance > CASH_TOLERANCE && {
      needs: 'now',
      title: 'Cash variance above tolerance',
      detail: `${money(cash_variance)} unexplained on closed shifts today.`,
      action: 'Investigate',
      path: reportPath('cashier-variance', figures),
    },
    low_stock > 0 && {
      needs: 'soon',
      title: `${counted(low_stock, 'item')} at/below reorder level`,
      detail: 'Generate a purchase order to replenish.',
      action: 'Reorder',
      path: tabPath('reorder-levels'),
    },
    receipts > 0 && {
      title: counted(receipts, 'pending goods receipt'),
      detail: 'Stock awaiting verification and capture.',
      action: 'Open GRVs',
      path: tabPath('grv'),
    },
    deliveries > 0 && {
      title: counted(deliveries, 'active delivery order'),
      detail: 'Orders preparing or awaiting dispatch.',
      action: 'View queue',
      path: tabPath('deliveries'),
    },
    refunds.count > MANY_REFUNDS && {
      needs: 'soon',
      title: `${refunds.count} refunds today`,
      detail: `${money(refunds.total)} returned to customers.`,
      action: 'Review reasons',
      path: reportPath('refund-void-reasons', figures),
    },
    open_registers === 0 && {
      needs: 'soon',
      title: 'No open registers',
      detail: 'Open a cash register to start trading.',
      action: 'Open shift',
      path: tabPath('cashup'),
    },
  ]
  return items.filter((item) => item !== false)
}
