import { type ComponentProps, use } from 'react'
import { cn } from '@/ui/cn'
import { Ground, WIDE_CARD } from '@/ui/ground'

/** What stands under the heading of a record that has the page to itself. */
export function RecordBody({ className, children, ...props }: ComponentProps<'div'>) {
  const isCard = use(Ground) === 'page'
  return (
    <div className={cn(isCard ? [WIDE_CARD, 'px-4 sm:px-6'] : 'border-t', className)} {...props}>
      <Ground value="card">{children}</Ground>
    </div>
  )
}
