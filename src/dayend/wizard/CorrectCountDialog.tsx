import { useState } from 'react'
import { money } from '@/shared/officeText'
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
import { notify } from '@/ui/toast'
import type { DayEndState } from '../closeDay'
import { AmountField } from './AmountField'
import { difference } from './dayEndFigures'
import { NotesField } from './NotesField'

export type CountedDrawer = DayEndState['drawers'][number]

interface CorrectCountProps {
  branchId: string
  tenantId: string | null
  drawer: CountedDrawer | null
  onClose: () => void
  onDone: () => unknown
}

/** A miscount that was found when the drawer had its next float already. */
export function CorrectCountDialog({ drawer, onClose, ...props }: CorrectCountProps) {
  return (
    <Dialog open={drawer !== null} onOpenChange={(open) => open || onClose()}>
      {drawer && <Correction drawer={drawer} onClose={onClose} {...props} />}
    </Dialog>
  )
}

function Correction({
  branchId,
  tenantId,
  drawer,
  onClose,
  onDone,
}: CorrectCountProps & { drawer: CountedDrawer }) {
  const [cash, setCash] = useState<number | null>(null)
  const [reason, setReason] = useState('')
  const [isAsking, setIsAsking] = useState(false)
  const [isSaving, setIsSaving] = useState(false)
  const { cash_counted: seen, cash_expected: expected } = drawer
  const till = drawer.terminal_label ?? 'Till'
  // In the back office a manager asks in his own name.
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  const isReady = cash !== null && cash !== seen && reason.trim() !== ''

  async function correct(manager?: Approver) {
    const { userId, approvalId } = manager ?? {}
    setIsSaving(true)
    try {
      await askForBranch(
        'correct_count',
        branchId,
        terminalAuth,
        {
          drawerId: drawer.id,
          seen,
          cash: cash!,
          reason,
          approval: userId && approvalId ? { managerId: userId, approvalId } : null,
        },
        { fallback: 'The count could not be corrected' },
      )
      notify.success(`Count of ${till} corrected`)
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
        <DialogTitle>Correct the count of {till}</DialogTitle>
        <DialogDescription>
          {drawer.closed_by_name ?? 'Staff'} counted {money(seen)} where {money(expected)} was expected. The
          first count stays in the day-end log. Once the day is closed, its day end has to be reopened first.
        </DialogDescription>
      </DialogHeader>
      <DialogBody className="grid gap-4">
        <AmountField
          label="Cash in the drawer, float included"
          hint={cash === null ? 'As it was counted again.' : `Variance ${difference(cash - expected)}`}
          value={cash}
          onChange={setCash}
        />
        <NotesField
          label="Reason"
          title="Reason"
          hint="e.g. R200 note stuck under the tray"
          value={reason}
          isMissing={false}
          onChange={setReason}
        />
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={isSaving} onClick={onClose}>
          Cancel
        </Button>
        <Button
          disabled={!isReady || isSaving}
          onClick={() => (terminalAuth ? setIsAsking(true) : void correct())}
        >
          {terminalAuth ? 'Continue → Manager PIN' : 'Correct count'}
        </Button>
      </DialogFooter>
      <ManagerOverrideDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        onAuthorized={correct}
        permission="correct_count"
        title="Manager PIN required"
        description={`Authorize the new count of ${till}`}
        branchId={branchId}
        tenantId={tenantId}
        onlineOnly
      />
    </DialogContent>
  )
}
