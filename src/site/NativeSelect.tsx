import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'
import { fieldClasses } from '@/ui/fields/Input'

/**
 * A phone's own list: nothing else is as easy to scroll with a thumb. The field itself is ours, for Safari draws it grey, as
 * if nothing could be chosen.
 */
export const NativeSelect = ({ className, ...props }: ComponentProps<'select'>) => (
  <span className="relative block">
    <select className={cn(fieldClasses, 'appearance-none bg-card! pr-9', className)} {...props} />
    <span
      aria-hidden
      className="pointer-events-none absolute top-1/2 right-4 size-2 -translate-y-3/4 rotate-45 border-muted-foreground border-r-2 border-b-2"
    />
  </span>
)
