/*
 * Compares the branches in one table, with rankings below it and, on request, the sales categories
 * of each branch. Three requests feed it: the report for the chosen period, the sales to date, and
 * the categories once they are shown. The sales to date are joined to the rows by branch id and
 * reach both the table and the rankings. The categories are read further down and handed back up,
 * because the exported file needs them too.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useState } from 'react'
import { DataTableReport, type ReportColumn } from '@/frame/output/DataTableReport'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { money, percent } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/page/Accordion'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import type { ReportPlace } from '../center/catalogue'
import { askReport } from '../report/askReport'
import { ReportScreen } from '../report/ReportScreen'
import { readReport } from '../report/readReport'
import type { Report, ReportScope } from '../report/report'
import { BranchRankings, branches } from './BranchRankings'
import {
  BRANCH_CATEGORIES,
  BRANCH_PERFORMANCE,
  BRANCHES_TO_DATE,
  type BranchCategory,
  type BranchFigures,
  type BranchToDate,
  profitShare,
} from './branchFigures'
import { branchCsv } from './branchFile'

type ToDate = ReadonlyMap<string, BranchToDate>

/** Whatever period the report has, these tell how today, the week and the month go. */
function useSalesToDate(customerId: string): ToDate | undefined {
  // Part of the query key, so that figures of yesterday aren't taken for today's once the date
  // changes.
  const today = sastDateString()
  const { data } = useQuery({
    queryKey: ['reports', BRANCHES_TO_DATE.id, customerId, today],
    queryFn: () =>
      readReport(BRANCHES_TO_DATE, { customerId, branchId: '', from: today, to: today }, askReport),
  })
  // Undefined until the figures are there. The memo keeps the same map between renders; a new one
  // each time would have the report below rebuilt on each render.
  return useMemo(() => data && new Map(data.rows.map((row) => [row.branch_id, row])), [data])
}

function columnToDate(
  label: string,
  period: 'today' | 'week' | 'month',
  sales: ToDate | undefined,
): ReportColumn<BranchFigures> {
  // Tells two cases apart: undefined while nothing has been read, and 0 once the reply is there
  // but has no row for this branch.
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

/**
 * Replaces the plain percentage with one that carries a state. A share of 25 needs somebody now,
 * 40 soon, and 50 or more nothing. A branch without positive net sales is left unmarked, since a
 * share of nothing says nothing about it.
 */
function profitState(row: BranchFigures) {
  const share = profitShare([row])
  const isLow = row.net > 0 && share < FAIR_PROFIT
  return <State needs={isLow ? (share < LOW_PROFIT ? 'now' : 'soon') : undefined}>{percent(share)}</State>
}

/** All branches side by side, with the best of them and those that need somebody. */
export default function BranchPerformance({ customerId, branchId }: ReportPlace) {
  const [showsCategories, showCategories] = useState(false)
  const toDate = useSalesToDate(customerId)
  // Filled by `Categories` for the sake of the exported file. It may still hold rows after the
  // list is hidden, so `write` passes them on just while the list is shown.
  const [categories, setCategories] = useState<readonly BranchCategory[]>([])
  const report = useMemo((): Report<BranchFigures> => {
    // Relies on the order in `BRANCH_PERFORMANCE`: its first two columns must be the branch and
    // its code, as the sales to date are put in right behind them. Whoever adds or moves a column
    // at the front has to change this too.
    const [branch, code, ...figures] = BRANCH_PERFORMANCE.columns.map((column) =>
      column.key === 'gp_pct' ? { ...column, render: profitState } : column,
    )
    const current = [
      columnToDate('Today', 'today', toDate),
      columnToDate('WTD', 'week', toDate),
      columnToDate('MTD', 'month', toDate),
    ]
    return {
      ...BRANCH_PERFORMANCE,
      columns: [branch!, code!, ...current, ...figures],
      // `filter(Boolean)` drops the parts that are missing, so no separator is left over when no
      // single branch is chosen.
      caption: (rows, days) =>
        [days, branches(rows.length), branchId && 'Single branch view'].filter(Boolean).join(' • '),
      totalNote: (rows) => `(${branches(rows.length)})`,
    }
  }, [toDate, branchId])
  return (
    <ReportScreen
      report={report}
      customerId={customerId}
      branchId={branchId}
      write={(columns, rows) => branchCsv(columns, rows, showsCategories ? categories : [])}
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
          {showsCategories && <Categories rows={rows} scope={scope} onRead={setCategories} />}
          {rows.length > 0 && <BranchRankings rows={rows} toDate={toDate} />}
        </>
      )}
    />
  )
}

/**
 * Each table stands under the name of its branch, so a column repeating it would add nothing.
 */
const COLUMNS = BRANCH_CATEGORIES.columns.filter(({ key }) => key !== 'branch')

interface CategoriesProps {
  rows: readonly BranchFigures[]
  scope: ReportScope
  /**
   * Has to be the same function on each render, as a state setter is. The effect that calls it
   * depends on it, and a new function each time could set off render after render.
   */
  onRead: (categories: readonly BranchCategory[]) => void
}

/** One branch is open at a time. */
function Categories({ rows, scope, onRead }: CategoriesProps) {
  // The scope in the key is compared by content, so an equal scope in a new object doesn't ask
  // again, while another period or branch does.
  const { data, error, refetch } = useQuery({
    queryKey: ['reports', BRANCH_CATEGORIES.id, scope],
    queryFn: () => readReport(BRANCH_CATEGORIES, scope, askReport),
  })
  // Stands before the early returns, as hooks must. While a new scope is being read it reports an
  // empty list, so that the file doesn't pair the new figures with the categories of the former
  // period.
  useEffect(() => onRead(data?.rows ?? []), [data, onRead])
  if (error) return <LoadError what="The categories" error={error} onRetry={refetch} />
  if (!data) return <ReportLoading compact />
  // One reply holds the categories of all the rows' branches, and each section picks its own by
  // id. The first branch starts open; a branch without categories shows the text for an empty
  // table.
  return (
    <Section title={BRANCH_CATEGORIES.title}>
      <Accordion type="single" collapsible defaultValue={rows[0]?.branch_id}>
        {rows.map(({ branch_id, branch }) => (
          <AccordionItem key={branch_id} value={branch_id}>
            <AccordionTrigger>{branch}</AccordionTrigger>
            <AccordionContent>
              <DataTableReport
                columns={COLUMNS}
                rows={data.rows.filter((each) => each.branch_id === branch_id)}
                rowKey={BRANCH_CATEGORIES.rowKey}
                caption={`${BRANCH_CATEGORIES.title} • ${branch}`}
                empty={BRANCH_CATEGORIES.empty}
                searchable={false}
                hideExport
              />
            </AccordionContent>
          </AccordionItem>
        ))}
      </Accordion>
    </Section>
  )
}
