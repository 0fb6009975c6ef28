import { usePortalContext } from '@/core/portal/PortalProvider'
import { useOpenAt } from '@/frame/place/usePlaceInAddress'
import { tabPath } from '@/frame/tabs/officePage'
import { hasOfficePage } from '@/frame/tabs/officeTabs'
import { DayEndDashboard } from './DayEndDashboard'
import type { BranchDays } from './dayEnds'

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
      onOpenBranch={(branch) => open(branch, tabPath('cashup'))}
    />
  )
}
