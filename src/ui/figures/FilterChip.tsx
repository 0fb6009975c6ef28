import { ChevronDown, X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

type FilterChipProps = ComponentProps<'button'> & {
  label: string
  value: string
  /** Without it the chip always has a value, as a report's period does. */
  onRemove?: () => void
}

/** What a list or a report is narrowed to. A click changes it. */
export function FilterChip({ label, value, onRemove, className, ...props }: FilterChipProps) {
  return (
    <span
      data-printed={`${label}: ${value}`}
      className={cn(
        'inline-flex h-control-sm min-w-0 items-stretch rounded-md border text-control hover:bg-muted print:hidden',
        className,
      )}
    >
      <button
        type="button"
        className="focus-ring flex min-w-0 items-center gap-1.5 rounded-md px-2.5"
        {...props}
      >
        <span className="text-muted-foreground max-sm:sr-only">{label}</span>
        <span className="truncate font-medium">{value}</span>
        {!onRemove && <ChevronDown aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />}
      </button>
      {onRemove && (
        <button
          type="button"
          aria-label={`Remove ${label}`}
          onClick={onRemove}
          className="focus-ring -ml-1.5 rounded-md px-2 text-muted-foreground hover:text-foreground"
        >
          <X aria-hidden className="size-3.5" />
        </button>
      )}
    </span>
  )
}
