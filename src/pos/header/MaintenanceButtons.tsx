import {
  Download,
  LayoutDashboard,
  ListTree,
  MonitorDown,
  Printer,
  RefreshCw,
  RotateCcw,
  Settings,
  Tag,
} from 'lucide-react'
import { isDesktop } from '@/core/shell/platform'
import { BarButton, LongBarButton } from './BarButton'

/** Each button is there only when its action is given. */
export interface Maintenance {
  onOpenSettings?: () => void
  onOpenActivityLog?: () => void
  onCacheCatalog?: () => unknown
  onCompleteSync?: () => unknown
  onSyncPricesNow?: () => unknown
  onSoftRefresh?: () => void
  onOpenQzSetup?: () => void
  onHardReset?: () => void
  onReturnDashboard?: () => void
}

export function MaintenanceButtons({ isCached, ...actions }: Maintenance & { isCached: boolean }) {
  // The Windows shell keeps what it needs by itself.
  const isBrowser = !isDesktop()
  return (
    <>
      {actions.onOpenSettings && (
        <BarButton icon={Settings} title="Terminal Settings" onClick={actions.onOpenSettings} />
      )}
      {actions.onOpenActivityLog && (
        <BarButton
          icon={ListTree}
          title="Terminal Activity Log — sales, connectivity, sync and print events"
          onClick={actions.onOpenActivityLog}
        />
      )}
      {actions.onCacheCatalog && isBrowser && (
        <LongBarButton
          icon={Download}
          title={
            isCached
              ? 'Cached & ready for offline. Click to re-cache.'
              : 'Cache — download products, images & templates for offline use'
          }
          runningTitle="Caching products, images & templates…"
          action={actions.onCacheCatalog}
        />
      )}
      {actions.onCompleteSync && (
        <LongBarButton
          icon={MonitorDown}
          title="Windows Complete Sync — download everything this terminal needs to trade offline AND upload any queued sales/cash-ups"
          runningTitle="Complete Sync — downloading catalog, users, permissions, printers… and uploading queued data"
          action={actions.onCompleteSync}
        />
      )}
      {actions.onSyncPricesNow && (
        <LongBarButton
          icon={Tag}
          title="Sync Prices Now — re-download latest product & branch prices and refresh the POS grid"
          runningTitle="Syncing latest prices from cloud…"
          action={actions.onSyncPricesNow}
        />
      )}
      {actions.onSoftRefresh && isBrowser && (
        <BarButton
          icon={RefreshCw}
          title="Refresh — re-sync products and layout"
          onClick={actions.onSoftRefresh}
        />
      )}
      {actions.onOpenQzSetup && (
        <BarButton
          icon={Printer}
          title="Printer setup — connect QZ Tray and download trust certificate"
          onClick={actions.onOpenQzSetup}
        />
      )}
      {actions.onHardReset && (
        <BarButton
          icon={RotateCcw}
          title="Reset — clears local cart & cache, reloads terminal (manager PIN required)"
          onClick={actions.onHardReset}
        />
      )}
      {actions.onReturnDashboard && (
        <BarButton icon={LayoutDashboard} title="Return to Dashboard" onClick={actions.onReturnDashboard} />
      )}
    </>
  )
}
