import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

/** What waits for the user stands at the page's foot: unsaved changes, marked rows. On phones it covers the shortcuts. */
export function FootBar({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      role="status"
      data-foot-bar
      className={cn(
        'sticky bottom-0 z-40 mt-auto flex min-h-14 shrink-0 items-center gap-2 border-t bg-card px-4 lg:px-6',
        'max-sm:fixed max-sm:inset-x-0',
        className,
      )}
      {...props}
    />
  )
}
