import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { cn } from './cn'

export type FigureProps = {
  label: string
  value: ReactNode
  /** What the value is measured against. A figure without it doesn't inform. */
  note: ReactNode
  /** The page that shows what was counted. */
  to?: string
}

/** All of the figure leads to its page, and its name alone is read out. */
export function FigureName({ label, to }: Pick<FigureProps, 'label' | 'to'>) {
  if (!to) return label
  return (
    <Link
      to={to}
      className="underline-offset-4 after:absolute after:inset-0 hover:text-foreground hover:underline focus-visible:after:outline-2 focus-visible:after:outline-ring focus-visible:outline-none"
    >
      {label}
    </Link>
  )
}

/** Figures stand side by side in a `FigureRow`, parted by lines and not boxed. */
export function Figure({ label, value, note, to }: FigureProps) {
  return (
    <div className="relative min-w-0 border-hairline px-4 py-3 first:pl-0 max-lg:odd:pl-0 max-lg:even:border-l max-lg:nth-[n+3]:border-t lg:px-6 lg:py-1 lg:nth-[4n+1]:pl-0 lg:not-nth-[4n+1]:border-l">
      <dt className="text-muted-foreground">
        <FigureName label={label} to={to} />
      </dt>
      <dd>
        {/* Never cut short: half an amount reads like another amount. */}
        <div
          className={cn(
            'wrap-anywhere font-semibold tabular-nums leading-8 tracking-[-0.02em] sm:text-[1.75rem] sm:leading-10 lg:max-xl:text-xl',
            // Two stand side by side on a phone, and the cents of a large amount would go to the next line.
            String(value).length > 10 ? 'text-base' : 'text-xl',
          )}
        >
          {value}
        </div>
        <p className="text-muted-foreground text-xs tabular-nums">{note}</p>
      </dd>
    </div>
  )
}

export function FigureRow({ children }: { children: ReactNode }) {
  return <dl className="grid grid-cols-2 lg:grid-cols-4 lg:gap-y-4">{children}</dl>
}
