/*
 * Lets a manager replace the cash count of one drawer that is closed already. The dialog is open
 * as long as the parent passes a drawer. The form gathers the new amount and a reason,
 * ManagersDialog supplies the authorization, and the request then goes out for the branch. Only
 * after it has succeeded is the parent told.
 */
import { useState } from 'react'
import { askForBranch } from '@/device/terminalProxy'
import { money } from '@/shared/officeText'
import { Dialog } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import type { DayEndState } from '../closeDay'
import { AmountField } from './AmountField'
import { difference } from './dayEndFigures'
import { ManagersDialog } from './ManagersDialog'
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
  // The form exists only while there is a drawer, so closing throws away its amount and reason and
  // the next drawer starts blank.
  return (
    <Dialog open={drawer !== null} onOpenChange={(open) => open || onClose()}>
      {drawer && <Correction drawer={drawer} onClose={onClose} {...props} />}
    </Dialog>
  )
}

function Correction({ drawer, onDone, ...place }: CorrectCountProps & { drawer: CountedDrawer }) {
  // Starts empty, not with the old count, so the new amount has to be entered on purpose.
  const [cash, setCash] = useState<number | null>(null)
  const [reason, setReason] = useState('')
  // An amount equal to the one seen is no correction, and a reason of mere spaces is none either.
  // With 1200 seen and 1450 expected, entering 1400 shows a variance of −50.
  const { cash_counted: seen, cash_expected: expected } = drawer
  const till = drawer.terminal_label ?? 'Till'
  return (
    <ManagersDialog
      {...place}
      title={`Correct the count of ${till}`}
      description={
        <>
          {drawer.closed_by_name ?? 'Staff'} counted {money(seen)} where {money(expected)} was expected. The
          first count stays in the day-end log. Once the day is closed, its day end has to be reopened first.
        </>
      }
      action="Correct count"
      isReady={cash !== null && cash !== seen && reason.trim() !== ''}
      permission="correct_count"
      allows={`Authorize the new count of ${till}`}
      onSave={async ({ terminalAuth, approval }) => {
        // The old count travels along with the new one. The amount can't be null here as long as
        // saving waits for isReady.
        const fields = { drawerId: drawer.id, seen, cash: cash!, reason, approval }
        const fallback = 'The count could not be corrected'
        // If this fails, neither the message of success nor onDone follows.
        await askForBranch('correct_count', place.branchId, terminalAuth, fields, { fallback })
        notify.success(`Count of ${till} corrected`)
        // Awaited, so that saving ends only when the parent has finished what it does next.
        await onDone()
      }}
    >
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
    </ManagersDialog>
  )
}
