import type { UseQueryResult } from '@tanstack/react-query'
import { Trophy } from 'lucide-react'
import { DataTableReport, type ReportColumn } from '@/frame/output/DataTableReport'
import { ReportChart } from '@/frame/output/ReportChart'
import { count, money } from '@/shared/officeText'
import { Badge } from '@/ui/figures/Badge'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { totalsOf, type WaiterPerformance } from './waiterPerformance'

const DRAWN = 10

const SERIES = [
  { key: 'total_sales', label: 'Sales (R)' },
  { key: 'total_tips', label: 'Tips (R)' },
]

export function Leaderboard({ found }: { found: UseQueryResult<WaiterPerformance[]> }) {
  const { data: rows, error, refetch } = found
  if (error) return <LoadError what="The waiters' sales" error={error} onRetry={refetch} />
  if (!rows) return <p className="text-muted-foreground">Loading...</p>
  return (
    <div className="grid grid-cols-1 gap-4">
      {rows.length > 0 && (
        <Section title="Top Waiters by Sales">
          <ReportChart
            type="bar"
            data={rows.slice(0, DRAWN)}
            xKey="waiter_name"
            series={SERIES}
            currency
            height={300}
          />
        </Section>
      )}
      <DataTableReport
        columns={COLUMNS}
        rows={rows}
        rowKey={({ rank }) => rank}
        rowNumbers={false}
        fileName="waiter_performance"
        empty="No waiter data for this period"
      />
    </div>
  )
}

/** Gold, silver and bronze. */
const MEDALS = ['hsl(46 95% 50%)', 'hsl(215 15% 60%)', 'hsl(24 85% 50%)']

function Rank({ rank }: Pick<WaiterPerformance, 'rank'>) {
  const medal = MEDALS[rank - 1]
  if (!medal) return <span className="text-muted-foreground">#{rank}</span>
  return (
    <Badge
      variant="outline"
      className="border-transparent"
      style={{ background: `color-mix(in srgb, ${medal} 35%, transparent)` }}
    >
      {rank === 1 && <Trophy aria-hidden />}#{rank}
    </Badge>
  )
}

type Column = ReportColumn<WaiterPerformance>
type Counted = 'order_count' | 'tables_served' | 'void_count' | 'discount_count' | 'refund_count'

const number = (key: Counted, label: string): Column => ({
  key,
  label,
  numeric: true,
  total: true,
  width: 90,
  accessor: (row) => row[key],
})

/** What somebody may want to look into stands out from the noughts. */
const watched = (key: Counted, label: string, variant: 'destructive' | 'outline'): Column => ({
  ...number(key, label),
  width: 115,
  render: (row) => (row[key] > 0 ? <Badge variant={variant}>{count(row[key])}</Badge> : '0'),
})

const rand = (key: 'total_sales' | 'total_tips', label: string): Column => ({
  key,
  label,
  currency: true,
  width: 115,
  accessor: (row) => row[key],
})

const COLUMNS: readonly Column[] = [
  {
    key: 'rank',
    label: 'Rank',
    width: 80,
    accessor: ({ rank }) => `#${rank}`,
    render: (row) => <Rank {...row} />,
  },
  { key: 'waiter_name', label: 'Waiter', accessor: (row) => row.waiter_name },
  rand('total_sales', 'Sales'),
  number('order_count', 'Orders'),
  {
    key: 'average_bill',
    label: 'Avg Bill',
    currency: true,
    width: 105,
    accessor: (row) => row.average_bill,
    render: (row) => money(row.average_bill),
    total: (rows) => totalsOf(rows, []).averageBill,
  },
  number('tables_served', 'Tables'),
  rand('total_tips', 'Tips'),
  watched('void_count', 'Voids', 'destructive'),
  watched('discount_count', 'Discounts', 'outline'),
  watched('refund_count', 'Refunds', 'destructive'),
]
