/*
 * Holds the branch and period for a set of stock reports and shows each report on a tab. The
 * user's context, the chosen filters, the branch list and the company details are joined into one
 * `scope` object, which is all that a report receives. The filters live above the tabs, so a
 * change of branch or period applies to every report.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { PeriodDay } from '@/frame/output/PeriodDay'
import { REPORT_COPYRIGHT_LINE, REPORT_PROPERTY_NOTICE } from '@/frame/output/paperLook'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { Select } from '@/ui/fields/Select'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { CountAccuracy } from './CountAccuracy'
import { ItemRecordCard } from './ItemRecordCard'
import { NegativeStock } from './NegativeStock'
import { ShrinkageTrend } from './ShrinkageTrend'
import { companyLogo, type StockReportScope } from './stockReports'
import { TopLossItems } from './TopLossItems'

/** Most branches count monthly: three of them show a trend. */
const USUAL_DAYS = 90

/** What counts and movements say about the stock of a branch, or of them all. */
export default function StockReportsPanel() {
  const { context } = usePortalContext()
  const { tenantId = '', tenantName, branchId: ownBranch, branchName } = context
  // Read once when the panel opens, so the period does not shift under the user if the day changes
  // meanwhile.
  const [today] = useState(() => sastDateString())
  // Ninety days back from today: 31 March in a common year gives 31 December.
  const [from, setFrom] = useState(() => addDays(today, -USUAL_DAYS))
  const [to, setTo] = useState(today)
  // An empty string is the value of the "All branches" option.
  const [chosen, choose] = useState('')
  // Without a tenant neither this query nor the next one starts, and the list stays empty.
  const { data: branches = [] } = useQuery({ ...activeBranchesOf(tenantId), enabled: Boolean(tenantId) })
  const { data: company } = useQuery({ ...companyLogo(tenantId), enabled: Boolean(tenantId) })
  // A branch in the user's context wins over the filter. `||` turns the empty choice into
  // undefined, and a report reads a missing `branchId` as all branches.
  const branchId = ownBranch || chosen || undefined
  // The memo keeps `scope` the same object while its parts are unchanged. The branch name is
  // looked up in the list and falls back to the name in the context, which covers the time before
  // the list has loaded; with all branches it stays undefined. `||` also passes over an empty
  // company name.
  const scope = useMemo(
    (): StockReportScope => ({
      tenantId,
      organisation: company?.name || tenantName || 'Tillora',
      logoUrl: company?.logo_url ?? undefined,
      branchId,
      branch: branchId && (branches.find(({ id }) => id === branchId)?.name ?? branchName),
      branches,
      from,
      to,
    }),
    [tenantId, tenantName, company, branchId, branchName, branches, from, to],
  )
  // Someone with a branch of their own gets no branch filter, since their branch would override
  // any choice. The filters are left off paper.
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-center gap-3 print:hidden">
        {!ownBranch && (
          <Select
            aria-label="Branch"
            className="w-60"
            options={[
              { value: '', label: 'All branches' },
              ...branches.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            value={chosen}
            onValueChange={choose}
          />
        )}
        <PeriodDay label="From" value={from} onChange={setFrom} />
        <PeriodDay label="To" value={to} onChange={setTo} />
      </div>
      <TabbedSections
        tabs={[
          { value: 'shrinkage', label: 'Shrinkage Trend', content: <ShrinkageTrend scope={scope} /> },
          { value: 'losses', label: 'Top Loss Items', content: <TopLossItems scope={scope} /> },
          { value: 'card', label: 'Item Record Card', content: <ItemRecordCard scope={scope} /> },
          { value: 'accuracy', label: 'Count Accuracy', content: <CountAccuracy scope={scope} /> },
          { value: 'negative', label: 'Negative Stock', content: <NegativeStock scope={scope} /> },
        ]}
      />
      <footer className="text-center text-muted-foreground text-xs">
        <p>{REPORT_COPYRIGHT_LINE}</p>
        <p className="italic">{REPORT_PROPERTY_NOTICE}</p>
      </footer>
    </div>
  )
}
