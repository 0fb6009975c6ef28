import { expect, it } from 'vitest'
import { totalsOf } from '@/frame/output/reportTable'
import { BRANCH_PERFORMANCE, type BranchFigures, CROSS_BRANCH } from './branchFigures'
import { branchCsv } from './branchFile'
import { isActive, type RankedBranch, rank, TOP, WARNINGS } from './rankings'

const branch = (code: string, more: Partial<BranchFigures> = {}): RankedBranch => ({
  branch_id: code,
  branch: `Store ${code}`,
  code,
  orders: 1,
  total: 100,
  discounts: 0,
  refunds: 0,
  items: 1,
  net: 100,
  cost: 50,
  health: null,
  mtd: 0,
  ...more,
})

it('weighs branches by what they sell, in totals too', () => {
  const rows = [
    branch('A', { total: 100, net: 100, cost: 40, refunds: 0, orders: 1 }),
    branch('B', { total: 900, net: 900, cost: 720, refunds: 250, orders: 9, discounts: 0 }),
  ]
  const totals = totalsOf(BRANCH_PERFORMANCE.columns, rows)
  expect(totals.get('gp_pct')).toBeCloseTo(24)
  expect(totals.get('basket_value')).toBe(100)
  expect(totalsOf(CROSS_BRANCH.columns, rows).get('refund_rate')).toBe(20)
  expect(
    totalsOf(BRANCH_PERFORMANCE.columns, [branch('C', { total: 0, net: 0, cost: 0, orders: 0 })]),
  ).toEqual(new Map(BRANCH_PERFORMANCE.columns.slice(2).map(({ key }) => [key, key === 'items' ? 1 : 0])))
})

it('ranks five branches, by their codes where they are equal, and warns of none that was closed', () => {
  const closed = branch('Z', { orders: 0, total: 0 })
  const rows = ['F', 'B', 'E', 'A', 'D', 'C'].map((code) => branch(code, { orders: code === 'E' ? 9 : 1 }))
  const codes = (ranked: readonly RankedBranch[]) => ranked.map(({ code }) => code).join('')
  expect(codes(rank([closed, ...rows], TOP[2]!))).toBe('EABCD')
  expect(codes(rank([closed, ...rows].filter(isActive), WARNINGS[0]!, true))).toBe('EABCD')
})

it('writes branches with their total, and their categories below', () => {
  const rows = [
    branch('A', { total: 100, cost: 40 }),
    branch('B', { total: 900, net: 900, cost: 720, orders: 9 }),
  ]
  const food = {
    branch_id: 'A',
    branch: 'Store A',
    category: 'Food',
    items: 2.5,
    total: 100,
    net: 100,
    cost: 40,
  }
  const columns = BRANCH_PERFORMANCE.columns.filter(({ key }) =>
    ['branch', 'code', 'total', 'gp_pct', 'orders'].includes(key),
  )
  expect(branchCsv(columns, rows, [food]).trimEnd().split('\n')).toEqual([
    'Branch,Code,Total Sold (R),GP %,Invoices',
    'Store A,A,100.00,60.00,1',
    'Store B,B,900.00,20.00,9',
    'TOTAL,,1000.00,24.00,10',
    '',
    'Category Breakdown',
    'Branch,Category,Items Sold,Total Sold (R),GP Value (R),GP %',
    'Store A,Food,2.50,100.00,60.00,60.00',
  ])
})
