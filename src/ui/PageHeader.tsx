import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { PageHeading } from '@/ui/PageHeading'

type PageHeaderProps = {
  title: string
  subtitle?: string
  icon?: ReactNode
  actions?: ReactNode
  eyebrow?: string
  accent?: 'default' | 'alert' | 'none'
  className?: string
}

const ACCENTS = {
  default: 'from-success to-info',
  alert: 'from-warning to-destructive',
}

export function PageHeader(props: PageHeaderProps) {
  const { title, subtitle, icon, actions, eyebrow, accent = 'default', className } = props
  return (
    <header
      className={cn(
        'relative flex flex-col gap-3 sm:flex-row sm:items-center sm:justify-between',
        accent !== 'none' && 'pl-4',
        className,
      )}
    >
      {accent !== 'none' && (
        <span
          aria-hidden="true"
          className={cn('absolute inset-y-0 left-0 w-1 rounded-full bg-linear-to-b', ACCENTS[accent])}
        />
      )}
      <div className="flex min-w-0 items-center gap-3">
        {icon && (
          <span className="flex size-10 shrink-0 items-center justify-center rounded-md bg-primary/10 text-primary [&_svg]:size-5">
            {icon}
          </span>
        )}
        <div className="min-w-0">
          {eyebrow && (
            <p className="font-mono text-muted-foreground text-xs uppercase tracking-widest">{eyebrow}</p>
          )}
          <PageHeading className="text-balance font-heading font-semibold text-xl leading-7">
            {title}
          </PageHeading>
          {subtitle && <p className="text-pretty text-muted-foreground">{subtitle}</p>}
        </div>
      </div>
      {actions && <div className="flex shrink-0 flex-wrap items-center gap-2">{actions}</div>}
    </header>
  )
}
