import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

type SectionProps = {
  title: string
  note?: ReactNode
  action?: ReactNode
  className?: string
  children: ReactNode
}

function Heading({ title, note }: Pick<SectionProps, 'title' | 'note'>) {
  return (
    <div className="min-w-0">
      <h2 className="font-semibold">{title}</h2>
      {note && <p className="text-pretty text-muted-foreground text-xs">{note}</p>}
    </div>
  )
}

/** A part of a page: a heading of the text's own size, and what belongs to it. */
export function Section({ title, note, action, className, children }: SectionProps) {
  return (
    <section className={cn('min-w-0', className)}>
      <div className="mb-2 flex min-h-6 items-baseline justify-between gap-4">
        <Heading title={title} note={note} />
        {action}
      </div>
      {children}
    </section>
  )
}

/** A part of a form: what it is about at the left, its fields in a column of their own. */
export function FormSection({ title, note, className, children }: SectionProps) {
  return (
    // In a dialog there is less room than the window has.
    <section className={cn('@container border-t py-5 first:border-t-0', className)}>
      <div className="grid grid-cols-1 gap-x-8 gap-y-3 @3xl:grid-cols-[10rem_minmax(0,40rem)]">
        <Heading title={title} note={note} />
        <div className="grid grid-cols-1 content-start gap-4 sm:grid-cols-6">{children}</div>
      </div>
    </section>
  )
}
