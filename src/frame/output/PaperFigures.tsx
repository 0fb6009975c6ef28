import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { type PaperFigure, usePaperFigures } from './usePaperFigures'

/** What the rows of a list come to: over it on the page, and on its paper too. */
export function PaperFigures({ id, figures }: { id: string; figures: readonly PaperFigure[] }) {
  const paper = usePaperFigures(id, figures)
  return (
    <div data-report-table-id={paper}>
      <StatRow>
        {figures.map(({ label, value, note }) => (
          <StatCard key={label} label={label} value={value} sub={note} />
        ))}
      </StatRow>
    </div>
  )
}
