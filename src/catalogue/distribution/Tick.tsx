import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { CheckMark } from '@/ui/fields/Checkbox'

interface TickProps {
  /** Where no text stands beside it. */
  label?: string
  checked: boolean
  disabled: boolean
  onChange: (checked: boolean) => void
  className?: string
  children?: ReactNode
}

/** Fills its cell, so that a finger needs no aim. Lighter than a `Checkbox`, for hundreds of them scroll by. */
export function Tick({ label, checked, disabled, onChange, className, children }: TickProps) {
  return (
    <label
      className={cn(
        'relative flex size-full items-center gap-3 px-3 has-enabled:cursor-pointer has-enabled:hover:bg-muted/60',
        'outline-2 outline-transparent -outline-offset-2 has-focus-visible:outline-ring has-disabled:opacity-60',
        className,
      )}
    >
      <input
        type="checkbox"
        aria-label={label}
        className="sr-only"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
      />
      <CheckMark checked={checked} />
      {children}
    </label>
  )
}
