import { Search } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { managesAt } from '@/frame/permissions/managesAt'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { count } from '@/shared/officeText'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { EmptyState } from '@/ui/page/EmptyState'
import { REPORT_CATEGORIES, type ReportDefinition } from './catalogue'
import { offeredReports, searchReports } from './offeredReports'
import { BookChoice, BranchChoice } from './PlaceChoices'
import { ReportCard } from './ReportCard'
import { useFavourites } from './useFavourites'
import type { ReportPlaceChoice } from './useReportPlace'

interface ReportListProps {
  place: ReportPlaceChoice
  isBranch: boolean
  search: string
  onSearch: (text: string) => void
  pathOf: (report: string) => string
}

/** The reports by category, and above them those that this browser's people look at most. */
export function ReportList({ place, isBranch, search, onSearch, pathOf }: ReportListProps) {
  const { isEnabled } = useCompanyOptions()
  const { isFavourite, toggle } = useFavourites()
  const keepsBook = place.books && place.books.length > 0
  // Whoever may open a book learns here what it would be good for.
  const { tenantId = '' } = usePortalContext().context
  const { data: rights } = useOwnRights()
  const mayOpenBook = Boolean(rights && managesAt(rights, 'manage_finance', tenantId, null))
  const offered = offeredReports({ isBranch, isEnabled, keepsBook: mayOpenBook || keepsBook })
  const found = searchReports(offered, search)
  const sections = Object.entries(REPORT_CATEGORIES).map(([key, { label }]) => ({
    label,
    reports: found.filter(({ category }) => category === key),
  }))
  const all = [{ label: 'Favorites', reports: offered.filter(({ id }) => isFavourite(id)) }, ...sections]

  const card = (report: ReportDefinition) => (
    <ReportCard
      key={report.id}
      report={report}
      to={pathOf(report.id)}
      isFavourite={isFavourite(report.id)}
      onToggleFavourite={() => toggle(report.id)}
    />
  )
  return (
    <>
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2 print:hidden">
        <SearchField text={search} onType={onSearch} placeholder="Search reports…" />
        {!isBranch && <BranchChoice place={place} />}
        {keepsBook && <BookChoice place={place} />}
      </div>
      {all.map(
        ({ label, reports }) =>
          reports.length > 0 && (
            <section key={label} aria-label={label} className="mt-3">
              <h2 className="mb-2 font-semibold">
                {label} <span className="font-normal text-muted-foreground">{count(reports.length)}</span>
              </h2>
              <ul className="grid gap-2 sm:grid-cols-2 lg:grid-cols-3 2xl:grid-cols-4">
                {reports.map(card)}
              </ul>
            </section>
          ),
      )}
      {found.length === 0 && (
        <EmptyState
          icon={Search}
          title="No report found"
          description="Search for what it shows, such as refunds or stock."
        />
      )}
    </>
  )
}
