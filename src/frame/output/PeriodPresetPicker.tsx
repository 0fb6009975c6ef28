import { CalendarRange } from 'lucide-react'
import { useId } from 'react'
import { day } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { Select } from '@/ui/fields/Select'
import { PeriodDay } from './PeriodDay'
import { PERIOD_PRESETS, periodPresetRange } from './periodPresets'

interface PeriodPresetPickerProps {
  from: string
  to: string
  onChange: (from: string, to: string) => void
  label?: string
  className?: string
  compact?: boolean
}

const CUSTOM = 'custom'
const OPTIONS = [...PERIOD_PRESETS, { value: CUSTOM, label: 'Custom range' }]

function presetOf(from: string, to: string): string {
  const known = PERIOD_PRESETS.find(({ value }) => {
    const range = periodPresetRange(value)
    return range.from === from && range.to === to
  })
  return known?.value ?? CUSTOM
}

/** The period of the books' reports: a preset, or two days. */
export function PeriodPresetPicker(props: PeriodPresetPickerProps) {
  const { from, to, onChange, label = 'Period', className, compact = false } = props
  const id = useId()
  return (
    <div
      className={cn('flex flex-wrap items-center gap-2 print:hidden', className)}
      data-printed={`${label}: ${day(from)} to ${day(to)}`}
    >
      <label htmlFor={id} className="flex items-center gap-1.5 text-muted-foreground">
        <CalendarRange aria-hidden className="size-4" /> {label}
      </label>
      <Select
        id={id}
        options={OPTIONS}
        value={presetOf(from, to)}
        onValueChange={(key) => {
          const range = periodPresetRange(key)
          if (range) onChange(range.from, range.to)
        }}
        className={cn('w-60', compact && 'h-control-sm sm:w-54')}
      />
      <PeriodDay label="From" value={from} onChange={(day) => onChange(day, to)} />
      <PeriodDay label="To" value={to} onChange={(day) => onChange(from, day)} />
    </div>
  )
}
