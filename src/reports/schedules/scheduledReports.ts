import type { Report } from '../report/report'

export interface ScheduledReport {
  key: string
  label: string
  /** What a mail is made of. */
  describe: () => Promise<Report<never>>
}

export const scheduledReportName = (key: string): string =>
  SCHEDULED_REPORTS.find((report) => report.key === key)?.label ?? key

/** What can be sent by the clock, in the order in which it is offered. */
export const SCHEDULED_REPORTS: readonly ScheduledReport[] = [
  {
    key: 'branch-performance-summary',
    label: 'Branch Performance Summary',
    describe: () => import('../stores/branchFigures').then((m) => m.BRANCH_PERFORMANCE),
  },
  {
    key: 'daily-sales',
    label: 'Daily Sales Summary',
    describe: () => import('../sales/monthlyOverview').then((m) => m.MONTHLY_OVERVIEW),
  },
  {
    key: 'weekly-performance',
    label: 'Weekly Performance',
    describe: () => import('../stores/branchFigures').then((m) => m.WEEKLY_PERFORMANCE),
  },
  {
    key: 'monthly-finance',
    label: 'Monthly Finance',
    describe: () => import('../sales/monthlyFinance').then((m) => m.MONTHLY_FINANCE),
  },
  {
    key: 'franchise-league',
    label: 'Franchise League Table',
    describe: () => import('../stores/branchFigures').then((m) => m.CROSS_BRANCH),
  },
  {
    key: 'stock-variance',
    label: 'Stock Variance',
    describe: () => import('../stock/stockVariance').then((m) => m.STOCK_VARIANCE),
  },
  {
    key: 'waiter-performance',
    label: 'Waiter Performance',
    describe: () => import('../staff/people').then((m) => m.STAFF_PERFORMANCE),
  },
  {
    key: 'daily-cashup',
    label: 'Daily Cash-Up Summary',
    describe: () => import('../staff/dailyCashUp').then((m) => m.DAILY_CASHUP),
  },
  {
    key: 'payment-mix',
    label: 'Payment Method Mix',
    describe: () => import('../sales/paymentMix').then((m) => m.PAYMENT_MIX),
  },
  {
    key: 'vat-detail',
    label: 'VAT Detail by Rate',
    describe: () => import('../sales/vatDetail').then((m) => m.VAT_DETAIL),
  },
  {
    key: 'refund-void-reasons',
    label: 'Refund & Void Reasons',
    describe: () => import('../sales/reductions').then((m) => m.REFUND_VOID_REASONS),
  },
  {
    key: 'hourly-sales',
    label: 'Hourly Sales Heatmap',
    describe: () => import('../sales/timeOfDay').then((m) => m.HOURLY_SALES),
  },
  {
    key: 'wastage',
    label: 'Wastage Report',
    describe: () => import('../sales/wastage').then((m) => m.WASTAGE),
  },
  {
    key: 'cashier-variance',
    label: 'Cashier Variance',
    describe: () => import('../staff/cashierVariance').then((m) => m.CASHIER_VARIANCE),
  },
  {
    key: 'slow-dead-stock',
    label: 'Slow & Dead Stock',
    describe: () => import('../stock/slowStock').then((m) => m.SLOW_DEAD_STOCK),
  },
  {
    key: 'loyalty-members',
    label: 'Loyalty Member Growth',
    describe: () => import('../customers/loyalty').then((m) => m.LOYALTY_MEMBERS),
  },
  {
    key: 'audit-trail',
    label: 'Audit Trail',
    describe: () => import('../control/auditTrail').then((m) => m.AUDIT_TRAIL),
  },
]
