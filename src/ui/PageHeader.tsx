import { ChevronLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { cn } from '@/ui/cn'
import { PageHeading } from '@/ui/PageHeading'

type PageHeaderProps = {
  title: string
  /** The list that a record belongs to. It stands before the name and leads back. */
  back?: { to: string; label: string }
  /** One fact, such as the number of rows or the day, on the heading's line. */
  subtitle?: ReactNode
  /** A `State`. */
  state?: ReactNode
  /** At most one of them is the main action, and it stands last. */
  actions?: ReactNode
  className?: string
}

export function PageHeader({ title, back, subtitle, state, actions, className }: PageHeaderProps) {
  return (
    <header className={cn('flex min-h-control shrink-0 flex-wrap items-center gap-x-6 gap-y-2', className)}>
      {/* Its longest word has room, or what stands beside it moves below. */}
      <div className="flex min-w-min flex-1 flex-wrap items-baseline gap-x-3">
        <div className="flex min-w-0 items-baseline gap-x-2 text-xl leading-7">
          {back && (
            <>
              <Link
                to={back.to}
                className="focus-ring rounded-sm text-muted-foreground hover:text-foreground max-sm:touch-area max-sm:-mx-1.5 max-sm:self-center"
              >
                <span className="max-sm:sr-only">{back.label}</span>
                <ChevronLeft aria-hidden className="size-6 sm:hidden" />
              </Link>
              <span aria-hidden className="text-mark max-sm:hidden">
                /
              </span>
            </>
          )}
          <PageHeading className="max-w-[calc(100vw-2rem)] break-words font-semibold tracking-[-0.01em]">
            {title}
          </PageHeading>
        </div>
        {subtitle && <p className="text-muted-foreground tabular-nums">{subtitle}</p>}
        {state}
      </div>
      {actions && (
        <div className="flex max-w-full shrink-0 flex-wrap items-center gap-2 print:hidden">{actions}</div>
      )}
    </header>
  )
}
