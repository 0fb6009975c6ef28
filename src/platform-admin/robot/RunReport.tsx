/*
 * Loads the rows of one run and spreads them over the figures and three tabs: tests, defects and
 * audit. The filter is held here because RunFigures and ResultList both read and change it. The
 * chosen tab belongs to the parent instead, since RunControls opens the audit tab after a fix.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { AuditView } from './AuditView'
import { DefectList, type DefectOrder } from './DefectList'
import { ALL_SHOWN, ResultList, type ShownResults } from './ResultList'
import { RunFigures } from './RunFigures'
import { findingsOf, type RobotRun, rowsOfRun } from './runs'

interface RunReportProps {
  run: RobotRun
  compared: RobotRun | undefined
  view: string
  onView: (view: string) => void
}

/** One run: its figures, and behind them each test and each defect. What was chosen holds for the next run, too. */
export function RunReport({ run, compared, view, onView }: RunReportProps) {
  const [shown, show] = useState<ShownResults>(ALL_SHOWN)
  // Kept here, beside the filter, so that it doesn't depend on the defects tab staying mounted.
  const [order, setOrder] = useState<DefectOrder>('severity')
  const { data: rows, error, refetch } = useQuery(rowsOfRun(run.id))
  // An error takes the place of the report only if there are no rows; after a failed re-read the
  // old ones stay.
  if (!rows && error) return <LoadError what="The results of this run" error={error} onRetry={refetch} />
  if (!rows) return <Skeleton className="h-96" />
  // Feeds the badge of the audit tab. A tab with nothing to count gets undefined, so no badge says
  // 0.
  const { fixed } = findingsOf(rows)
  return (
    <>
      <RunFigures run={run} rows={rows} compared={compared} shown={shown} onShow={show} />
      <TabbedSections
        value={view}
        onValueChange={onView}
        tabs={[
          {
            value: 'results',
            label: 'Test Results',
            content: <ResultList results={rows.results} shown={shown} onShow={show} />,
          },
          {
            value: 'defects',
            label: 'Defects',
            badge: rows.defects.length || undefined,
            content: <DefectList run={run} defects={rows.defects} order={order} onOrder={setOrder} />,
          },
          {
            value: 'audit',
            label: 'Audit Report',
            badge: fixed.length > 0 ? `${fixed.length} fixed` : undefined,
            content: <AuditView run={run} rows={rows} />,
          },
        ]}
      />
    </>
  )
}
