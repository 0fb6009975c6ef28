import { useState } from 'react'
import { day } from '@/shared/officeText'
import { Select } from '@/ui/Select'
import { PeriodDay } from './PeriodDay'
import { type PeriodPreset, REPORT_PERIODS, resolvePeriodPreset } from './usePeriod'

interface PeriodControlsProps {
  value: PeriodPreset
  from: string
  to: string
  onChange: (key: PeriodPreset, from: string, to: string) => void
}

/** Chooses the days that a report covers. */
export function PeriodControls({ value, from, to, onChange }: PeriodControlsProps) {
  // They outlast other presets: whoever comes back to "Custom" finds the dates that he left there.
  const [days, setDays] = useState({ from, to })

  function choose(key: PeriodPreset, own = days) {
    const period = resolvePeriodPreset(key, own.from, own.to)
    onChange(key, period.from, period.to)
  }

  const edit = (end: 'from' | 'to') => (day: string) => {
    const next = { ...days, [end]: day }
    setDays(next)
    choose('custom', next)
  }

  return (
    <div
      className="flex flex-wrap items-center gap-2 print:hidden"
      data-printed={`Period: ${day(from)} to ${day(to)}`}
    >
      <Select
        aria-label="Period"
        options={REPORT_PERIODS}
        value={value}
        onValueChange={(key) => choose(key)}
        className="h-control-sm w-40 max-sm:w-48"
      />
      {value === 'custom' && (
        <>
          <PeriodDay label="From" value={days.from} onChange={edit('from')} mayBeEmpty />
          <PeriodDay label="To" value={days.to} onChange={edit('to')} mayBeEmpty />
        </>
      )}
    </div>
  )
}
