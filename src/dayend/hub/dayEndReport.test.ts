import { expect, it } from 'vitest'
import { dayEndReportPage, type ReportedDay, varianceTone } from './dayEndReport'

const day: ReportedDay = {
  branchName: 'Sea <b>Point</b>',
  tradingDate: '2026-11-20',
  closure: null,
  closedBy: null,
  shifts: [{ terminal_id: '0123456789', cash_counted: 1500 }],
}

it('prints a day that nobody has closed as one, and text as text', () => {
  const page = dayEndReportPage(day)
  for (const part of [
    'branch day-end NOT run',
    'Z-Reads (1)',
    '01234567<',
    'R 1500.00',
    'Sea &lt;b&gt;Point',
  ])
    expect(page).toContain(part)
  expect(page).not.toContain('Covered Trading Dates')
})

it('names the missed days that were closed too, and the cash of other days', () => {
  const covered_dates = ['2026-11-18', '2026-11-19']
  const closure = {
    id: 'c',
    branch_id: 'b',
    variance: -60,
    covered_dates,
    other_days_cash: 800,
    notes: '<i>',
  }
  const page = dayEndReportPage({ ...day, closure, shifts: [] })
  for (const part of [
    '2026-11-18 · 2026-11-19',
    'R 800.00',
    '"label bad">R -60.00',
    '&lt;i&gt;',
    'No terminal shift',
  ])
    expect(page).toContain(part)
})

it('tells a rounding from a difference that somebody has to explain', () => {
  expect([-0.004, -12, 50, null].map(varianceTone)).toEqual(['ok', 'warn', 'bad', 'ok'])
})
