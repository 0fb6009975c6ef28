/*
 * Checks the periods from three sides: the dates each preset yields, the picker that recognises a
 * preset by its dates, and the hook that reads a report's dates from its address. The clock stands
 * still on Monday 31 March 2025, which the tests of the picker and the hook rely on; the table of
 * presets passes its own reference days.
 */
import { fireEvent, render, renderHook, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useReportPeriod } from '@/reports/report/useReportPeriod'
import { PeriodPresetPicker } from './PeriodPresetPicker'
import { periodPresetRange } from './periodPresets'

// Only `Date` is faked; real timers keep running for whatever waits on them.
beforeEach(() => vi.useFakeTimers({ now: new Date(2025, 2, 31, 9), toFake: ['Date'] }))
afterEach(() => vi.useRealTimers())

/**
 * Takes months from 1, and a time just before midnight, to show that the time of day doesn't move
 * a period.
 */
const on = (year: number, month: number, day: number) => new Date(year, month - 1, day, 23, 59)

// The cases sit on edges: days before and on 1 March, a leap year's 29 February, the last day of a
// long month and the first day of a year.
it.each([
  ['this-fy', on(2025, 1, 15), '2024-03-01', '2025-01-15'],
  ['last-fy', on(2025, 1, 15), '2023-03-01', '2024-02-29'],
  ['last-fy', on(2025, 3, 1), '2024-03-01', '2025-02-28'],
  // A Sunday ends its week.
  ['this-week', on(2025, 3, 9), '2025-03-03', '2025-03-09'],
  ['last-week', on(2025, 3, 9), '2025-02-24', '2025-03-02'],
  ['last-month', on(2025, 3, 31), '2025-02-01', '2025-02-28'],
  ['last-quarter', on(2025, 1, 15), '2024-10-01', '2024-12-31'],
  ['qtd', on(2025, 6, 30), '2025-04-01', '2025-06-30'],
  ['ytd', on(2025, 1, 1), '2025-01-01', '2025-01-01'],
  ['last-7', on(2024, 3, 3), '2024-02-26', '2024-03-03'],
  ['last-30', on(2025, 3, 31), '2025-03-02', '2025-03-31'],
])('knows what %s means on %s', (key, reference, from, to) => {
  expect(periodPresetRange(key, reference)).toEqual({ from, to })
})

it('has no days for a preset that there is not', () => {
  expect(periodPresetRange('custom')).toBeUndefined()
  // Each object inherits this name, so a plain lookup would find something.
  expect(periodPresetRange('toString')).toBeUndefined()
})

it('recognises a preset by its days, and never hands on half a period', () => {
  const onChange = vi.fn()
  const { rerender } = render(<PeriodPresetPicker from="2025-03-31" to="2025-03-31" onChange={onChange} />)
  // It is a Monday, so the week so far is the same day.
  expect(screen.getByLabelText('Period')).toHaveTextContent('Today')
  // 4 to 31 March is 28 days, which matches no preset.
  rerender(<PeriodPresetPicker from="2025-03-04" to="2025-03-31" onChange={onChange} />)
  expect(screen.getByLabelText('Period')).toHaveTextContent('Custom range')

  const to = screen.getByLabelText('To')
  // The field has to keep what was typed so far, while `onChange` stays silent until the day is
  // whole.
  for (const half of ['', '2025-03-']) {
    fireEvent.change(to, { target: { value: half } })
    expect(to).toHaveValue(half)
  }
  expect(onChange).not.toHaveBeenCalled()
  fireEvent.change(to, { target: { value: '2025-03-20' } })
  // The untouched start is handed on together with the new end.
  expect(onChange).toHaveBeenCalledWith('2025-03-04', '2025-03-20')
})

// A single `date` serves as both ends. In the last case 30 February doesn't exist and "2025-03"
// has no day, so the hook falls back to its preset: the 7 days up to 31 March, from the 25th.
it.each([
  ['?from=2025-01-05&to=2025-02-01', '2025-01-05', '2025-02-01'],
  ['?date=2025-02-03', '2025-02-03', '2025-02-03'],
  ['?from=2025-02-30&to=2025-03', '2025-03-25', '2025-03-31'],
])('reads the days of a report from its address, unless they are none: %s', (address, from, to) => {
  const { result } = renderHook(() => useReportPeriod('last-7'), {
    wrapper: ({ children }) => <MemoryRouter initialEntries={[address]}>{children}</MemoryRouter>,
  })
  expect(result.current).toMatchObject({ from, to })
})
