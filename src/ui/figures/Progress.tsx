import { Progress as Primitive } from 'radix-ui'
import { cn } from '@/ui/cn'

export interface ProgressProps {
  /** What is in progress, for those who can't see the bar. */
  label: string
  /** Null: under way, no telling how far. */
  value: number | null
  max?: number
  className?: string
}

export function Progress({ label, value, max = 100, className }: ProgressProps) {
  const part = value === null || max <= 0 ? null : Math.min(1, Math.max(0, value / max))
  return (
    <Primitive.Root
      aria-label={label}
      value={part === null ? null : part * 100}
      className={cn('h-2 w-full overflow-hidden rounded-full bg-secondary', className)}
    >
      <Primitive.Indicator
        className={cn(
          'h-full origin-left rounded-full bg-drawn',
          part === null ? 'w-1/3 animate-pulse' : 'transition-[width] duration-100',
        )}
        style={part === null ? undefined : { width: `${part * 100}%` }}
      />
    </Primitive.Root>
  )
}
