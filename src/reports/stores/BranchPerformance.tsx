import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { money, percent } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { LoadError } from '@/ui/LoadError'
import { Section } from '@/ui/Section'
import { State } from '@/ui/State'
import type { ReportPlace } from '../center/catalogue'
import { DataTableReport, type ReportColumn } from '../output/DataTableReport'
import { ReportLoading } from '../output/ReportLoading'
import { askReport } from '../report/askReport'
import { ReportScreen } from '../report/ReportScreen'
import { readReport } from '../report/readReport'
import type { ReportScope } from '../report/report'
import { BranchRankings } from './BranchRankings'
import {
  BRANCH_CATEGORIES,
  BRANCH_PERFORMANCE,
  BRANCHES_TO_DATE,
  type BranchFigures,
  type BranchToDate,
  profitShare,
} from './branchFigures'

type ToDate = ReadonlyMap<string, BranchToDate>

/** Whatever period the report has, these tell how today, the week and the month go. */
function useSalesToDate(customerId: string): ToDate | undefined {
  const today = sastDateString()
  const { data } = useQuery({
    queryKey: ['reports', BRANCHES_TO_DATE.id, customerId, today],
    queryFn: () =>
      readReport(BRANCHES_TO_DATE, { customerId, branchId: '', from: today, to: today }, askReport),
  })
  return useMemo(() => data && new Map(data.rows.map((row) => [row.branch_id, row])), [data])
}

function columnToDate(
  label: string,
  period: 'today' | 'week' | 'month',
  sales: ToDate | undefined,
): ReportColumn<BranchFigures> {
  const of = ({ branch_id: id }: BranchFigures) => sales && (sales.get(id)?.[period] ?? 0)
  return {
    key: period,
    label,
    currency: true,
    width: 115,
    accessor: of,
    // Nobody may take what isn't known for a day without sales.
    render: (row) => money(of(row)),
    total: sales !== undefined,
  }
}

/** Gross profit in percent, below which a branch is watched, and below which it is helped. */
const FAIR_PROFIT = 50
const LOW_PROFIT = 30

function profitState(row: BranchFigures) {
  const share = profitShare([row])
  const isLow = row.net > 0 && share < FAIR_PROFIT
  return <State needs={isLow ? (share < LOW_PROFIT ? 'now' : 'soon') : undefined}>{percent(share)}</State>
}

/** All branches side by side, with the best of them and those that need somebody. */
export default function BranchPerformance({ customerId, branchId }: ReportPlace) {
  const [showsCategories, showCategories] = useState(false)
  const toDate = useSalesToDate(customerId)
  const report = useMemo(() => {
    const [branch, code, ...figures] = BRANCH_PERFORMANCE.columns.map((column) =>
      column.key === 'gp_pct' ? { ...column, render: profitState } : column,
    )
    const current = [
      columnToDate('Today', 'today', toDate),
      columnToDate('WTD', 'week', toDate),
      columnToDate('MTD', 'month', toDate),
    ]
    return { ...BRANCH_PERFORMANCE, columns: [branch!, code!, ...current, ...figures] }
  }, [toDate])
  return (
    <ReportScreen
      report={report}
      customerId={customerId}
      branchId={branchId}
      controls={
        <Button
          size="sm"
          variant={showsCategories ? 'secondary' : 'outline'}
          aria-pressed={showsCategories}
          onClick={() => showCategories(!showsCategories)}
        >
          Categories
        </Button>
      }
      after={(rows, scope) => (
        <>
          {showsCategories && <Categories scope={scope} />}
          {rows.length > 0 && <BranchRankings rows={rows} toDate={toDate} />}
        </>
      )}
    />
  )
}

function Categories({ scope }: { scope: ReportScope }) {
  const { data, error, refetch } = useQuery({
    queryKey: ['reports', BRANCH_CATEGORIES.id, scope],
    queryFn: () => readReport(BRANCH_CATEGORIES, scope, askReport),
  })
  return (
    <Section title={BRANCH_CATEGORIES.title}>
      {error ? (
        <LoadError what="The categories" error={error} onRetry={refetch} />
      ) : data ? (
        <DataTableReport
          columns={BRANCH_CATEGORIES.columns}
          rows={data.rows}
          rowKey={BRANCH_CATEGORIES.rowKey}
          fileName={BRANCH_CATEGORIES.fileName}
          empty={BRANCH_CATEGORIES.empty}
        />
      ) : (
        <ReportLoading compact />
      )}
    </Section>
  )
}
