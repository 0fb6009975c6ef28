import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { Ground, useCard } from '@/ui/ground'

type SectionProps = {
  title: ReactNode
  icon?: LucideIcon
  /** What is to be seen there, or what to do with it. */
  note?: ReactNode
  action?: ReactNode
  className?: string
  children: ReactNode
}

function Heading({ title, icon: Icon, note }: Pick<SectionProps, 'title' | 'icon' | 'note'>) {
  return (
    // On a phone a sentence keeps the width of one: what stands beside it moves below.
    <div className={cn('min-w-0', note && 'max-sm:min-w-48 max-sm:flex-1')}>
      <h2 className="flex items-center gap-1.5 font-semibold">
        {Icon && <Icon aria-hidden className="size-4 shrink-0 text-primary" />}
        {title}
      </h2>
      {note && <p className="text-pretty text-muted-foreground text-xs">{note}</p>}
    </div>
  )
}

/** A part of a page: its heading, and what belongs to it. On a page it is a card. */
export function Section({ title, icon, note, action, className, children }: SectionProps) {
  return (
    <section className={cn('min-w-0', useCard(), className)}>
      <div className="mb-2 flex min-h-6 items-center justify-between gap-x-4 gap-y-2 max-sm:flex-wrap">
        <Heading title={title} icon={icon} note={note} />
        {action}
      </div>
      <Ground value="card">{children}</Ground>
    </section>
  )
}

/** A small heading over things that stand on the page by themselves, such as tiles. */
export function Group({ title, action, className, children }: Omit<SectionProps, 'note' | 'icon'>) {
  return (
    <section className={cn('min-w-0', className)}>
      <div className="mb-2 flex items-center justify-between gap-4">
        <h2 className="font-semibold text-muted-foreground text-xs uppercase tracking-wider">{title}</h2>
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
