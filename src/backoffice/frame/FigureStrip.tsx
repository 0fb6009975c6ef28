import type { ReactNode } from 'react'
import { StatName } from '@/ui/figures/StatCard'

export interface SmallFigure {
  label: string
  value: ReactNode
  /** The page that shows what was counted. */
  to?: string
}

/** What is good to know beside the figures that people come for. */
export function FigureStrip({ figures }: { figures: readonly SmallFigure[] }) {
  return (
    <dl className="grid grid-cols-2 gap-x-8 rounded-lg border bg-card px-3 py-1 shadow-card sm:grid-cols-4">
      {figures.map(({ label, value, to }) => (
        <div key={label} className="relative flex items-baseline justify-between gap-2 py-1 sm:justify-start">
          <dt className="text-muted-foreground text-xs">
            <StatName label={label} to={to} />
          </dt>
          <dd className="font-medium tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}
