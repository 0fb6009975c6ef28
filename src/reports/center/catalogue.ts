import {
  Bike,
  Boxes,
  Building2,
  ChefHat,
  Gift,
  type LucideIcon,
  Percent,
  ReceiptText,
  ShieldCheck,
  UserRoundCheck,
  Users,
  Wallet,
} from 'lucide-react'
import type { ComponentType } from 'react'
import type { CompanyOptionKey } from '@/device/options/companyOptionsRegistry'
import { ofBook, ofStatement } from './ofBook'
import { pageOf } from './pageOf'

/** What a report's screen is told. */
export interface ReportPlace {
  customerId: string
  /** Empty for all branches. */
  branchId: string
  /** Empty where the company has no accounting book. */
  bookId: string
}

export const REPORT_CATEGORIES = {
  sales: { label: 'Sales', icon: ReceiptText },
  inventory: { label: 'Inventory', icon: Boxes },
  staff: { label: 'Staff', icon: UserRoundCheck },
  customers: { label: 'Customers', icon: Users },
  loyalty: { label: 'Loyalty & Marketing', icon: Gift },
  kitchen: { label: 'Kitchen / KDS', icon: ChefHat },
  finance: { label: 'Finance', icon: Wallet },
  tax: { label: 'Tax & VAT', icon: Percent },
  compliance: { label: 'Compliance & Audit', icon: ShieldCheck },
  franchise: { label: 'Franchise / HQ', icon: Building2 },
  delivery: { label: 'Delivery Platforms', icon: Bike },
} satisfies Record<string, { label: string; icon: LucideIcon }>

export interface ReportDefinition {
  /** The report is at `/dashboard?tab=reports&report=<id>`. */
  id: string
  name: string
  description: string
  category: keyof typeof REPORT_CATEGORIES
  /** Without this feature the company has no such report. */
  requiresOption?: CompanyOptionKey
  /** Its figures are those of one accounting book, for whoever keeps it. */
  needsBook?: true
  /** Compares branches, so one branch has no use for it. */
  hqOnly?: true
  /** It can be narrowed to one of them all the same. */
  mayNarrow?: true
  /** Members and their accounts belong to the company, and to no branch of it. */
  ofCompany?: true
  /** Loads the module whose default export is the screen. Without it the report isn't offered. */
  load?: () => Promise<{ default: ComponentType<ReportPlace> }>
}

