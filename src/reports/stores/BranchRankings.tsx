import { useEffect, useId, useMemo } from 'react'
import { ReportExportRegistry } from '@/frame/output/exportRegistry'
import { count } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Section } from '@/ui/page/Section'
import type { BranchFigures, BranchToDate } from './branchFigures'
import { isActive, RANKED, type RankedBranch, type Ranking, rank, TOP, WARNINGS, withMonth } from './rankings'

interface BranchRankingsProps {
  rows: readonly BranchFigures[]
  toDate: ReadonlyMap<string, BranchToDate> | undefined
}

export const branches = (number: number, which = '') =>
  `${number} ${which}${number === 1 ? 'branch' : 'branches'}`

export function BranchRankings({ rows, toDate }: BranchRankingsProps) {
  const all = useMemo(() => withMonth(rows, toDate), [rows, toDate])
  const active = all.filter(isActive)
  return (
    <div className="mt-3 grid grid-cols-1 gap-6">
      <p className="text-muted-foreground text-xs italic">
        Rankings below use the same date range, branch filter, and underlying data as the table above. Ties
        are broken deterministically using branch code (ascending) so results are stable across refreshes.
      </p>
      <Section
        title="Top Performers"
        note={
          all.length < RANKED &&
          `Only ${branches(all.length)} in the current filter — fewer than 5 rows shown.`
        }
      >
        <Rankings rankings={TOP} rows={all} />
      </Section>
      <Section
        title="Warnings — Stores Needing Attention"
        note={
          active.length < RANKED
            ? `Only ${branches(active.length, 'active ')} qualify (branches with no sales or invoices in this range are excluded).`
            : 'Branches with no sales or invoices in this range are excluded from warnings.'
        }
      >
        <Rankings rankings={WARNINGS} rows={active} isWarning />
      </Section>
    </div>
  )
}

interface RankingsProps {
  rankings: readonly Ranking[]
  rows: readonly RankedBranch[]
  isWarning?: boolean
}

function Rankings({ rankings, rows, isWarning = false }: RankingsProps) {
  return (
    <div className="grid grid-cols-1 gap-x-8 gap-y-6 md:grid-cols-2 xl:grid-cols-3">
      {rankings.map((ranking) => (
        <RankingCard
          key={ranking.title}
          ranking={ranking}
          rows={rank(rows, ranking, isWarning)}
          isWarning={isWarning}
        />
      ))}
    </div>
  )
}

interface RankingCardProps {
  ranking: Ranking
  rows: readonly RankedBranch[]
  isWarning: boolean
}

/** Leaves a ranking for the report's paper, and names its place there. */
function usePaperRanking({ title, unit, label, of, withInvoices }: Ranking, rows: readonly RankedBranch[]) {
  const id = useId()
  useEffect(() => {
    ReportExportRegistry.setTable(id, {
      caption: title,
      rowNumbers: true,
      columns: [
        { key: 'branch', label: 'Branch' },
        { key: 'value', label, numeric: true, currency: unit === 'ZAR' },
        ...(withInvoices ? [{ key: 'invoices', label: 'Invoices', numeric: true }] : []),
      ],
      rows: rows.map((row) => ({
        branch: `${row.branch} (${row.code})`,
        value: of(row) ?? null,
        invoices: row.orders,
      })),
    })
    return () => ReportExportRegistry.removeTable(id)
  }, [id, title, unit, label, of, withInvoices, rows])
  return id
}

/** The five of a ranking, with a bar under each name that is as long as its value. */
function RankingCard({ ranking, rows, isWarning }: RankingCardProps) {
  const { title, unit, label, of, write, withInvoices } = ranking
  const paperId = usePaperRanking(ranking, rows)
  const longest = Math.max(...rows.map((row) => of(row) ?? 0), 0)
  return (
    <div data-report-table-id={paperId} className="min-w-0">
      <div className="flex items-baseline justify-between gap-2">
        <h3 className="font-medium">{title}</h3>
        <span className="shrink-0 text-muted-foreground text-xs">Unit: {unit}</span>
      </div>
      {rows.length === 0 ? (
        <p className="py-4 text-muted-foreground">No data</p>
      ) : (
        // Three stand side by side, and half a number reads like another one.
        <Table className="[&_:is(td,th)]:px-1.5">
          <TableHeader>
            <TableRow>
              <TableHead numeric>#</TableHead>
              <TableHead className="w-full">Branch</TableHead>
              <TableHead numeric>{label}</TableHead>
              {withInvoices && <TableHead numeric>Invoices</TableHead>}
            </TableRow>
          </TableHeader>
          <TableBody>
            {rows.map((row, place) => (
              <TableRow key={row.branch_id}>
                <TableCell numeric>{place + 1}</TableCell>
                <TableCell>
                  {row.branch} <span className="text-muted-foreground text-xs">{row.code}</span>
                  <div
                    aria-hidden
                    className={cn('mt-1 h-1 rounded-full', isWarning ? 'bg-destructive' : 'bg-drawn')}
                    style={{ width: `${longest > 0 ? Math.max(0, (of(row) ?? 0) / longest) * 100 : 0}%` }}
                  />
                </TableCell>
                <TableCell numeric>{write(of(row))}</TableCell>
                {withInvoices && <TableCell numeric>{count(row.orders)}</TableCell>}
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}
    </div>
  )
}
