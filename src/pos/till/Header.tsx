import { useOnline } from '@/core/connectivity/useOnline'
import { sastDateString } from '@/shared/tradingDay'
import { resolveMissedDays } from '../cash-up/missedDays'
import { useExternalOrderCounts } from '../external-orders/useExternalOrders'
import { POSHeaderBar } from '../header/POSHeaderBar'
import { retryOfflineSync } from './background'
import { requestDashboardExit, requestLogout, requestRefresh } from './gates/exits'
import { requestHardReset } from './gates/hardReset'
import { PrintFailures } from './PrintFailures'
import { cacheCatalogForOffline, syncPricesNow } from './selling/catalogueActions'
import { useTill, useTillState } from './useTill'

export function Header() {
  const till = useTill()
  const place = useTillState(({ place }) => place)
  const saleCount = useTillState(({ screen }) => screen.saleCount)
  const openedAt = useTillState(({ shift }) => shift.openedAt)
  const missedDays = useTillState(({ shift }) => shift.missedDays)
  const syncSummary = useTillState(({ screen }) => screen.syncSummary)
  const waiter = useTillState(({ staff }) => staff.activeWaiter)
  const hasLine = useOnline()
  const isAdmin = place.userId !== null
  const { wooCount } = useExternalOrderCounts(place.session?.branch_id)
  return (
    <POSHeaderBar
      displayName={place.displayName}
      notice={<PrintFailures />}
      logoUrl={place.customerBranding?.logo_url}
      terminalCode={place.session?.terminal_code}
      // The sale path gives a line minutes to come back. The cashier sees at once that it is gone, here and at the foot.
      isOnline={hasLine}
      saleCount={saleCount}
      shiftStart={openedAt ? new Date(openedAt) : place.shiftStart}
      waiterName={waiter?.full_name}
      onlineOrdersCount={wooCount}
      onOpenOnlineOrders={() => void till.ask('onlineOrders')}
      tradingDate={sastDateString()}
      missedYesterday={missedDays !== null}
      onResolveMissed={() => void resolveMissedDays(till)}
      isOfflineCatalog={place.isUsingOfflineCatalog}
      syncSummary={syncSummary}
      isAdmin={isAdmin}
      onSwitchWaiter={() => till.change('staff', { launcherOverlayOpen: true })}
      onRunDiagnostic={() => void till.ask('connectivity')}
      onOpenSettings={() => void till.ask('terminalSettings')}
      onOpenActivityLog={() => void till.ask('activityLog')}
      onOpenQzSetup={() => void till.ask('qzSetup')}
      onRetrySync={() => retryOfflineSync(till)}
      onCacheCatalog={() => cacheCatalogForOffline(till)}
      onCompleteSync={() => void till.ask('completeSync')}
      onSyncPricesNow={() => syncPricesNow(till)}
      onSoftRefresh={() => requestRefresh(till)}
      onHardReset={() => requestHardReset(till)}
      onReturnDashboard={isAdmin ? () => requestDashboardExit(till) : undefined}
      onLogout={() => requestLogout(till)}
    />
  )
}
