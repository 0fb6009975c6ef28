import { BarChart3, BookOpen } from 'lucide-react'
import { Suspense, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { ErrorBoundary } from '@/core/errors/ErrorBoundary'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { ChosenBranch } from '@/frame/output/chosenBranch'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { REPORT_CATALOGUE, type ReportDefinition } from './catalogue'
import { addressedReport } from './offeredReports'
import { BookChoice, BranchChoice } from './PlaceChoices'
import { ReportFrame } from './ReportFrame'
import { ReportList } from './ReportList'
import { useListPlace } from './useListPlace'
import { type ReportPlaceChoice, useReportPlace } from './useReportPlace'

const SCREENS = new Map(
  REPORT_CATALOGUE.flatMap(({ id, load }) => (load ? [[id, loadedOnDemand(load)] as const] : [])),
)

const ViewsAndSchedules = loadedOnDemand(() => import('../schedules/ViewsAndSchedules'))

/** What stays in the address from one report to the next. Each has days of its own. */
const KEPT = ['tab', 'company', 'branch', 'store', 'book']

export default function ReportsCenter({ fixedBranchId }: { fixedBranchId?: string }) {
  const { tenantId } = usePortalContext().context
  if (!tenantId) {
    return <NoticeCard icon={BarChart3} title="Reports Center" text="Select a company to see its reports." />
  }
  return <CompanyReports tenantId={tenantId} fixedBranchId={fixedBranchId} />
}

interface CompanyReportsProps {
  tenantId: string
  fixedBranchId: string | undefined
}

function CompanyReports({ tenantId, fixedBranchId }: CompanyReportsProps) {
  const { mayManage, isAsking } = useMayManage('view_analytics', tenantId)
  const [params] = useSearchParams()
  const navigate = useNavigate()
  const [search, setSearch] = useState('')
  const place = useReportPlace(tenantId, fixedBranchId)
  const isBranch = Boolean(fixedBranchId)
  const report = addressedReport(params.get('report'), isBranch)
  useListPlace(report?.id)

  const pathOf = (report?: string) => {
    const kept = [...params].filter(([name]) => KEPT.includes(name))
    return `/dashboard?${new URLSearchParams(report ? [...kept, ['report', report]] : kept)}`
  }
  if (isAsking) return <PageSkeleton />
  if (!mayManage) {
    return (
      <NoticeCard
        icon={BarChart3}
        title="You have no right to this page"
        text="Ask your administrator, who can give it to you."
      />
    )
  }
  if (report) {
    return <OpenReport key={report.id} report={report} tenantId={tenantId} place={place} backTo={pathOf()} />
  }
  const view = params.get('view') === 'schedules' ? 'schedules' : 'reports'
  return (
    <>
      <PageHeader
        title="Reports Center"
        subtitle={
          <span className="max-lg:hidden">
            Every operational and financial report in one place. Click any report to open it as a printable,
            emailable document.
          </span>
        }
      />
      <Tabs
        value={view}
        onValueChange={(next) => {
          const path = pathOf()
          void navigate(next === 'reports' ? path : `${path}&view=${next}`, { replace: true })
        }}
        className="shrink-0 print:hidden"
      >
        <TabsList>
          <TabsTrigger value="reports">Reports</TabsTrigger>
          <TabsTrigger value="schedules">Views & Schedules</TabsTrigger>
        </TabsList>
      </Tabs>
      {view === 'schedules' ? (
        <Suspense fallback={<PageSkeleton />}>
          <ViewsAndSchedules />
        </Suspense>
      ) : (
        <ReportList place={place} isBranch={isBranch} search={search} onSearch={setSearch} pathOf={pathOf} />
      )}
    </>
  )
}

interface OpenReportProps {
  report: ReportDefinition
  tenantId: string
  place: ReportPlaceChoice
  backTo: string
}

function OpenReport({ report, tenantId, place, backTo }: OpenReportProps) {
  const { id, name, description, needsBook, hqOnly, mayNarrow, ofCompany } = report
  const { book, branchId, branchName } = place
  const isOfBranches = !needsBook && (!hqOnly || mayNarrow) && !ofCompany
  const scope = isOfBranches ? branchName : 'All branches'
  const chip = needsBook ? { label: 'Book', value: book?.name ?? '' } : { label: 'Scope', value: scope ?? '' }
  const Screen = SCREENS.get(id)!
  return (
    <ReportFrame
      id={`rpt-${id}`}
      title={name}
      subtitle={description}
      chips={[chip]}
      backTo={backTo}
      controls={
        <>
          {isOfBranches && place.branches?.length !== 0 && <BranchChoice place={place} />}
          {needsBook && book && <BookChoice place={place} />}
        </>
      }
    >
      {needsBook && !book ? (
        <WithoutBook place={place} />
      ) : (
        <ErrorBoundary>
          <Suspense fallback={<ReportLoading />}>
            <ChosenBranch value={isOfBranches && branchId ? branchName : undefined}>
              <Screen customerId={tenantId} branchId={isOfBranches ? branchId : ''} bookId={book?.id ?? ''} />
            </ChosenBranch>
          </Suspense>
        </ErrorBoundary>
      )}
    </ReportFrame>
  )
}

function WithoutBook({ place: { books, booksError, readBooks } }: { place: ReportPlaceChoice }) {
  if (booksError) return <LoadError what="The accounting books" error={booksError} onRetry={readBooks} />
  if (!books) return <ReportLoading />
  return (
    <EmptyState
      icon={BookOpen}
      title="No accounting book available"
      description="Create a book in Finance > Books before running this report."
    />
  )
}
