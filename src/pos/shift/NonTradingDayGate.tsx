/*
 * Shows a closed-day notice instead of the till and lets a manager open it all the same. The
 * dialog hands the approving manager to one function, which starts the record of the override,
 * adds an audit line if the approval has no id, waits a short while for the record and then tells
 * the caller to go on. The record may fail or be late without keeping the till shut.
 */
import { CalendarOff } from 'lucide-react'
import { useState } from 'react'
import { recordTradingDayOverride } from '@/dayend/tradingDayOverride'
import { longDay } from '@/dayend/wizard/dayNames'
import { ManagerOverrideDialog } from '@/device/staff/ManagerOverrideDialog'
import type { Approver } from '@/device/staff/managerOverride'
import type { TradingDate } from '@/shared/tradingDay'
import { withTimeout } from '@/shared/withTimeout'
import { allowedBy, posAudit } from '@/terminal/session/posAudit'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { GateFrame } from '../till/gates/GateFrame'

interface NonTradingDayGateProps {
  tenantId?: string | null
  branchId: string
  terminalId?: string | null
  /** Who stands at the till. */
  staffId?: string | null
  branchName?: string | null
  tradingDate: TradingDate
  /**
   * Shown to the cashier, with a standard sentence when it is empty. It is not the reason that is
   * written to the record.
   */
  reason?: string | null
  /**
   * Called once the record is written, has failed or has taken too long, so it is no proof that
   * the record exists.
   */
  onOverrideApproved: () => void
  onExit: () => void
}

/**
 * The same words go into the override record and the audit line.
 */
const REASON = 'Exception trading — non-trading day'

/** This till opens at once; the others only wait for the record. */
const RECORD_LIMIT_MS = 2500

/** Stands in place of the till on a day on which the branch is closed. */
export function NonTradingDayGate({
  tenantId,
  branchId,
  terminalId,
  staffId,
  branchName,
  tradingDate,
  reason,
  onOverrideApproved,
  onExit,
}: NonTradingDayGateProps) {
  const [isAsking, setIsAsking] = useState(false)
  const [isRecording, setIsRecording] = useState(false)

  // Runs after the dialog has authorised somebody. The approval is passed on only when both the
  // user and the approval have an id; otherwise it is null, and the manager is named by user id
  // alone.
  async function open(manager: Approver) {
    const { userId, approvalId } = manager
    setIsRecording(true)
    // Started here but awaited further down, so that the audit line is on its way before the wait
    // begins.
    const recording = recordTradingDayOverride({
      tenantId: tenantId ?? null,
      branchId,
      terminalId,
      tradingDate,
      openedBy: staffId,
      managerUserId: userId,
      reason: REASON,
      approval: userId && approvalId ? { managerId: userId, approvalId } : null,
    })
    // Without a line nobody else learns of the day, but that it was opened here must be found later.
    if (!approvalId) {
      // Not awaited: the till does not wait for this line.
      void posAudit({
        actionType: 'closed_day_opened',
        tenantId,
        branchId,
        terminalId,
        context: 'pos_closed_day',
        override: allowedBy(manager, 'open_closed_day'),
        extra: { trading_date: tradingDate, reason: REASON },
      })
    }
    // Waits 2.5 seconds at most. A rejection is dropped on purpose, since without the catch the
    // steps below would not run and the till would stay shut.
    await withTimeout(recording, RECORD_LIMIT_MS).catch(() => {})
    notify.success('Trading opened for today')
    onOverrideApproved()
    // Both buttons stay disabled until the caller has been told, so nobody can leave or ask again
    // halfway.
    setIsRecording(false)
  }

  return (
    <GateFrame
      icon={CalendarOff}
      title="Branch closed today"
      text={
        <>
          <p>
            {longDay(tradingDate)}
            {branchName && <strong className="block text-foreground">{branchName}</strong>}
          </p>
          <p className="text-foreground">{reason || 'This day is scheduled as a non-trading day.'}</p>
          <p className="text-sm">
            The system will not require a cash-up or day-end for today. If the branch needs to trade anyway, a
            manager PIN can open the till — the day will then be treated as a normal trading day.
          </p>
        </>
      }
    >
      <Button size="lg" disabled={isRecording} onClick={() => setIsAsking(true)}>
        Manager PIN to open trading
      </Button>
      <Button variant="outline" size="lg" disabled={isRecording} onClick={onExit}>
        Return to launcher
      </Button>
      <ManagerOverrideDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        onAuthorized={open}
        permission="open_closed_day"
        title="Open till on a non-trading day"
        description="Manager PIN required to open trading on a scheduled closed day."
        branchId={branchId}
        tenantId={tenantId}
      />
    </GateFrame>
  )
}
