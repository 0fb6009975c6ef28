import { LogOut } from 'lucide-react'
import type { ReactNode } from 'react'
import type { TradingDate } from '@/shared/tradingDay'
import { BootSyncStatusDot } from '@/terminal/bootSync/BootSyncStatusDot'
import { cn } from '@/ui/cn'
import { BarButton } from './BarButton'
import { BarClock } from './BarClock'
import { BarStates, type States } from './BarStates'
import { type Maintenance, MaintenanceButtons } from './MaintenanceButtons'
import { StaffChip } from './StaffChip'

export interface POSHeaderBarProps extends States, Maintenance {
  displayName: string
  logoUrl?: string | null
  terminalCode?: string | null
  saleCount: number
  shiftStart: Date
  waiterName?: string | null
  onSwitchWaiter: () => void
  onlineOrdersCount?: number
  onOpenOnlineOrders?: () => void
  tradingDate?: TradingDate
  /** What everybody at the till must see at once. */
  notice?: ReactNode
  /** Somebody is signed in to the back office on this device. */
  isAdmin?: boolean
  onLogout: () => void
}

const OFFLINE = 'Offline mode — sales are saved locally and will sync when connection returns'

/** Who and where the till is, what needs attention, and what keeps the terminal going. */
export function POSHeaderBar({
  displayName,
  logoUrl,
  terminalCode,
  saleCount,
  shiftStart,
  waiterName,
  onSwitchWaiter,
  onlineOrdersCount = 0,
  onOpenOnlineOrders,
  tradingDate,
  notice,
  isAdmin = false,
  onReturnDashboard,
  onLogout,
  ...more
}: POSHeaderBarProps) {
  return (
    <header
      title={more.isOnline ? undefined : OFFLINE}
      className={cn(
        // What a hand-held till has no room for can be swiped into sight.
        'group/bar flex h-14 shrink-0 items-center border-b px-2 max-sm:overflow-x-auto max-sm:[scrollbar-width:none]',
        more.isOnline ? 'bg-card' : 'border-warning bg-warning/10',
      )}
    >
      <div title={displayName} className="flex min-w-0 shrink-[9] items-center gap-2 pr-3 pl-1 max-md:hidden">
        {logoUrl && <img src={logoUrl} alt="" className="h-9 max-w-24 shrink-0 object-contain" />}
        <strong className="truncate font-semibold max-lg:hidden">{displayName}</strong>
      </div>
      {terminalCode && (
        <code
          title="Terminal code"
          className="mr-4 shrink-0 font-sans text-muted-foreground text-sm max-xl:hidden"
        >
          {terminalCode}
        </code>
      )}
      {waiterName && (
        <StaffChip
          name={waiterName}
          onSwitch={onSwitchWaiter}
          onlineOrdersCount={onlineOrdersCount}
          onOpenOnlineOrders={onOpenOnlineOrders}
        />
      )}
      {/* Takes what is free, so that no button moves when it appears. */}
      <div className="@container flex min-w-0 grow basis-0 justify-center px-2">{notice}</div>
      <div className="flex shrink-0 items-center group-has-[[role=alert]]/bar:hidden">
        <BarClock saleCount={saleCount} shiftStart={shiftStart} tradingDate={tradingDate} />
      </div>
      <BarStates {...more} />
      <BootSyncStatusDot />
      <MaintenanceButtons
        {...more}
        isCached={more.isOfflineCatalog ?? false}
        onReturnDashboard={isAdmin ? onReturnDashboard : undefined}
      />
      <BarButton icon={LogOut} title="Logout" onClick={onLogout} />
    </header>
  )
}
