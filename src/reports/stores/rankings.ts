import { count, money, percent } from '@/shared/officeText'
import { type BranchFigures, type BranchToDate, basketValue, profitShare } from './branchFigures'

export interface RankedBranch extends BranchFigures {
  /** Undefined while it isn't known. */
  mtd: number | undefined
}

export interface Ranking {
  title: string
  unit: 'ZAR' | '%' | 'count'
  label: string
  of: (row: RankedBranch) => number | undefined
  write: (value: number | undefined) => string
  /** How many invoices that was: an average of two says little. */
  withInvoices?: true
}

const MTD = {
  unit: 'ZAR',
  label: 'MTD',
  of: (row: RankedBranch) => row.mtd,
  write: money,
} as const

const BASKET = {
  unit: 'ZAR',
  label: 'Avg Basket',
  of: (row: RankedBranch) => basketValue([row]),
  write: money,
} as const

export const TOP: readonly Ranking[] = [
  { title: 'Top 5 Stores — MTD Sales', ...MTD },
  { title: 'Top 5 Stores — Avg Basket Value', ...BASKET },
  {
    title: 'Top 5 Stores — Invoices',
    unit: 'count',
    label: 'Invoices',
    of: (row) => row.orders,
    write: count,
  },
]

export const WARNINGS: readonly Ranking[] = [
  { title: 'Lowest 5 — Avg Basket Value (vs Invoices)', ...BASKET, withInvoices: true },
  { title: 'Lowest 5 — GP %', unit: '%', label: 'GP %', of: (row) => profitShare([row]), write: percent },
  { title: 'Lowest 5 — MTD Sales', ...MTD },
]

export const RANKED = 5

/** Branches with the same value stand in the order of their codes, so none jumps when the page is read again. */
export function rank(rows: readonly RankedBranch[], { of }: Ranking, isLowest = false): RankedBranch[] {
  const sign = isLowest ? 1 : -1
  const value = (row: RankedBranch) => of(row) ?? 0
  return rows
    .toSorted((one, other) => sign * (value(one) - value(other)) || one.code.localeCompare(other.code))
    .slice(0, RANKED)
}

export const withMonth = (
  rows: readonly BranchFigures[],
  toDate: ReadonlyMap<string, BranchToDate> | undefined,
): RankedBranch[] => rows.map((row) => ({ ...row, mtd: toDate && (toDate.get(row.branch_id)?.month ?? 0) }))

/** One that was closed all the time is no warning. */
export const isActive = ({ orders, total }: BranchFigures): boolean => orders > 0 || total > 0
