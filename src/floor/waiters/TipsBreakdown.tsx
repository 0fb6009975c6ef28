import type { UseQueryResult } from '@tanstack/react-query'
import { DataTableReport, type ReportColumn } from '@/frame/output/DataTableReport'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import type { WaiterTipSummary } from './waiterPerformance'

const rand = (
  key: 'cash' | 'card' | 'pooled' | 'total',
  label: string,
  tooltip?: string,
): ReportColumn<WaiterTipSummary> => ({
  key,
  label,
  tooltip,
  currency: true,
  width: 140,
  accessor: (row) => row[key],
})

const COLUMNS: readonly ReportColumn<WaiterTipSummary>[] = [
  { key: 'name', label: 'Waiter', accessor: ({ name }) => name },
  rand('cash', 'Cash Tips', 'Waiters have these already.'),
  rand('card', 'Card Tips', 'They came in with the card payments, and are paid out with the commission.'),
  rand('pooled', 'Pooled', 'Shared among the staff, however they were given.'),
  rand('total', 'Total'),
]

export function TipsBreakdown({ found }: { found: UseQueryResult<WaiterTipSummary[]> }) {
  const { data: rows, error, refetch } = found
  return (
    <Section title="Tips Breakdown">
      {error ? (
        <LoadError what="The tips" error={error} onRetry={refetch} />
      ) : rows ? (
        <DataTableReport
          columns={COLUMNS}
          rows={rows}
          rowKey={({ waiter_id }) => waiter_id ?? ''}
          rowNumbers={false}
          fileName="waiter_tips"
          empty="No tips recorded"
        />
      ) : (
        <p className="text-muted-foreground">Loading...</p>
      )}
    </Section>
  )
}
