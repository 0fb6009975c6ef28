import { useOpenAt } from '@/backoffice/place/usePlaceInAddress'
import { tabPath } from '@/backoffice/tabs/officePage'
import { hasOfficePage } from '@/backoffice/tabs/officeTabs'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/State'
import { DayEndDashboard } from './DayEndDashboard'
import { counted } from './DayEndRow'
import { type BranchDays, dayLabel } from './dayEnds'

const WIZARD = tabPath('day-end')

/** Which of the user's shops have closed, for whoever has several. */
export function CompanyDayEnds() {
  const { tenantId, tenantName } = usePortalContext().context
  const openAt = useOpenAt()
  if (!tenantId) return null
  const open = ({ branchId, branchName }: BranchDays, path: string) =>
    openAt(path, { type: 'branch', tenantId, tenantName, branchId, branchName: branchName ?? undefined })
  return (
    <DayEndDashboard
      tenantId={tenantId}
      onRun={
        hasOfficePage('branch', WIZARD) ? (branch, date) => open(branch, `${WIZARD}&date=${date}`) : undefined
      }
      branchNote={(branch) => (
        <>
          {branch.lateSales > 0 && (
            <State needs="soon">{counted(branch.lateSales, 'late sale')} to review</State>
          )}
          <LastClosed branch={branch} />
          <Button variant="link" size="sm" onClick={() => open(branch, tabPath('cashup'))}>
            Open
          </Button>
        </>
      )}
    />
  )
}

function LastClosed({ branch }: { branch: BranchDays }) {
  const last = branch.days.find(({ closure }) => closure)
  return (
    <span className="text-muted-foreground tabular-nums">
      {last?.closure
        ? `${dayLabel(last.trading_date)} closed ${dateTime(last.closure.closed_at)}`
        : 'Never closed in these days'}
    </span>
  )
}
