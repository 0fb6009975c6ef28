import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleX, TriangleAlert } from 'lucide-react'
import { useEffect, useMemo } from 'react'
import { Link } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { ReportExportRegistry } from '@/frame/output/exportRegistry'
import { ReportActions } from '@/frame/output/ReportActions'
import { failureText } from '@/shared/failures/failures'
import { count, day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { FactRow } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { useBookPaper } from '../ledger/bookPaper'
import { type BookProps, keptBooksOf } from '../ledger/books'
import { financePath } from '../ledger/ledgerLinks'
import {
  backfillInvoiceNumbers,
  type ForensicFigures,
  type ForensicFinding,
  type ForensicScope,
  findingsOf,
  forensicFiguresOf,
  type Severity,
  verdictOf,
} from './forensicAudit'
import { PeriodBar } from './PeriodBar'
import { usePeriod } from './usePeriod'

const CONTAINER = 'report-forensic-audit'
const TABLE = 'forensic-findings'
const TITLE = 'Forensic Audit Report'

/** Whether a company's sales and books can be shown to an accountant or the revenue service. */
export function ForensicAuditPanel({ bookId, tenantId }: BookProps) {
  const { branchId, branchName } = usePortalContext().context
  const { data: books } = useQuery(keptBooksOf(tenantId))
  const isOneStore = books?.some(({ id, stores }) => id === bookId && branchId && stores.includes(branchId))
  const period = usePeriod(30)
  const { from, to } = period[0]
  const scope: ForensicScope = { ...period[0], bookId, branchId: isOneStore ? branchId : undefined }
  const { data, error, refetch, isFetching } = useQuery({
    ...forensicFiguresOf(scope),
    enabled: books !== undefined,
  })
  useBookPaper({
    ...{ id: CONTAINER, title: TITLE, bookId, store: isOneStore ? branchName : undefined },
    period: `${day(from)} to ${day(to)}`,
  })
  return (
    <div id={CONTAINER} className="grid grid-cols-1 gap-4">
      <PeriodBar period={period} isLoading={isFetching} onRefresh={refetch} label="Re-run">
        <ReportActions compact printContainerId={CONTAINER} reportTitle={TITLE} />
      </PeriodBar>
      <p className="text-muted-foreground">
        {isOneStore ? `Branch: ${branchName || 'current'}` : 'All branches (consolidated)'} ·
        Chartered-accountant-style integrity review across sales, VAT, payments, cash-up, and GL.
      </p>
      {error ? (
        <Alert variant="destructive" title="Audit failed">
          {failureText(error, 'Unable to run audit')}
        </Alert>
      ) : data === undefined ? (
        <Alert>
          Running full audit — this reads every completed sale, payment, cash-up, and journal entry…
        </Alert>
      ) : data.branches === 0 ? (
        <EmptyState
          title="No store sells into this book"
          description="Link your stores to the book, and their sales can be audited."
        />
      ) : (
        <Findings figures={data} scope={scope} />
      )}
    </div>
  )
}

const VERDICTS = { pass: 'success', warn: 'warning', fail: 'destructive' } as const

const PAPER_COLUMNS = [
  { key: 'title', label: 'Check' },
  { key: 'status', label: 'Status', width: 20 },
  { key: 'detail', label: 'Finding' },
  { key: 'fix', label: 'Recommended fix' },
]

function Findings({ figures, scope }: { figures: ForensicFigures; scope: ForensicScope }) {
  const findings = useMemo(() => findingsOf(figures), [figures])
  useEffect(() => {
    const rows = findings.map(({ title, severity, detail, fix = '—' }) => ({
      title,
      status: STATES[severity].text,
      detail,
      fix,
    }))
    ReportExportRegistry.setTable(TABLE, {
      columns: PAPER_COLUMNS,
      rows,
      rowNumbers: false,
      showTotals: false,
    })
    return () => ReportExportRegistry.removeTable(TABLE)
  }, [findings])
  const verdict = verdictOf(findings)
  const numberOf = (severity: Severity) => findings.filter((finding) => finding.severity === severity).length
  return (
    <>
      <StatRow>
        <StatCard label="Pass" icon={CircleCheck} color="success" value={count(numberOf('pass'))} />
        <StatCard label="Warnings" icon={TriangleAlert} color="warning" value={count(numberOf('warn'))} />
        <StatCard label="Failures" icon={CircleX} color="destructive" value={count(numberOf('fail'))} />
        <StatCard
          label="Sales (net)"
          value={money(figures.totalSales)}
          sub={`${count(figures.sales)} sales`}
        />
        <StatCard label="VAT collected" value={money(figures.totalVat)} sub="As the tills charged it" />
      </StatRow>
      <Alert variant={VERDICTS[verdict.severity]} title="Overall verdict">
        {verdict.text}
      </Alert>
      <Section title="Checks">
        <Table data-report-table-id={TABLE}>
          <TableHeader>
            <TableRow>
              <TableHead>Check</TableHead>
              <TableHead className="max-sm:hidden">Status</TableHead>
              <TableHead className="w-2/5 max-lg:hidden">Finding</TableHead>
              <TableHead className="max-lg:hidden">Recommended fix</TableHead>
              <TableHead className="max-sm:hidden print:hidden">Actions</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {findings.map((finding) => (
              <ForensicFindingRow key={finding.id} finding={finding} scope={scope} />
            ))}
          </TableBody>
        </Table>
      </Section>
      <FactRow
        facts={[
          { label: 'Branches', value: count(figures.branches) },
          { label: 'Completed sales', value: count(figures.sales) },
          { label: 'Sales excl. VAT', value: money(figures.totalSubtotal) },
          { label: 'Payments captured', value: money(figures.totalPaid) },
          { label: 'Payment gap', value: money(figures.totalSales - figures.totalPaid) },
          { label: 'Cash variance (abs)', value: money(figures.cashVarianceAbs) },
          { label: 'Journal entries', value: count(figures.journalCount) },
          { label: 'VAT201 returns', value: count(figures.vatReturnsCount) },
        ]}
      />
    </>
  )
}

const STATES = {
  pass: { needs: undefined, text: 'PASS' },
  warn: { needs: 'soon', text: 'WARNING' },
  fail: { needs: 'now', text: 'FAIL' },
} as const

function ForensicFindingRow({ finding, scope }: { finding: ForensicFinding; scope: ForensicScope }) {
  const { title, severity, detail, fix, metrics, route, canFix } = finding
  const { needs, text } = STATES[severity]
  const mend = useSave(() => backfillInvoiceNumbers(scope), {
    success: (number) => `Allocated invoice numbers to ${count(number)} sales.`,
    failure: 'Auto-fix failed',
    refresh: ['journal_entries', 'sales'],
  })
  const state = <State needs={needs}>{text}</State>
  const found = (
    <>
      <p className="text-pretty text-muted-foreground">{detail}</p>
      {metrics && (
        <p className="text-muted-foreground text-xs tabular-nums">
          {metrics.map(([label, value]) => `${label}: ${value}`).join(' · ')}
        </p>
      )}
    </>
  )
  const actions = (
    <div className="flex flex-wrap items-center gap-2 print:hidden">
      {canFix && (
        <Button size="sm" disabled={mend.isPending} onClick={() => mend.mutate()}>
          {mend.isPending ? 'Fixing…' : 'Fix now'}
        </Button>
      )}
      {route && (
        <Link to={financePath(scope.bookId, route)} className="underline underline-offset-4">
          Open
        </Link>
      )}
    </div>
  )
  return (
    <TableRow>
      <TableCell className="whitespace-normal align-top">
        <span className="flex justify-between gap-4 font-medium">
          {title} <span className="sm:hidden">{state}</span>
        </span>
        <div className="lg:hidden">{found}</div>
        {fix && <p className="text-pretty lg:hidden">{fix}</p>}
        <div className="sm:hidden">{actions}</div>
      </TableCell>
      <TableCell className="align-top max-sm:hidden">{state}</TableCell>
      <TableCell className="whitespace-normal align-top max-lg:hidden">{found}</TableCell>
      <TableCell className="whitespace-normal text-pretty align-top max-lg:hidden">{fix ?? '—'}</TableCell>
      <TableCell className="align-top max-sm:hidden print:hidden">{actions}</TableCell>
    </TableRow>
  )
}
