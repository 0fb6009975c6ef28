import { Check, type LucideIcon, X } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'

interface ChoiceTileProps extends ComponentProps<'button'> {
  isChosen: boolean
  /** What kind of thing it is, shown while it isn't chosen. */
  icon?: LucideIcon
  /** Choosing it takes something away. */
  removes?: boolean
  /** At the right end, such as what the choice costs. */
  aside?: ReactNode
}

/**
 * One thing to choose in a dialog of the till. It acts when the finger is lifted, because these lists are scrolled by
 * finger. Chosen or not, it keeps its size: nothing below it moves.
 */
export function ChoiceTile({ isChosen, icon, removes = false, aside, ...props }: ChoiceTileProps) {
  const { className, children, ...button } = props
  const Icon = isChosen ? (removes ? X : Check) : icon
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      className={cn(
        'pressable focus-ring flex min-h-14 w-full items-center gap-3 rounded-md border-2 px-3 py-2 text-left font-medium text-control',
        isChosen ? 'border-foreground bg-card' : 'border-transparent bg-key hover:bg-key-hover',
        isChosen && removes && 'line-through',
        className,
      )}
      {...button}
    >
      <span
        aria-hidden
        className={cn(
          'grid size-6 shrink-0 place-items-center rounded-full',
          isChosen ? 'bg-foreground text-background' : 'border-2 border-mark text-muted-foreground',
        )}
      >
        {Icon && <Icon className="size-4" />}
      </span>
      <span className="min-w-0 flex-1 break-words leading-5">{children}</span>
      {aside}
    </button>
  )
}
