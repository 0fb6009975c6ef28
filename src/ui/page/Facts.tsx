import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { useCard } from '@/ui/ground'

export type Fact = { label: string; value: ReactNode }

/** What is read and not typed: a line for each, the name at the left and the value at the right. */
export function Facts({ facts, className }: { facts: readonly Fact[]; className?: string }) {
  return (
    <dl className={cn('divide-y divide-hairline', className)}>
      {facts.map(({ label, value }) => (
        <div key={label} className="flex min-h-8 items-center justify-between gap-4 py-1">
          <dt className="text-muted-foreground">{label}</dt>
          <dd className="text-right tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}

/** The head of a document: names above values, side by side. */
export function FactRow({ facts, className }: { facts: readonly Fact[]; className?: string }) {
  const card = useCard()
  return (
    <dl
      className={cn(
        'grid grid-cols-2 gap-x-8 gap-y-3 sm:grid-cols-3 xl:grid-cols-6',
        card ?? 'border-y py-3',
        className,
      )}
    >
      {facts.map(({ label, value }) => (
        <div key={label} className="min-w-0">
          <dt className="text-muted-foreground text-xs">{label}</dt>
          <dd className="truncate tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}
