import { useId, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { DateField } from '@/ui/fields/DateField'

interface PeriodDayProps {
  label: string
  value: string
  onChange: (day: string) => void
  /** Whether an emptied field says something, too. */
  mayBeEmpty?: boolean
  className?: string
}

/** One end of a period. It speaks up for whole days only: a report would read another period at every key. */
export function PeriodDay({ label, value, onChange, mayBeEmpty = false, className }: PeriodDayProps) {
  const id = useId()
  const field = useRef<HTMLInputElement>(null)
  const [isHalf, setHalf] = useState(false)

  function change(day: string) {
    const isEmpty = field.current?.value.trim() === ''
    const counts = day !== '' || (isEmpty && mayBeEmpty)
    setHalf(!counts)
    if (counts) onChange(day)
  }

  return (
    <span className="flex items-center gap-2">
      <label htmlFor={id} className="text-muted-foreground">
        {label}
      </label>
      <DateField
        id={id}
        ref={field}
        value={isHalf ? '' : value}
        onValueChange={change}
        onBlur={() => setHalf(false)}
        className={cn('w-40 max-sm:w-44', className)}
      />
    </span>
  )
}
