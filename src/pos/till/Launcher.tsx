import { clockIn } from '../staff/clockIn'
import { StaffLauncher } from '../staff/StaffLauncher'
import { enterTillFullscreen } from './fullscreen'
import { signInAtTill } from './gates/signIn'
import { TapToStart } from './gates/TapToStart'
import { useTill, useTillState } from './useTill'

/** Before anybody has signed in since the till was opened. What it leads to is there once it has been drawn. */
export function StartLauncher() {
  const till = useTill()
  const session = useTillState(({ place }) => place.session)
  const place = usePlaceName()
  const isOnline = useTillState(({ place }) => place.isOnline)
  return (
    <>
      <StaffLauncher
        tenantId={session?.customer_id}
        branchId={session?.branch_id}
        place={place}
        onLogin={(staff) => {
          if (!document.fullscreenElement) void enterTillFullscreen(till)
          signInAtTill(till, staff)
          void clockIn(staff)
        }}
        onOpenDrawer={async () => {
          const { requestDrawerOpen } = await import('../quick/cashDrawer')
          await requestDrawerOpen(till, 'waiter_login_more')
        }}
        onReports={
          session?.branch_id
            ? async () => (await import('../reports/openReports')).openSalesReports(till)
            : undefined
        }
        onReprint={session?.branch_id ? () => void till.ask('reprint') : undefined}
        onCashUp={
          session?.branch_id ? async () => (await import('../cash-up/cashUp')).startCashUp(till) : undefined
        }
        onReceiveGoods={isOnline ? (code) => void till.ask('receiveGoods', code) : undefined}
        onQzSetup={() => void till.ask('qzSetup')}
        onTerminalSettings={() => void till.ask('terminalSettings')}
        onExitProgram={async () => (await import('./gates/exits')).exitProgram(till)}
      />
      <TapToStart />
    </>
  )
}

/** Over the till between two sales, with everything under it as it was. */
export function LauncherOverlay() {
  const till = useTill()
  const session = useTillState(({ place }) => place.session)
  const place = usePlaceName()
  const isOnline = useTillState(({ place }) => place.isOnline)
  const isOpen = useTillState(({ staff }) => staff.launcherOverlayOpen)
  if (!isOpen || !session?.customer_id) return null
  return (
    <div className="fixed inset-0 z-40 bg-background">
      <StaffLauncher
        tenantId={session.customer_id}
        branchId={session.branch_id}
        place={place}
        onLogin={(staff) => signInAtTill(till, staff)}
        onReprint={() => void till.ask('reprint')}
        onReceiveGoods={isOnline ? (code) => void till.ask('receiveGoods', code) : undefined}
        onQzSetup={() => void till.ask('qzSetup')}
        onTerminalSettings={() => void till.ask('terminalSettings')}
      />
    </div>
  )
}

const usePlaceName = () =>
  useTillState(({ place }) => [place.displayName, place.session?.terminal_code].filter(Boolean).join(' · '))
