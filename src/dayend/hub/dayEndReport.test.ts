/*
 * Checks the day-end report without printing it: the finished HTML is searched for pieces of text,
 * and the choice of shifts and the colour of a variance are tested as plain functions.
 */
import { expect, it } from 'vitest'
import { dayEndReportPage, type ReportedDay, shiftsOfDayEnd, varianceTone } from './dayEndReport'

/**
 * No closure, a branch name with markup in it and a terminal without a label, whose id must be cut
 * to eight characters. The second test adds its closure to this.
 */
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

it('names the missed days that were closed too, and all that leads from cash sales to the cash expected', () => {
  const covered_dates = ['2026-11-18', '2026-11-19']
  // The sum behind it: 500 + 1000 + 800 = 2300, but 2225 are expected, so 75 must have left the
  // drawer.
  const closure = {
    id: 'c',
    branch_id: 'b',
    variance: -60,
    covered_dates,
    ...{ opening_float: 500, cash_sales: 1000, other_days_cash: 800, cash_expected: 2225 },
    notes: '<i>',
  }
  const page = dayEndReportPage({ ...day, closure, shifts: [] })
  for (const part of [
    '2026-11-18 · 2026-11-19',
    'R 800.00',
    // A supplier was paid from the drawer.
    'R -75.00',
    '"label bad">R -60.00',
    '&lt;i&gt;',
    'No terminal shift',
  ])
    expect(page).toContain(part)
})

it('lists the drawers that the day end has banked, and who was left out of it', () => {
  const shift = (id: string, trading_date: string, day_end_id: string | null, closure_status = 'closed') => ({
    ...{ id, trading_date, day_end_id, closure_status },
  })
  const shifts = [
    shift('banked', '2026-11-20', 'friday'),
    shift('left out the day before', '2026-11-19', 'friday'),
    shift('left out', '2026-11-20', null, 'skipped_offline'),
    shift('counted after the close', '2026-11-20', null),
    shift('and banked since', '2026-11-20', 'saturday'),
  ]
  const listed = (closureId: string | null) =>
    shiftsOfDayEnd(shifts, '2026-11-20', closureId).map(({ id }) => id)
  expect(listed('friday')).toEqual(['banked', 'left out the day before', 'left out'])
  // No shift carries this id, so the date alone decides, and four of the five have it.
  expect(listed('of an earlier release')).toHaveLength(4)
})

it('tells a rounding from a difference that somebody has to explain', () => {
  // The limit of 50 itself already counts as bad, and a missing variance as none.
  expect([-0.004, -12, 50, null].map(varianceTone)).toEqual(['ok', 'warn', 'bad', 'ok'])
})
