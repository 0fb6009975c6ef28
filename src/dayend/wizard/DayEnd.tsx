/*
 * Renders the day-end wizard for the branch and tenant of the portal context, with the signed-in
 * user's id as the staff member. Without a branch it renders nothing at all.
 */
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import type { TradingDate } from '@/shared/tradingDay'
import DayEndWizard from './DayEndWizard'

/** The day end in the back office. */
export default function DayEnd({ tradingDate }: { tradingDate?: TradingDate }) {
  const { branchId, tenantId } = usePortalContext().context
  const { user } = useAuth()
  if (!branchId) return null
  return (
    <DayEndWizard
      branchId={branchId}
      tenantId={tenantId ?? null}
      staffId={user?.id ?? null}
      tradingDate={tradingDate}
    />
  )
}
