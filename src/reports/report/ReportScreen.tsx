import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useMemo } from 'react'
import { BackwardPeriod } from '@/frame/output/BackwardPeriod'
import { DataTableReport } from '@/frame/output/DataTableReport'
import { PeriodPresetPicker } from '@/frame/output/PeriodPresetPicker'
import { ReportChart } from '@/frame/output/ReportChart'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { ReportView } from '@/frame/output/ReportView'
import type { ReportFile } from '@/frame/output/reportTable'
import { LoadError } from '@/ui/page/LoadError'
import { askReport } from './askReport'
import { daysText } from './daysText'
import { readReport } from './readReport'
import type { Report, ReportReply, ReportScope } from './report'
import { undecidedText } from './undecidedText'
import { useReportPeriod } from './useReportPeriod'

interface ReportScreenProps<Row extends object> {
  report: Report<Row>
  customerId: string
  /** Empty for all branches. */
  branchId: string
  options?: Record<string, unknown>
  /** Controls beside the period. */
  controls?: ReactNode
  /** Its file, where that has a form of its own. */
  write?: ReportFile<Row>['write']
  onRowClick?: (row: Row, scope: ReportScope) => void
  /** What stands above the chart and the table, such as the figures of the whole period. */
  children?: (rows: readonly Row[], scope: ReportScope) => ReactNode
  /** What belongs to the chart, and comes and goes with it. */
  underChart?: (rows: readonly Row[]) => ReactNode
  /** What stands below them. */
  after?: (rows: readonly Row[], scope: ReportScope) => ReactNode
}

/** Any report on a page: its days, its chart, its table, and what they can be made into. */
export function ReportScreen<Row extends object>(props: ReportScreenProps<Row>) {
  const { report, customerId, branchId, options, controls, onRowClick, children, underChart, after, write } =
    props
  const { from, to, set } = useReportPeriod(report.period ?? 'today')
  const scope: ReportScope = { customerId, branchId, from, to }
  const {
    data: reply,
    error,
    refetch,
  } = useQuery({
    queryKey: ['reports', report.id, scope, options],
    queryFn: () => readReport(report, scope, askReport, options),
    enabled: customerId !== '',
  })
  // A page may choose another order of the same rows, which aren't read again for it.
  const data = useMemo((): ReportReply<Row> | undefined => {
    return reply && report.sort ? { ...reply, rows: reply.rows.toSorted(report.sort) } : reply
  }, [reply, report.sort])

  const days = daysText({ from, to })
  const caption = report.period ? `${report.title} • ${days}` : report.title
  const table = data && (
    <DataTableReport<Row>
      columns={report.columns}
      rows={data.rows}
      rowKey={report.rowKey}
      fileName={report.fileName}
      caption={report.caption?.(data.rows, days) ?? caption}
      searchPlaceholder={report.searchPlaceholder}
      totalNote={report.totalNote?.(data.rows)}
      write={write}
      empty={report.empty}
      showTotals={!report.hideTotals}
      onRowClick={onRowClick && ((row) => onRowClick(row, scope))}
    />
  )
  const { title: chartTitle, ...chart } = (data && report.chart?.(data.rows)) ?? {}
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-center gap-3 empty:hidden print:hidden">
        {report.period && <PeriodPresetPicker from={from} to={to} onChange={set} compact />}
        {controls}
      </div>
      {to < from ? (
        <BackwardPeriod />
      ) : error ? (
        <LoadError what="The report" error={error} onRetry={refetch} />
      ) : !data ? (
        <ReportLoading />
      ) : (
        <>
          {data.undecided > 0 && <p className="text-muted-foreground">{undecidedText(data.undecided)}</p>}
          {children?.(data.rows, scope)}
          {chartTitle !== undefined && 'type' in chart ? (
            <ReportView
              storageKey={report.id}
              chartTitle={chartTitle}
              chart={
                <>
                  <ReportChart {...chart} />
                  {underChart?.(data.rows)}
                </>
              }
              table={table}
            />
          ) : (
            table
          )}
          {after?.(data.rows, scope)}
        </>
      )}
    </div>
  )
}
