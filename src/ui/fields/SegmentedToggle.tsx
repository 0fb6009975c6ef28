import { useId } from 'react'
import { cn } from '@/ui/cn'

interface SegmentedToggleProps<V extends string | number> {
  label?: string
  /** For who doesn't see what it is about. */
  name?: string
  /** As high as what stands beside it in a list's toolbar. */
  size?: 'sm'
  /** What is marked needs somebody. */
  options: readonly { value: V; label: string; marked?: boolean }[]
  value: V
  onChange: (value: V) => void
  className?: string
}

/** A few choices side by side, one of which holds. */
export function SegmentedToggle<V extends string | number>({
  label,
  name,
  size,
  options,
  value,
  onChange,
  className,
}: SegmentedToggleProps<V>) {
  const id = useId()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws its legend into its frame
    <div
      role="group"
      aria-labelledby={label && id}
      aria-label={name}
      className={cn('flex items-center gap-2', className)}
    >
      {label && (
        <span
          id={id}
          className={cn(
            'text-muted-foreground text-xs',
            size !== 'sm' && 'font-medium uppercase tracking-wide',
          )}
        >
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
            className={cn(
              'pressable focus-ring min-w-10 rounded-sm font-medium text-control text-muted-foreground hover:text-foreground',
              'aria-pressed:bg-card aria-pressed:text-foreground aria-pressed:shadow-card till:min-h-control-sm',
              size === 'sm' ? 'min-h-7 px-2.5 pointer-coarse:min-h-9' : 'min-h-8 px-3',
            )}
          >
            {option.label}
            {option.marked && option.value !== value && (
              <span
                aria-hidden
                className="ml-1.5 inline-block size-1.5 rounded-full bg-warning align-middle"
              />
            )}
          </button>
        ))}
      </div>
    </div>
  )
}
