import { expect, it } from 'vitest'
import { suggestFiscalPeriod } from './fiscalPeriods'

it.each([
  [undefined, 'FY2026/2027', '2026-03-01', '2027-02-28'],
  [['2026-03-01', '2027-02-28'], 'FY2027/2028', '2027-03-01', '2028-02-29'],
  [['2026-01-01', '2026-12-31'], 'FY2027/2027', '2027-01-01', '2027-12-31'],
  [['2027-03-01', '2028-02-28'], 'FY2028/2029', '2028-02-29', '2029-02-28'],
  [['2026-12-01', '2026-12-31'], 'January 2027', '2027-01-01', '2027-01-31'],
  [['2027-01-01', '2027-01-31'], 'February 2027', '2027-02-01', '2027-02-28'],
  [['2026-09-01', '2026-11-30'], 'December 2026 to February 2027', '2026-12-01', '2027-02-28'],
])('after %s suggests %s', (days, name, start, end) => {
  const latest = days && { start_date: days[0]!, end_date: days[1]! }
  expect(suggestFiscalPeriod(latest, '2026-07-01')).toEqual({ name, start_date: start, end_date: end })
})
