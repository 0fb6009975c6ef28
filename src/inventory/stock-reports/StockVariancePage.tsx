/*
 * Draws the report on a branch's last finished count: three totals above a table of the compared
 * lines. The branch comes from the portal context, lastCount reads the count and grades its lines,
 * and the page adds up what it gets without grading again. The answer has three states that must
 * be kept apart: undefined while nothing has arrived, null where the branch has no finished count,
 * and a count with its variances. Null passes on to the table as an empty list with its own text,
 * instead of the loading line.
 */
import { useQuery } from '@tanstack/react-query'
import { AlertCircle, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { DataTableReport, type ReportColumn } from '@/frame/output/DataTableReport'
import { ReportActions } from '@/frame/output/ReportActions'
import { count, dateTime, figure, money, percent } from '@/shared/officeText'
import { FactRow } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { lastCount, type Risk, type Variance } from './stockVariance'

/**
 * The wrapper div and the print action must carry the same id, or printing would not find the
 * report.
 */
const CONTAINER = 'report-stock-variance'

/** What the last count of the branch has found, graded by how far it is from what the system had. */
export default function StockVariancePage() {
  const { branchId = '' } = usePortalContext().context
  // Without a branch the query stays off, so no count is looked up under an empty id.
  const { data, error, refetch } = useQuery({ ...lastCount(branchId), enabled: Boolean(branchId) })
  const rows = data?.variances ?? []
  // Impacts are absolute amounts, so a surplus does not cancel a shortage: 120 missing and 200 too
  // much make 320, not 80.
  const impact = rows.reduce((sum, row) => sum + row.impact, 0)
  return (
    <div id={CONTAINER} className="grid grid-cols-1 gap-4">
      <PageHeader
        title="Stock Variance Analysis"
        subtitle="Theoretical vs actual usage — highlight discrepancies"
        actions={<ReportActions compact printContainerId={CONTAINER} reportTitle="Stock Variance Analysis" />}
      />
      {error ? (
        <LoadError what="The last count" error={error} onRetry={refetch} />
      ) : (
        <>
          <FactRow
            facts={[
              { label: 'Items Compared', value: count(rows.length) },
              { label: 'High Risk Items', value: count(rows.filter(({ risk }) => risk === 'high').length) },
              { label: 'Total Cost Impact', value: money(impact) },
            ]}
          />
          <Section
            title="Variance Detail"
            note={data && `${data.stocktake_number}, begun ${dateTime(data.started_at)}`}
          >
            {data === undefined ? (
              <p className="text-muted-foreground">Loading...</p>
            ) : (
              <DataTableReport
                columns={COLUMNS}
                rows={rows}
                rowKey={({ id }) => id}
                fileName="stock-variance"
                empty="No stocktake data to compare. Complete a stock count first."
                rowNumbers={false}
                showTotals={false}
              />
            )}
          </Section>
        </>
      )}
    </div>
  )
}

/**
 * A grade without an entry here fails to compile, while satisfies still lets each icon keep its
 * own component type.
 */
const RISKS = {
  high: { icon: AlertCircle, label: 'High', look: 'text-destructive' },
  medium: { icon: TriangleAlert, label: 'Medium', look: 'text-warning' },
  low: { icon: Info, label: 'Low', look: 'text-muted-foreground' },
  ok: { icon: CircleCheck, label: 'OK', look: 'text-success' },
} satisfies Record<Risk, object>

function RiskMark({ risk }: { risk: Risk }) {
  // The capital is needed: JSX would take a lowercase icon for an HTML element.
  const { icon: Icon, label, look } = RISKS[risk]
  return (
    <span className="flex items-center gap-2">
      <Icon aria-hidden className={`size-4 ${look}`} />
      {label}
    </span>
  )
}

const COLUMNS: ReportColumn<Variance>[] = [
  { key: 'product', label: 'Product', accessor: (row) => row.product },
  {
    key: 'risk',
    label: 'Risk',
    // The plain word stands in for the mark wherever a value and not an element is wanted.
    accessor: (row) => RISKS[row.risk].label,
    render: (row) => <RiskMark risk={row.risk} />,
    width: 110,
  },
  { key: 'system', label: 'System Qty', accessor: (row) => row.system, numeric: true, width: 120 },
  { key: 'counted', label: 'Counted Qty', accessor: (row) => row.counted, numeric: true, width: 140 },
  {
    key: 'variance',
    label: 'Variance',
    accessor: (row) => row.variance,
    // Shortages are coloured and surpluses get a plus sign; a variance of zero gets neither.
    render: (row) => (
      <span className={row.variance < 0 ? 'text-destructive' : undefined}>
        {(row.variance > 0 ? '+' : '') + figure(row.variance)}
      </span>
    ),
    numeric: true,
    width: 110,
  },
  {
    key: 'percent',
    label: 'Variance %',
    // One decimal, turned back into a number because toFixed gives text: 1 of 3 is 33.3.
    accessor: (row) => Number(row.percent.toFixed(1)),
    render: (row) => percent(row.percent),
    numeric: true,
    width: 120,
  },
  { key: 'impact', label: 'Cost Impact', accessor: (row) => row.impact, currency: true, width: 130 },
]
