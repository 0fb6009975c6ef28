import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

/** Scrolls sideways in itself, so that a wide table never widens the page. */
export function Table({ className, ...props }: ComponentProps<'table'>) {
  return (
    // Relative, for what only screen readers see would else stand outside of it.
    <div className="relative w-full overflow-x-auto">
      <table className={cn('w-full border-collapse text-control', className)} {...props} />
    </div>
  )
}

export function TableHeader({ className, ...props }: ComponentProps<'thead'>) {
  return <thead className={cn('text-muted-foreground', className)} {...props} />
}

export function TableBody({ className, ...props }: ComponentProps<'tbody'>) {
  return <tbody className={cn('[&>tr:hover]:bg-muted/60 [&>tr:last-child]:border-0', className)} {...props} />
}

export function TableFooter({ className, ...props }: ComponentProps<'tfoot'>) {
  return <tfoot className={cn('border-t font-semibold [&>tr]:border-0', className)} {...props} />
}

export function TableRow({ className, ...props }: ComponentProps<'tr'>) {
  return (
    <tr
      className={cn('h-row border-b aria-selected:bg-accent data-selected:bg-accent', className)}
      {...props}
    />
  )
}

interface Align {
  /** Amounts and quantities stand at the right, digit under digit. */
  numeric?: boolean
}

export function TableHead({ numeric, className, ...props }: ComponentProps<'th'> & Align) {
  return (
    <th
      scope="col"
      className={cn(
        'whitespace-nowrap px-3 font-medium text-xs',
        numeric ? 'text-right' : 'text-left',
        className,
      )}
      {...props}
    />
  )
}

export function TableCell({ numeric, className, ...props }: ComponentProps<'td'> & Align) {
  return (
    <td
      className={cn('px-3 py-1', numeric && 'whitespace-nowrap text-right tabular-nums', className)}
      {...props}
    />
  )
}
