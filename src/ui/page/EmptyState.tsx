import { Inbox, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

type EmptyStateProps = {
  icon?: LucideIcon
  title: string
  description?: string
  checklist?: readonly string[]
  steps?: readonly string[]
  action?: { label: string; onClick: () => void }
  children?: ReactNode
  className?: string
}

/** Says what would stand here and offers the first step. */
export function EmptyState(props: EmptyStateProps) {
  const { icon: Icon = Inbox, title, description, checklist, steps, action, children, className } = props
  const list = checklist ?? steps ?? []
  return (
    <div className={cn('flex flex-col items-center px-6 py-12 text-center', className)}>
      <div className="mb-4 flex size-14 items-center justify-center rounded-lg bg-muted text-muted-foreground">
        <Icon className="size-7" strokeWidth={1.5} aria-hidden="true" />
      </div>
      <h3 className="font-semibold text-base">{title}</h3>
      {description && <p className="mt-1 max-w-md text-balance text-muted-foreground">{description}</p>}
      {list.length > 0 && (
        <ol className="mt-5 space-y-2 text-left">
          {list.map((text, index) => (
            <li key={text} className="flex items-start gap-2.5">
              <span className="flex size-5 shrink-0 items-center justify-center rounded-full bg-primary/10 font-semibold text-primary text-xs tabular-nums">
                {index + 1}
              </span>
              <span>{text}</span>
            </li>
          ))}
        </ol>
      )}
      {action && (
        <Button className="mt-5" onClick={action.onClick}>
          {action.label}
        </Button>
      )}
      {children}
    </div>
  )
}
