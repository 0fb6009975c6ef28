import { useQuery } from '@tanstack/react-query'
import { Download, RefreshCw } from 'lucide-react'
import { count, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { saveList } from '@/ui/dataTable/saveList'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { errorRate, lastDayFile, type Operation, readLastDay } from './storeActivity'

/** More failures than this are no chance. */
const BAD_SHARE = 0.1

export function LastDayReport({ branchId }: { branchId: string }) {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['woocommerce_audit_log', branchId, 'last-day'],
    queryFn: () => readLastDay(branchId),
  })
  const operations = data?.operations ?? []
  if (error && !data) return <LoadError what="The summary" error={error} onRetry={refetch} />
  return (
    <div className="grid max-w-4xl grid-cols-1 gap-4">
      <Section
        title="Last 24h summary"
        action={
          <div className="flex gap-2">
            <Button
              size="icon"
              variant="outline"
              aria-label="Refresh"
              disabled={isFetching}
              onClick={() => refetch()}
            >
              <RefreshCw className={cn(isFetching && 'animate-spin motion-reduce:animate-none')} />
            </Button>
            <ExportButtons
              disabled={operations.length === 0}
              onExport={(format) => {
                const name = `woocommerce-report-${new Date().toISOString().slice(0, 10)}.csv`
                return saveList({ name, csv: lastDayFile(operations) }, format)
              }}
            >
              <Download />
              CSV
            </ExportButtons>
          </div>
        }
      >
        <StatRow>
          <StatCard label="Orders" value={count(data?.orders)} sub="Cancelled ones too" />
          <StatCard label="Revenue" value={money(data?.revenue)} sub="As ordered" />
          <StatCard
            label="Avg fulfilment (min)"
            value={data ? data.minutes.toFixed(1) : '—'}
            sub="From order to ready"
          />
        </StatRow>
      </Section>
      <Section title="Sync operations">
        {data && operations.length === 0 ? (
          <p className="text-muted-foreground">No sync activity in the last 24 hours.</p>
        ) : (
          <ul className="divide-y divide-hairline">
            {operations.map((operation) => (
              <OperationLine key={operation.operation} {...operation} />
            ))}
          </ul>
        )}
      </Section>
    </div>
  )
}

function OperationLine(operation: Operation) {
  const rate = errorRate(operation)
  return (
    <li className="flex min-h-8 items-center gap-4 py-1 tabular-nums">
      <span className="min-w-0 grow truncate font-mono">{operation.operation}</span>
      <span className="w-20 whitespace-nowrap text-right">{count(operation.total)} calls</span>
      <span
        className={cn(
          'w-16 whitespace-nowrap text-right',
          rate > BAD_SHARE ? 'text-destructive' : 'text-success',
        )}
      >
        {Math.round(100 - 100 * rate)}% ok
      </span>
      <span className="w-16 text-right text-muted-foreground">{Math.round(operation.latency)}ms</span>
    </li>
  )
}
