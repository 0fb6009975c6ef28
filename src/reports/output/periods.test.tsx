import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PeriodControls } from './PeriodControls'
import { PeriodPresetPicker } from './PeriodPresetPicker'
import { periodPresetRange } from './periodPresets'
import { resolvePeriodPreset, usePeriod } from './usePeriod'

beforeEach(() => vi.useFakeTimers({ now: new Date(2025, 2, 31, 9), toFake: ['Date'] }))
afterEach(() => vi.useRealTimers())

const on = (year: number, month: number, day: number) => new Date(year, month - 1, day, 23, 59)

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
  expect(periodPresetRange('toString')).toBeUndefined()
  expect(resolvePeriodPreset('custom', '', '2025-03-05')).toMatchObject({
    from: '2025-03-02',
    to: '2025-03-05',
  })
})

function Report({ asked }: { asked: (from: string, to: string) => void }) {
  const { key, from, to, label, set } = usePeriod('7d')
  asked(from, to)
  return (
    <>
      <PeriodControls value={key} from={from} to={to} onChange={set} />
      <output>{label}</output>
      <button type="button" onClick={() => set('custom', from, to)}>
        Custom
      </button>
      <button type="button" onClick={() => set('today', '2025-03-31', '2025-03-31')}>
        Today
      </button>
    </>
  )
}

it('reads a report for whole days only, and keeps the days that were typed', () => {
  const asked = vi.fn()
  render(<Report asked={asked} />)
  expect(screen.getByRole('status')).toHaveTextContent('25/03/25 – 31/03/25')
  fireEvent.click(screen.getByText('Custom'))
  const from = screen.getByLabelText('From')
  expect(from).toHaveValue('2025-03-25')

  asked.mockClear()
  fireEvent.change(from, { target: { value: '2025-01-0' } })
  expect(from).toHaveValue('2025-01-0')
  expect(asked).not.toHaveBeenCalled()
  fireEvent.change(from, { target: { value: '2025-01-05' } })
  expect(asked).toHaveBeenLastCalledWith('2025-01-05', '2025-03-31')

  fireEvent.click(screen.getByText('Today'))
  fireEvent.click(screen.getByText('Custom'))
  expect(screen.getByLabelText('From')).toHaveValue('2025-01-05')
  fireEvent.change(screen.getByLabelText('From'), { target: { value: '' } })
  expect(asked).toHaveBeenLastCalledWith('2025-03-02', '2025-03-31')
  expect(screen.getByLabelText('From')).toHaveValue('')
})

it('recognises a preset by its days, and never hands on half a period', () => {
  const onChange = vi.fn()
  const { rerender } = render(<PeriodPresetPicker from="2025-03-31" to="2025-03-31" onChange={onChange} />)
  // It is a Monday, so the week so far is the same day.
  expect(screen.getByLabelText('Period')).toHaveTextContent('Today')
  rerender(<PeriodPresetPicker from="2025-03-04" to="2025-03-31" onChange={onChange} />)
  expect(screen.getByLabelText('Period')).toHaveTextContent('Custom range')

  const to = screen.getByLabelText('To')
  fireEvent.change(to, { target: { value: '' } })
  expect(onChange).not.toHaveBeenCalled()
  fireEvent.change(to, { target: { value: '2025-03-20' } })
  expect(onChange).toHaveBeenCalledWith('2025-03-04', '2025-03-20')
})
