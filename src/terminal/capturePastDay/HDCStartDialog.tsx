/*
 * Lets staff start a capture for a past day in two steps: a form for the day and the reason, then
 * a manager's approval. The form's state lives in a component that is mounted only while the
 * dialog is open. One condition, made of the date, the reason and the closed-day query, guards the
 * way to the PIN and is tested again after it. Once the session has started, the audit entry is
 * sent, the user is told and the dialog closes.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { getLastHDCSyncError, getPendingHDCSyncCount } from '@/device/captureAudit'
import { HDC_MAX_PAST_DAYS, isValidHDCDate, startHDCSession } from '@/device/historicalDayCapture'
import { ManagerOverrideDialog } from '@/device/staff/ManagerOverrideDialog'
import type { Approver } from '@/device/staff/managerOverride'
import { failureText } from '@/shared/failures/failures'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { notify } from '@/ui/layers/toast'
import { allowedBy, posAudit } from '../session/posAudit'
import { CaptureDetails } from './CaptureDetails'
import { isDayClosed } from './closedDay'

/**
 * Measured on the trimmed text: two letters between spaces count as 2 and are refused.
 */
const MIN_REASON_LENGTH = 3
const WARNING_MS = 8_000

interface HDCStartProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  tenantId: string
  branchId: string
  terminalId: string | null
}

/** Every opening starts afresh. */
export default function HDCStartDialog({ open, ...props }: HDCStartProps) {
  return open ? <CaptureRequest {...props} /> : null
}

/** First the day and the reason, then a manager's PIN. */
function CaptureRequest({ onOpenChange, tenantId, branchId, terminalId }: Omit<HDCStartProps, 'open'>) {
  // Taken once, so that the default day and both limits stay in step if midnight passes while the
  // form is open.
  const [today] = useState(() => sastDateString())
  const [date, setDate] = useState(() => addDays(today, -1))
  const [reason, setReason] = useState('')
  const [askingPin, setAskingPin] = useState(false)
  const [busy, setBusy] = useState(false)
  // No earlier answer is reused, since a day may be closed or reopened in between. Until the
  // answer is in, isClosed reads false, which is why mayContinue also demands that nothing is
  // being fetched.
  const { data: isClosed = false, isFetching: checking } = useQuery({
    queryKey: ['hdc-closed-day', branchId, date],
    queryFn: () => isDayClosed(branchId, date),
    staleTime: 0,
    gcTime: 0,
  })
  const mayContinue =
    isValidHDCDate(date) && reason.trim().length >= MIN_REASON_LENGTH && !isClosed && !checking

  async function activate(manager: Approver) {
    const { userId, fullName } = manager
    setAskingPin(false)
    // The closed-day query can run again while the PIN is asked. If the day turns out closed, the
    // user is back at the form and no session starts.
    if (!mayContinue) return
    setBusy(true)
    try {
      await startHDCSession({
        tenant_id: tenantId,
        branch_id: branchId,
        terminal_id: terminalId,
        effective_trading_date: date,
        activated_by: userId,
        activated_by_name: fullName,
        reason: reason.trim(),
      })
      void posAudit({
        actionType: 'historical_capture_started',
        tenantId,
        branchId,
        terminalId,
        context: 'pos_past_day',
        override: allowedBy(manager, 'capture_past_day'),
        extra: { trading_date: date, reason: reason.trim() },
      })
      notify.success(`Historical Day Capture active for ${date} — 60 minutes`)
      warnOfWaitingAudit()
      onOpenChange(false)
    } catch (error) {
      notify.error(failureText(error, 'Could not start Historical Day Capture'))
      // Only a failure frees the form, with day and reason kept for another try. After a success
      // it is unmounted.
      setBusy(false)
    }
  }

  if (askingPin) {
    return (
      <ManagerOverrideDialog
        open
        onOpenChange={setAskingPin}
        onAuthorized={activate}
        permission="capture_past_day"
        title="Authorise Historical Day Capture"
        description={`Activates HDC for ${date} for 60 minutes.`}
        tenantId={tenantId}
        branchId={branchId}
      />
    )
  }
  return (
    <CaptureDetails
      date={date}
      earliest={addDays(today, -HDC_MAX_PAST_DAYS)}
      latest={addDays(today, -1)}
      onDateChange={setDate}
      reason={reason}
      onReasonChange={setReason}
      isClosed={isClosed}
      mayContinue={mayContinue}
      busy={busy}
      onContinue={() => setAskingPin(true)}
      onCancel={() => onOpenChange(false)}
    />
  )
}

/**
 * Silent only when nothing waits and no error is remembered. With 2 waiting and no error it gives
 * the count; a remembered error's text takes its place.
 */
function warnOfWaitingAudit(): void {
  const waiting = getPendingHDCSyncCount()
  const lastError = getLastHDCSyncError()
  if (waiting === 0 && !lastError) return
  notify.warning('HDC running locally — cloud audit row queued for retry', {
    description: lastError?.error ?? `${waiting} pending HDC sync op(s). Run Complete Sync when online.`,
    duration: WARNING_MS,
  })
}
