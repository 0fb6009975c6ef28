import { useId } from 'react'
import { cn } from '@/ui/cn'

interface SegmentedToggleProps<V extends string | number> {
  label?: string
  options: readonly { value: V; label: string }[]
  value: V
  onChange: (value: V) => void
  className?: string
}

/** A few choices side by side, one of which holds. */
export function SegmentedToggle<V extends string | number>({
  label,
  options,
  value,
  onChange,
  className,
}: SegmentedToggleProps<V>) {
  const id = useId()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws its legend into its frame
    <div role="group" aria-labelledby={label && id} className={cn('flex items-center gap-2', className)}>
      {label && (
        <span id={id} className="font-medium text-muted-foreground text-xs uppercase tracking-wide">
          {label}
        </span>
      )}
      <div className="flex rounded-md bg-muted p-0.5">
        {options.map((option) => (
          <button
            key={option.value}
            type="button"
            aria-pressed={option.value === value}
            onClick={() => onChange(option.value)}
            className="pressable focus-ring min-h-8 min-w-10 rounded-sm px-3 font-medium text-control text-muted-foreground hover:text-foreground aria-pressed:bg-card aria-pressed:text-foreground aria-pressed:shadow-card till:min-h-control-sm"
          >
            {option.label}
          </button>
        ))}
      </div>
    </div>
  )
}
