/*
 * Puts a form into a dialog whose change needs a manager's say. Where the device has terminal
 * credentials for the branch, the main button opens the PIN dialog, and the approver it returns
 * goes to `save`. Without them `save` runs at once and passes no approval. Either way `onSave`
 * gets the credentials and the approval together, and the dialog closes only after it has
 * resolved.
 */
import { type ReactNode, useState } from 'react'
import { ManagerOverrideDialog } from '@/device/staff/ManagerOverrideDialog'
import type { Approver } from '@/device/staff/managerOverride'
import type { ApprovablePermission } from '@/device/staff/managerRights'
import { getTerminalAuth, type TerminalAuth } from '@/device/terminalAuth'
import { Button } from '@/ui/Button'
import {
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'

/** In whose name the backend is asked. */
interface Asked {
  terminalAuth: TerminalAuth | null
  /**
   * Null when no PIN was asked for. An approver who lacks either id gives null as well, so half an
   * approval is not passed on.
   */
  approval: { managerId: string; approvalId: string } | null
}

interface ManagersDialogProps {
  branchId: string
  tenantId: string | null
  title: string
  description: ReactNode
  children: ReactNode
  /** The button in the back office, where a manager asks in his own name. */
  action: string
  /**
   * False keeps the main button disabled, for a form that still lacks something. Left out, it
   * counts as true.
   */
  isReady?: boolean
  permission: ApprovablePermission
  /** What he reads beside his PIN, at a till. */
  allows: string
  /**
   * Must reject when the change fails: a promise that resolves closes the dialog, whatever it
   * resolves to.
   */
  onSave: (asked: Asked) => Promise<unknown>
  onClose: () => void
}

/** What a manager alone may change about the day that is being closed. */
export function ManagersDialog({
  branchId,
  tenantId,
  title,
  description,
  children,
  action,
  isReady = true,
  permission,
  allows,
  onSave,
  onClose,
}: ManagersDialogProps) {
  const [isAsking, setIsAsking] = useState(false)
  const [isSaving, setIsSaving] = useState(false)
  // Settles both the label of the main button and what a click on it does, so the two agree.
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })

  async function save(manager?: Approver) {
    const { userId, approvalId } = manager ?? {}
    // Set before the request goes out, so that a second click finds Cancel and the main button
    // disabled.
    setIsSaving(true)
    try {
      const approval = userId && approvalId ? { managerId: userId, approvalId } : null
      await onSave({ terminalAuth, approval })
      // `isSaving` stays true from here on, because the caller is expected to take the dialog
      // away.
      onClose()
    } catch (error) {
      notify.error(error)
      // Only a failure makes the buttons work again. What was filled in is untouched, so the same
      // change can be tried once more.
      setIsSaving(false)
    }
  }

  return (
    <DialogContent>
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
        <DialogDescription>{description}</DialogDescription>
      </DialogHeader>
      <DialogBody className="grid gap-4">{children}</DialogBody>
      <DialogFooter>
        <Button variant="outline" disabled={isSaving} onClick={onClose}>
          Cancel
        </Button>
        <Button
          disabled={!isReady || isSaving}
          onClick={() => (terminalAuth ? setIsAsking(true) : void save())}
        >
          {terminalAuth ? 'Continue → Manager PIN' : action}
        </Button>
      </DialogFooter>
      <ManagerOverrideDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        onAuthorized={save}
        permission={permission}
        title="Manager PIN required"
        description={allows}
        branchId={branchId}
        tenantId={tenantId}
        onlineOnly
      />
    </DialogContent>
  )
}
