import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'

const LOOKS = {
  info: { Icon: Info, box: 'border-info/30 bg-info/8', icon: 'text-info' },
  success: { Icon: CircleCheck, box: 'border-success/30 bg-success/8', icon: 'text-success' },
  warning: { Icon: TriangleAlert, box: 'border-warning/40 bg-warning/10', icon: 'text-warning' },
  destructive: { Icon: CircleAlert, box: 'border-destructive/30 bg-destructive/8', icon: 'text-destructive' },
}

export interface AlertProps extends Omit<ComponentProps<'div'>, 'title'> {
  variant?: keyof typeof LOOKS
  title?: ReactNode
  /** Buttons at the end of the notice. */
  actions?: ReactNode
}

const isSentence = (children: ReactNode) => [children].flat().every((part) => typeof part === 'string')

/** A notice in the page: what happened, what is safe, what to do. */
export function Alert({ variant = 'info', title, actions, className, children, ...props }: AlertProps) {
  const { Icon, box, icon } = LOOKS[variant]
  return (
    <div
      role={variant === 'destructive' ? 'alert' : 'status'}
      className={cn(
        'flex flex-wrap items-start gap-x-3 gap-y-2 rounded-md border px-3 py-2.5',
        box,
        className,
      )}
      {...props}
    >
      <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', icon)} />
      <div
        className={cn(
          'min-w-0 flex-1 basis-48 gap-x-2 gap-y-0.5 text-control',
          // A sentence that fits there stands on the line of its title.
          isSentence(children) ? 'flex flex-wrap' : 'grid',
        )}
      >
        {title && <p className="font-medium">{title}</p>}
        {isSentence(children) ? <p className="min-w-0">{children}</p> : children}
      </div>
      {actions && <div className="flex gap-2">{actions}</div>}
    </div>
  )
}
