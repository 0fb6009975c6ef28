/*
 * Lays out the screen on which goods are sold: banners and header on top, browsing and the order
 * beside each other below. While the launcher overlay is open, that part stays mounted but can't
 * be reached.
 */
import type { ReactNode } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { SyncStalenessBanner } from '@/terminal/connectivity/SyncStalenessBanner'
import { HDCBanner } from '@/terminal/pastDay/HDCBanner'
import { cn } from '@/ui/cn'
import { Browsing } from './Browsing'
import { Header } from './Header'
import { LauncherOverlay } from './Launcher'
import { OrderSide } from './OrderSide'
import { SaleDialogs } from './SaleDialogs'
import { TapToStart } from './TapToStart'
import { useTillState } from './useTill'

export function SellingScreen() {
  // Dialogs, overlay and TapToStart stand outside the wrapper: within it they would become inert
  // together with the sale, and nobody could use the launcher to unlock it.
  return (
    <div
      className={cn(
        'tillora-pos-shell flex h-dvh flex-col overflow-hidden',
        isAndroidTerminal() && 'tillora-android-terminal',
      )}
    >
      <OutOfReachWhenLocked>
        <HDCBanner />
        <SyncStalenessBanner />
        <Header />
        <div className="flex min-h-0 flex-1">
          <Browsing />
          <OrderSide />
        </div>
      </OutOfReachWhenLocked>
      <SaleDialogs />
      <LauncherOverlay />
      <TapToStart />
    </div>
  )
}

/** The launcher only covers the sale: the keyboard would still walk through it. */
function OutOfReachWhenLocked({ children }: { children: ReactNode }) {
  const isLocked = useTillState(({ staff }) => staff.launcherOverlayOpen)
  // With "contents" the div has no box of its own, so banners and header remain direct items of
  // the column.
  return (
    <div inert={isLocked} className="contents">
      {children}
    </div>
  )
}
