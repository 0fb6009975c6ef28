import { useState } from 'react'
import { day } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'
import { ManagerOverrideDialog } from '@/terminal/staff/ManagerOverrideDialog'
import type { Approver } from '@/terminal/staff/managerOverride'
import { getTerminalAuth } from '@/terminal/terminalAuth'
import { askForBranch } from '@/terminal/terminalProxy'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/Dialog'
import { Field } from '@/ui/Field'
import { Select } from '@/ui/Select'
import { Textarea } from '@/ui/Textarea'
import { notify } from '@/ui/toast'
import { LEAVE_OUT_REASONS, type LeaveOutReason } from './leaveOutReasons'
import type { TillOfDay } from './TillsOfDay'

interface LeaveOutDialogProps {
  branchId: string
  tenantId: string | null
  tradingDate: TradingDate
  till: TillOfDay | null
  onClose: () => void
  onDone: () => unknown
}

/** A till that can't be counted must not keep the branch open all night. */
export function LeaveOutDialog({ till, onClose, ...props }: LeaveOutDialogProps) {
  return (
    <Dialog open={till !== null} onOpenChange={(open) => open || onClose()}>
      {till && <Request till={till} onClose={onClose} {...props} />}
    </Dialog>
  )
}

function Request({
  branchId,
  tenantId,
  tradingDate,
  till,
  onClose,
  onDone,
}: LeaveOutDialogProps & { till: TillOfDay }) {
  const [reasonCode, setReasonCode] = useState<LeaveOutReason>('terminal_offline')
  const [notes, setNotes] = useState('')
  const [isAsking, setIsAsking] = useState(false)
  const [isSaving, setIsSaving] = useState(false)
  const name = till.terminal_label ?? 'Terminal'
  // In the back office a manager asks in his own name.
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })

  async function leaveOut(manager?: Approver) {
    const { userId, approvalId } = manager ?? {}
    setIsSaving(true)
    try {
      await askForBranch(
        'exclude_terminal',
        branchId,
        terminalAuth,
        {
          terminalId: till.terminal_id!,
          tradingDate,
          reasonCode,
          notes: notes || null,
          approval: userId && approvalId ? { managerId: userId, approvalId } : null,
        },
        { fallback: 'Exclusion failed' },
      )
      notify.success(`${name} excluded from this day-end`)
      await onDone()
      onClose()
    } catch (error) {
      notify.error(error)
      setIsSaving(false)
    }
  }

  return (
    <DialogContent>
      <DialogHeader>
        <DialogTitle>Mark terminal as offline</DialogTitle>
        <DialogDescription>
          {name} will be skipped for the {day(tradingDate)} day-end. Any sales it eventually syncs will be
          queued for manager review under <strong>Late-Arriving Sales</strong>.
        </DialogDescription>
      </DialogHeader>
      <DialogBody className="grid gap-4">
        <Field label="Reason">
          {(aria) => (
            <Select {...aria} options={LEAVE_OUT_REASONS} value={reasonCode} onValueChange={setReasonCode} />
          )}
        </Field>
        <Field label="Notes (audit-logged)">
          {(aria) => (
            <Textarea
              {...aria}
              placeholder="Optional details about why this terminal couldn't close…"
              value={notes}
              onValueChange={setNotes}
            />
          )}
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={isSaving} onClick={onClose}>
          Cancel
        </Button>
        <Button disabled={isSaving} onClick={() => (terminalAuth ? setIsAsking(true) : leaveOut())}>
          {terminalAuth ? 'Continue → Manager PIN' : 'Mark offline'}
        </Button>
      </DialogFooter>
      <ManagerOverrideDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        onAuthorized={leaveOut}
        permission="exclude_terminal"
        title="Manager PIN required"
        description={`Authorize excluding ${till.terminal_label ?? 'terminal'} from this day-end`}
        branchId={branchId}
        tenantId={tenantId}
        onlineOnly
      />
    </DialogContent>
  )
}
