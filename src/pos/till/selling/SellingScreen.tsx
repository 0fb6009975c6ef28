import type { ReactNode } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { HDCBanner } from '@/terminal/capturePastDay/HDCBanner'
import { DiskBanner } from '@/terminal/connectivity/DiskBanner'
import { SyncStalenessBanner } from '@/terminal/connectivity/SyncStalenessBanner'
import { cn } from '@/ui/cn'
import { Scanner } from '../../quick/Scanner'
import { TapToStart } from '../gates/TapToStart'
import { Header } from '../Header'
import { LauncherOverlay } from '../Launcher'
import { useIsOccupied, useTillState } from '../useTill'
import { Browsing } from './Browsing'
import { OrderSide } from './OrderSide'
import { SaleDialogs } from './SaleDialogs'

export function SellingScreen() {
  return (
    <>
      <Lockable>
        <HDCBanner />
        <SyncStalenessBanner />
        <DiskWarning />
        <Header />
        <Sides>
          <Browsing />
          <OrderSide />
        </Sides>
      </Lockable>
      <Scanner />
      <SaleDialogs />
      <LauncherOverlay />
      <TapToStart />
    </>
  )
}

/** Goods at the left, order at the right. On a hand-held till one of them, above the way to pay. */
function Sides({ children }: { children: ReactNode }) {
  const isOrderShown = useTillState(({ screen }) => screen.isOrderShown)
  return (
    <div
      data-shows={isOrderShown ? 'order' : 'goods'}
      className={cn(
        'flex min-h-0 flex-1 max-sm:grid max-sm:grid-cols-[auto_minmax(0,1fr)] max-sm:grid-rows-[minmax(0,1fr)]',
        'max-sm:*:last:col-span-2 max-sm:data-[shows=order]:*:not-last:hidden',
      )}
    >
      {children}
    </div>
  )
}

const DiskWarning = () => <DiskBanner isOccupied={useIsOccupied(true)} />

/** Under the launcher the till stays as it was, but takes neither focus nor keys: the next code belongs to the launcher. */
function Lockable({ children }: { children: ReactNode }) {
  const isLocked = useTillState(({ staff }) => staff.launcherOverlayOpen)
  return (
    <div
      inert={isLocked}
      className={cn(
        'tillora-pos-shell flex h-dvh flex-col overflow-hidden',
        isAndroidTerminal() && 'tillora-android-terminal',
      )}
    >
      {children}
    </div>
  )
}
