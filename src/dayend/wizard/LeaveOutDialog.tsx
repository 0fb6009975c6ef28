/*
 * Leaves one till out of a day end, with a manager's approval. The dialog is open as long as
 * `till` is set, and the reason and notes live in an inner component mounted only then, so closing
 * it discards them. ManagersDialog obtains the approval and hands it to the `onSave` given here,
 * which sends the exclusion, reports success and then tells the caller. ManagersDialog closes the
 * dialog once all of that has gone through.
 */
import { useState } from 'react'
import { askForBranch } from '@/device/terminalProxy'
import { day } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { Dialog } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { LEAVE_OUT_REASONS, type LeaveOutReason } from './leaveOutReasons'
import { ManagersDialog } from './ManagersDialog'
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
  // Only closing is passed on. Whether the dialog opens is settled by `till`, so a `true` from the
  // dialog itself is ignored.
  return (
    <Dialog open={till !== null} onOpenChange={(open) => open || onClose()}>
      {till && <Request till={till} onClose={onClose} {...props} />}
    </Dialog>
  )
}

function Request({ tradingDate, till, onDone, ...place }: LeaveOutDialogProps & { till: TillOfDay }) {
  const [reasonCode, setReasonCode] = useState<LeaveOutReason>('terminal_offline')
  const [notes, setNotes] = useState('')
  const name = till.terminal_label ?? 'Terminal'
  return (
    <ManagersDialog
      {...place}
      title="Mark terminal as offline"
      description={
        <>
          {name} will be skipped for the {day(tradingDate)} day-end. Any sales it eventually syncs will be
          queued for manager review under <strong>Late-Arriving Sales</strong>.
        </>
      }
      action="Mark offline"
      permission="exclude_terminal"
      allows={`Authorize excluding ${till.terminal_label ?? 'terminal'} from this day-end`}
      onSave={async ({ terminalAuth, approval }) => {
        // Empty notes go out as null, not as an empty string. The reason needs no such check,
        // since it starts on a valid one.
        const fields = {
          terminalId: till.terminal_id!,
          tradingDate,
          reasonCode,
          notes: notes || null,
          approval,
        }
        const fallback = 'Exclusion failed'
        // If this rejects, neither the toast nor `onDone` runs: the error goes up to
        // ManagersDialog, which shows it and keeps the form open.
        await askForBranch('exclude_terminal', place.branchId, terminalAuth, fields, { fallback })
        notify.success(`${name} excluded from this day-end`)
        // Awaited so that the buttons stay disabled until the caller's own work has settled too.
        await onDone()
      }}
    >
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
    </ManagersDialog>
  )
}
