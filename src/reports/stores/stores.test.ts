import { expect, it } from 'vitest'
import { totalsOf } from '../output/reportTable'
import { BRANCH_PERFORMANCE, type BranchFigures, CROSS_BRANCH } from './branchFigures'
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
