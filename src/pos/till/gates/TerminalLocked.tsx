/*
 * Shows that the day is closed and offers the ways on from there: approve a day-end that waits on
 * this till, count a drawer that was left out, open a new shift, sign out, or undo the day-end.
 * What is offered follows from two independent facts, whether a waiting closure needs a manager
 * and whether a drawer is uncounted. Approval and rollback both ask for a manager first and do
 * nothing without one. Opening a shift only raises the 'openingFloat' dialog; Locked in TillGate
 * sees it open and draws the float screen in place of this one.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Lock } from 'lucide-react'
import { useState } from 'react'
import { allowQueuedClosure } from '@/dayend/offlineCashUp'
import { longDay } from '@/dayend/wizard/dayNames'
import { useWaitingDayEnd } from '@/dayend/wizard/useWaitingDayEnd'
import { waitsForManager } from '@/device/queue/queueRecords'
import type { TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { startCashUp } from '../../cash-up/cashUp'
import { useTill, useTillState } from '../useTill'
import { BackToDashboard } from './AccessGates'
import type { OpenCashSession } from './cashSession'
import { GateFrame } from './GateFrame'
import { rollbackDayEndFromLock, signOutFromLockedTerminal } from './lockedTill'

interface TerminalLockedProps {
  tradingDate: TradingDate
  /** The day was closed without this till: its drawer is counted before anything else. */
  uncounted: OpenCashSession | null
}

/** After the day end: nobody sells until a new shift is opened. */
export function TerminalLocked({ tradingDate, uncounted }: TerminalLockedProps) {
  const till = useTill()
  const [isRollingBack, setRollingBack] = useState(false)
  const queryClient = useQueryClient()
  const branchId = useTillState(({ place }) => place.session?.branch_id) ?? ''
  const waiting = useWaitingDayEnd(branchId, tradingDate)
  // With no closure waiting, the day-end is shown as completed and no PIN is asked for.
  const needsManager = waiting !== undefined && waitsForManager(waiting)
  const date = longDay(tradingDate)

  // Lets the closure that waits on this till go ahead under the manager's name. The queries of the
  // branch's closures are made stale only after that has succeeded, so that they are not read
  // again too early.
  async function allow() {
    const manager = await till.ask('managerOverride', {
      permission: 'close_day',
      title: 'Allow this day-end',
      description: `${date} is closed with the counts that wait on this till.`,
    })
    // `waiting` is the closure from the draw in which the button was tapped. Another one turning
    // up while the PIN is typed is therefore not approved by mistake.
    if (!manager || !waiting) return
    try {
      await allowQueuedClosure(waiting.id, manager)
      await queryClient.invalidateQueries({ queryKey: ['day_end_closures', branchId] })
    } catch (error) {
      // Catches a failure of the approval, which leaves the cached closures as they were.
      notify.error(error)
    }
  }

  // Unlike the approval above, this asks with onlineOnly, and for another permission:
  // manage_day_end instead of close_day.
  async function rollBack() {
    const manager = await till.ask('managerOverride', {
      permission: 'manage_day_end',
      title: 'Rollback Day-End',
      description: `This will undo the day-end for ${date} and unlock the terminal. Manager PIN required.`,
      onlineOnly: true,
    })
    if (!manager) return
    // Set only after a manager has answered, so a dismissed dialog leaves the buttons as they
    // were. From here the fieldset disables all of its buttons at once, and no shift can be opened
    // nor drawer counted while the day-end is being undone.
    setRollingBack(true)
    // The buttons come back whether the rollback succeeds or fails. After a failure this screen is
    // still here and has to be usable.
    await rollbackDayEndFromLock(till, tradingDate, manager).finally(() => setRollingBack(false))
  }

  // An uncounted drawer replaces the button for a new shift, because its cash must be counted
  // first. A missing approval does not: it only makes that button the secondary one, so a new
  // shift can be opened while yesterday's closure still waits for its manager. The fieldset has
  // the class "contents" so that its buttons lie directly in the grid of the frame.
  return (
    <GateFrame
      icon={Lock}
      title="Terminal Locked"
      text={
        <>
          {needsManager ? (
            <p className="text-foreground">
              The day-end for <strong>{date}</strong> was made without a line, and a manager has to allow it.
              Until then the branch's day stays open. The counts are kept on this till.
            </p>
          ) : (
            <p>
              Day-end has been completed for <strong className="text-foreground">{date}</strong>. The terminal
              is locked until the next trading day begins.
            </p>
          )}
          {uncounted && (
            <p className="text-foreground">
              This till was left out of it. Count its drawer first: the next day-end takes its cash.
            </p>
          )}
          <p className="text-sm">
            The terminal will unlock when a new shift is opened (opening cash-up / float). Date rollover alone
            will NOT unlock it.
          </p>
        </>
      }
    >
      <fieldset className="contents" disabled={isRollingBack}>
        {needsManager && (
          <Button size="lg" onClick={allow}>
            Enter Manager PIN
          </Button>
        )}
        {uncounted ? (
          <Button size="lg" onClick={() => void startCashUp(till)}>
            Count This Till's Drawer
          </Button>
        ) : (
          <Button
            size="lg"
            variant={needsManager ? 'outline' : 'default'}
            title="Open a new shift (opening cash-up / float) — this unlocks the terminal for the new trading day"
            onClick={() => void till.ask('openingFloat')}
          >
            Open New Shift / Opening Cash-Up
          </Button>
        )}
        <Button variant="outline" size="lg" onClick={() => signOutFromLockedTerminal(till)}>
          Terminal Login
        </Button>
        <BackToDashboard />
        <Button
          variant="outline"
          size="lg"
          className="text-destructive"
          title="Rollback the day-end if it was completed by mistake (requires manager PIN)"
          onClick={rollBack}
        >
          {isRollingBack ? 'Rolling back…' : 'Rollback Day-End'}
        </Button>
      </fieldset>
      {!uncounted && (
        <p className="text-muted-foreground text-sm">
          Tip: clicking <strong className="text-foreground">Open New Shift</strong> launches the opening
          cash-up dialog. Once you confirm the opening float, the terminal unlocks for today's trading.
        </p>
      )}
    </GateFrame>
  )
}
