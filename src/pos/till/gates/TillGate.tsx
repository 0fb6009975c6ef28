/*
 * Goes through the obstacles to a sale in a fixed order and draws the first that applies: account,
 * terminal, permission, day-end lock, launcher, day without trade, missing shift. Only when none
 * is left does it draw the selling screen, hidden but with its state kept while the launcher lies
 * over it. The gates pass nothing back; they change the till's state, which this component
 * follows, and the order is then gone through again. Moving a check changes which screen wins when
 * two apply at once.
 */
import { Activity, type ComponentProps } from 'react'
import { backendNow } from '@/device/backendClock'
import { NonTradingDayGate } from '../../shift/NonTradingDayGate'
import { OpeningFloatScreen } from '../../shift/OpeningFloatScreen'
import { StartLauncher } from '../Launcher'
import { SellingScreen } from '../selling/SellingScreen'
import { isAtLauncher, useTill, useTillDialog, useTillState } from '../useTill'
import { AccessDenied, SignInNeeded, TerminalNeeded } from './AccessGates'
import { leaveTill } from './leaveTill'
import type { DayEndLock } from './lockedAfterDayEnd'
import { resumeAfterShiftOpened } from './lockedTill'
import { TerminalLocked } from './TerminalLocked'
import { useDayOff } from './useDayOff'
import { useOpenShift } from './useOpenShift'

/** The first that stands between this till and the next sale, or the till itself. */
export function TillGate({ isUserKnown }: { isUserKnown: boolean }) {
  const session = useTillState(({ place }) => place.session)
  const userId = useTillState(({ place }) => place.userId)
  const mayOpen = useTillState(({ place }) => place.permissions.pos_access === true)
  const isStarted = useTillState(({ staff }) => staff.staffSessionStarted)
  // A shift opened from the locked screen outweighs a lock that was read before it, so the gate
  // need not wait for a new answer.
  const isReopened = useTillState(({ shift }) => shift.shiftOpenedFromLock > 0)
  const cashSessionId = useTillState(({ shift }) => shift.cashSessionId)
  const { isShiftMissing, lock } = useOpenShift()
  const closedDay = useDayOff()
  const isBehindLauncher = useTillState(isAtLauncher)
  // What is drawn behind the launcher follows nothing by itself.
  useTillState(({ place }) => isBehindLauncher && place.catalogue)

  const isTerminal = Boolean(session?.branch_id)
  // Until isUserKnown is true, a missing user id may only mean that the account is still being
  // read. A session with a branch passes without any account.
  if (isUserKnown && !userId && !isTerminal) return <SignInNeeded />
  if (!session) return <TerminalNeeded />
  // Permissions are judged only once the user is known, or the refusal would flash up while they
  // load. They do not matter to a session with a branch.
  if (!isTerminal && isUserKnown && !mayOpen) return <AccessDenied />
  // Comes before the day without trade and the missing shift, so a drawer left out of the day-end
  // is asked for even if the branch is closed today.
  if (lock?.locked && isStarted && !isReopened) return <Locked {...lock} />
  // Terminals show theirs before any of this is there.
  if (!isStarted && session.customer_id && !isTerminal) return <StartLauncher />
  // The launcher already covers the screen here, so a gate that would follow is not drawn beneath
  // it. Without an open shift there is no selling screen to prepare either.
  if (isBehindLauncher && (closedDay || !cashSessionId)) return null
  if (closedDay) return <ClosedDay {...closedDay} />
  // Both are needed: the session id is set the moment a float is confirmed, while the search for
  // the shift may go on answering "missing" for a while. Without the second half the cashier would
  // be asked for the float twice.
  if (isShiftMissing && !cashSessionId) return <OpeningFloat />
  // Drawn while the cashier types his code, and does nothing before he has signed in.
  return (
    <Activity mode={isBehindLauncher ? 'hidden' : 'visible'}>
      <SellingScreen />
    </Activity>
  )
}

/**
 * The session is there, since TillGate has turned away a till without one before it comes here.
 */
function ClosedDay(day: NonNullable<ReturnType<typeof useDayOff>>) {
  const till = useTill()
  const { session, displayName, userId } = useTillState(({ place }) => place)
  const waiter = useTillState(({ staff }) => staff.activeWaiter)
  return (
    <NonTradingDayGate
      {...day}
      tenantId={session!.customer_id}
      branchId={session!.branch_id!}
      terminalId={session!.terminal_id}
      staffId={waiter?.id ?? userId}
      branchName={displayName}
      onExit={() => leaveTill(till)}
    />
  )
}

/**
 * One dialog switches between two screens: TerminalLocked asks for 'openingFloat', which opens it
 * and brings the float screen here, and going back closes it and shows the lock again.
 */
function Locked({ tradingDate, uncounted }: Extract<DayEndLock, { locked: true }>) {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('openingFloat')
  if (!open) return <TerminalLocked tradingDate={tradingDate} uncounted={uncounted} />
  return (
    <FloatScreen
      onSessionCreated={(...opened) => resumeAfterShiftOpened(till, ...opened)}
      onBack={() => onOpenChange(false)}
    />
  )
}

/**
 * The float for a till that is not locked. No dialog is open here that could be closed, so going
 * back ends the staff session and lets go of the waiter.
 */
function OpeningFloat() {
  const till = useTill()
  return (
    <FloatScreen
      onSessionCreated={(cashSessionId, openingFloat, day) => {
        // Taken from the backend's clock and not the device's, because the sales of the shift are
        // counted from this moment.
        const openedAt = backendNow().toISOString()
        // All four go in with one change, so whatever follows openedAt finds the session id beside
        // it. The id is what makes TillGate let the selling screen through.
        till.change('shift', { cashSessionId, openingFloat, openedAt, tradingDate: day ?? null })
      }}
      onBack={() => till.change('staff', { staffSessionStarted: false, activeWaiter: null })}
    />
  )
}

interface FloatScreenProps {
  onSessionCreated: ComponentProps<typeof OpeningFloatScreen>['onSessionCreated']
  onBack: () => void
}

/**
 * Shared by both ways of opening a shift, which differ only in what they do afterwards and on
 * going back. The float is put down to the active waiter, or to the signed-in account when there
 * is none.
 */
function FloatScreen(props: FloatScreenProps) {
  const { session, displayName, userId } = useTillState(({ place }) => place)
  const waiter = useTillState(({ staff }) => staff.activeWaiter)
  return (
    <OpeningFloatScreen
      {...props}
      branchId={session!.branch_id!}
      terminalId={session!.terminal_id}
      userId={waiter?.id ?? userId}
      businessName={displayName}
    />
  )
}