/** In the order in which they are shown. */
export const REPORT_CATALOGUE: readonly ReportDefinition[] = [
  {
    id: 'monthly-overview',
    name: 'Monthly Overview',
    description:
      'Top-line totals for the period — sales, cash, card, voids, refunds, discounts, VAT and orders.',
    category: 'sales',
    load: () => import('../sales/MonthlyOverviewReport'),
  },
  {
    id: 'sales-summary',
    name: 'Sales Transactions',
    description: 'Line-by-line list of every POS sale with totals.',
    category: 'sales',
    load: () => import('../sales/SalesTransactions'),
  },
  {
    id: 'sales-categories',
    name: 'Sales by Category',
    description: 'Revenue, units, and share per product category.',
    category: 'sales',
    load: () => import('../sales/SalesCategories'),
  },
  {
    id: 'hourly-sales',
    name: 'Hourly Sales Heatmap',
    description: 'Sales totals by hour-of-day × day-of-week.',
    category: 'sales',
    load: () => import('../sales/HourlySales'),
  },
  {
    id: 'daypart',
    name: 'Daypart Analysis',
    description: 'Breakfast, lunch, dinner and late-night trading totals.',
    category: 'sales',
    requiresOption: 'reports.daypart',
    load: pageOf(() => import('../sales/timeOfDay').then((m) => m.DAYPART)),
  },
  {
    id: 'payment-mix',
    name: 'Payment Method Mix',
    description: 'Cash, card, Zapper, Yoco, account and voucher split.',
    category: 'sales',
    load: () => import('../sales/PaymentMixReport'),
  },
  {
    id: 'tender-report',
    name: 'Tender Report',
    description:
      'Per-day tender breakdown (Cash, Card, Zapper, Yoco, EFT, Voucher, Account, Platforms) with split-payment legs. Click a day to see every leg.',
    category: 'sales',
    load: () => import('../sales/TenderReport'),
  },
  {
    id: 'refund-void-reasons',
    name: 'Refund & Void Reasons',
    description: 'Rollup of refund/void counts and amounts per reason code.',
    category: 'sales',
    load: pageOf(() => import('../sales/reductions').then((m) => m.REFUND_VOID_REASONS)),
  },
  {
    id: 'transaction-journal',
    name: 'Transaction Journal',
    description: 'Line-level POS transaction listing with filters.',
    category: 'sales',
    load: () => import('../sales/TransactionJournal'),
  },
  {
    id: 'dvr',
    name: 'Discounts, Voids & Refunds',
    description: 'Audit trail of every reduction event with reasons.',
    category: 'sales',
    load: () => import('../sales/ReductionsReport'),
  },
  {
    id: 'cogs-gp',
    name: 'COGS & Gross Profit',
    description: 'Cost of goods sold and gross profit per product.',
    category: 'sales',
    load: pageOf(() => import('../stock/margin').then((m) => m.COGS_GROSS_PROFIT)),
  },
  {
    id: 'product-performance',
    name: 'Product Performance',
    description: 'Units, revenue, and average price per product.',
    category: 'sales',
    load: pageOf(() => import('../sales/goodsSold').then((m) => m.PRODUCT_PERFORMANCE)),
  },
  {
    id: 'inventory-on-hand',
    name: 'Inventory On-Hand',
    description: 'Current stock levels, value, and movement velocity.',
    category: 'inventory',
    load: () => import('./StockOnHand'),
  },
  {
    id: 'stock-movements',
    name: 'Stock Movements',
    description: 'Receipts, transfers, issues, wastage and adjustments.',
    category: 'inventory',
    load: () => import('../stock/StockMovementsReport'),
  },
  {
    id: 'slow-dead-stock',
    name: 'Slow & Dead Stock',
    description: 'Products with no movement in N days — frees up working capital.',
    category: 'inventory',
    load: () => import('../stock/SlowStockReport'),
  },
  {
    id: 'wastage',
    name: 'Wastage Report',
    description: 'Wastage events by reason, product and value.',
    category: 'inventory',
    load: pageOf(() => import('../sales/wastage').then((m) => m.WASTAGE)),
  },
  {
    id: 'grv-variance',
    name: 'GRV vs PO Variance',
    description: 'Quantity and price variance between purchase orders and receipts.',
    category: 'inventory',
    load: pageOf(() => import('../stock/purchases').then((m) => m.GRV_VARIANCE)),
  },
  {
    id: 'supplier-purchases',
    name: 'Supplier Purchase History',
    description: 'Spend per supplier with GRV count and first/last activity.',
    category: 'inventory',
    load: pageOf(() => import('../stock/purchases').then((m) => m.SUPPLIER_PURCHASES)),
  },
  {
    id: 'inventory-valuation',
    name: 'Inventory Valuation',
    description: 'Stock balance reconciled to the general ledger.',
    category: 'inventory',
    needsBook: true,
    load: ofBook(() => import('@/finance/statements/InventoryValuationReport')),
  },
  {
    id: 'staff-performance',
    name: 'Staff Performance',
    description: 'Sales per staff member with orders, units, tips and avg ticket.',
    category: 'staff',
    load: pageOf(() => import('../staff/people').then((m) => m.STAFF_PERFORMANCE)),
  },
  {
    id: 'attendance-hours',
    name: 'Attendance & Hours Worked',
    description: 'Shifts and hours per staff member from clock-ins.',
    category: 'staff',
    load: pageOf(() => import('../staff/people').then((m) => m.ATTENDANCE)),
  },
  {
    id: 'cashier-variance',
    name: 'Cashier Variance',
    description: 'Declared vs expected cash per closed register session.',
    category: 'staff',
    load: pageOf(() => import('../staff/cashierVariance').then((m) => m.CASHIER_VARIANCE)),
  },
  {
    id: 'sales-per-hour',
    name: 'Sales per Hour',
    description: 'Revenue and order productivity per staff hour worked.',
    category: 'staff',
    load: pageOf(() => import('../sales/staffHours').then((m) => m.SALES_PER_HOUR)),
  },
  {
    id: 'customer-insights',
    name: 'Customer Insights',
    description: 'Loyalty members, frequency and lifetime value.',
    category: 'customers',
    load: () => import('../customers/CustomerInsightsReport'),
  },
  {
    id: 'daily-cashup',
    name: 'Daily Cash-Up Summary',
    description: 'One row per trading day: sales, cash, card, refunds, variance.',
    category: 'finance',
    load: pageOf(() => import('../staff/dailyCashUp').then((m) => m.DAILY_CASHUP)),
  },
  {
    id: 'ar-statements',
    name: 'Customer Credit (AR)',
    description: 'Open account balances, credit limits and available credit.',
    category: 'finance',
    ofCompany: true,
    load: pageOf(() => import('../customers/loyalty').then((m) => m.CUSTOMER_CREDIT)),
  },
  {
    id: 'platform-orders',
    name: 'Delivery Platform Orders',
    description: 'Uber Eats & Mr D order totals, commission and net payout per platform.',
    category: 'delivery',
    requiresOption: 'reports.delivery_platforms',
    load: pageOf(() => import('../platforms/platformOrders').then((m) => m.PLATFORM_ORDERS)),
  },
  {
    id: 'platform-reconciliation',
    name: 'Delivery Platform Reconciliation',
    description:
      'Daily per-platform reconciliation: orders, commission and expected payout to match against platform statements.',
    category: 'delivery',
    requiresOption: 'reports.delivery_platforms',
    load: pageOf(() => import('../platforms/platformOrders').then((m) => m.PLATFORM_RECONCILIATION)),
  },
  {
    id: 'financial-statements',
    name: 'Financial Statements',
    description: 'Trial Balance, Income Statement, Balance Sheet, Cash Flow.',
    category: 'finance',
    needsBook: true,
    load: ofBook(() => import('@/finance/statements/FinancialReportsPage')),
  },
  {
    id: 'aged-receivables',
    name: 'Aged Receivables (Debtors)',
    description: 'Outstanding customer balances by ageing bucket.',
    category: 'finance',
    needsBook: true,
    load: ofBook(() => import('./ageingReports').then((m) => ({ default: m.AgedReceivables }))),
  },
  {
    id: 'aged-payables',
    name: 'Aged Payables (Creditors)',
    description: 'Outstanding supplier balances by ageing bucket.',
    category: 'finance',
    needsBook: true,
    load: ofBook(() => import('./ageingReports').then((m) => ({ default: m.AgedPayables }))),
  },
  {
    id: 'budget-vs-actual',
    name: 'Budget vs Actual',
    description: 'Variance analysis between budgeted and actual GL movement.',
    category: 'finance',
    needsBook: true,
    load: ofStatement(() => import('@/finance/statements/BudgetVsActualReport')),
  },
  {
    id: 'cash-flow-forecast',
    name: 'Cash Flow Forecast',
    description: 'Projected inflows and outflows over the next 90 days.',
    category: 'finance',
    needsBook: true,
    load: ofStatement(() => import('@/finance/statements/CashFlowForecastReport')),
  },
  {
    id: 'dimensional-pl',
    name: 'P&L by Class / Project',
    description: 'Revenue and expenses broken down by tracking dimension.',
    category: 'finance',
    needsBook: true,
    load: ofStatement(() => import('@/finance/statements/DimensionalPlReport')),
  },
  {
    id: 'branch-summary',
    name: 'Branch Performance',
    description: 'Side-by-side trading comparison of every branch.',
    category: 'finance',
    hqOnly: true,
    mayNarrow: true,
    load: () => import('../stores/BranchPerformance'),
  },
  {
    id: 'cross-branch',
    name: 'Cross-Branch Comparison',
    description: 'Benchmark KPIs across multiple branches.',
    category: 'finance',
    hqOnly: true,
    load: () => import('../stores/CrossBranch'),
  },
  {
    id: 'vat-detail',
    name: 'VAT Detail by Rate',
    description: 'Net, VAT and gross split by standard / zero-rated / exempt.',
    category: 'tax',
    load: pageOf(() => import('../sales/vatDetail').then((m) => m.VAT_DETAIL)),
  },
  {
    id: 'vat-returns',
    name: 'VAT Returns',
    description: 'VAT 201 input/output ledger and submission tracking.',
    category: 'tax',
    needsBook: true,
    load: ofBook(() => import('@/finance/vat/VatReturnsPage')),
  },
  {
    id: 'loyalty-members',
    name: 'Loyalty Member Growth',
    description: 'Members per tier, new sign-ups and active members.',
    category: 'loyalty',
    ofCompany: true,
    load: pageOf(() => import('../customers/loyalty').then((m) => m.LOYALTY_MEMBERS)),
  },
  {
    id: 'points-activity',
    name: 'Points Activity',
    description: 'Points earned, redeemed, expired and adjusted per period.',
    category: 'loyalty',
    ofCompany: true,
    load: pageOf(() => import('../customers/loyalty').then((m) => m.POINTS_ACTIVITY)),
  },
  {
    id: 'voucher-redemptions',
    name: 'Voucher Redemptions',
    description: 'Every voucher used: code, value, discount and patron.',
    category: 'loyalty',
    load: pageOf(() => import('../sales/vouchersUsed').then((m) => m.VOUCHER_REDEMPTIONS)),
  },
  {
    id: 'kds-prep-times',
    name: 'KDS Prep Times',
    description: 'Average and P95 prep time per kitchen station.',
    category: 'kitchen',
    requiresOption: 'reports.kds',
    load: pageOf(() => import('../kitchen/kitchenReports').then((m) => m.KDS_PREP_TIMES)),
  },
  {
    id: 'kds-station-load',
    name: 'KDS Station Load',
    description: 'Ticket counts by hour and status for capacity planning.',
    category: 'kitchen',
    requiresOption: 'reports.kds',
    load: pageOf(() => import('../kitchen/kitchenReports').then((m) => m.KDS_STATION_LOAD)),
  },
  {
    id: 'audit-trail',
    name: 'Audit Trail',
    description: 'Every system action: who did what, when and where.',
    category: 'compliance',
    load: () => import('../control/AuditTrailReport'),
  },
  {
    id: 'manager-overrides',
    name: 'Manager Overrides & Approvals',
    description: 'Approval requests, overrides and their outcomes.',
    category: 'compliance',
    load: () => import('../control/ManagerOverrides'),
  },
  {
    id: 'price-change-history',
    name: 'Price Change History',
    description: 'Audit of product price, cost and sale-price changes.',
    category: 'compliance',
    load: () => import('../control/PriceChangesReport'),
  },
  {
    id: 'cross-branch-pl',
    name: 'Cross-Branch P&L',
    description: 'Side-by-side gross sales, refunds, net and avg ticket per branch.',
    category: 'franchise',
    hqOnly: true,
    load: pageOf(() => import('../stores/branchFigures').then((m) => m.CROSS_BRANCH_PL)),
  },
  {
    id: 'royalty-calculations',
    name: 'Royalty Calculations',
    description: 'Franchise royalty runs with gross sales, royalty and rate.',
    category: 'franchise',
    hqOnly: true,
    load: pageOf(() => import('../stores/royalties').then((m) => m.ROYALTY_CALCULATIONS)),
  },
]
