import { usePrefetchQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { branchesOf } from '@/core/companyBranches'
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { CredentialsView } from './CredentialsView'
import { NewTerminalForm } from './NewTerminalForm'
import type { IssuedCredentials, TerminalKind } from './terminals'
import { useCredentialsMail } from './useCredentialsMail'

interface TerminalDialogProps {
  tenantId: string
  branchId?: string
  mayManageAt: (branchId: string) => boolean
  open: boolean
  onOpenChange: (open: boolean) => void
  issued: IssuedCredentials | null
  onIssued: (credentials: IssuedCredentials) => void
  onSaved: () => void
}

/** First the form of a new terminal, then its credentials, until somebody says that they are saved. */
export function TerminalDialog({
  tenantId,
  branchId: ownBranchId = '',
  mayManageAt,
  open,
  onOpenChange,
  issued,
  onIssued,
  onSaved,
}: TerminalDialogProps) {
  // Kept here, for the dialog may be closed and opened again on the same credentials.
  const mail = useCredentialsMail(issued)
  // While the first field waits for its choices, the dialog would open on the second.
  usePrefetchQuery(branchesOf(tenantId))
  const [kind, setKind] = useState<TerminalKind>('pos')
  const [branchId, setBranchId] = useState(ownBranchId)

  function finish() {
    setBranchId(ownBranchId)
    mail.reset()
    onSaved()
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent onInteractOutside={(event) => issued && event.preventDefault()}>
        {issued ? (
          <>
            <DialogHeader>
              <DialogTitle>
                {issued.reason === 'reset' ? 'New Terminal Password' : 'Terminal Created Successfully'}
              </DialogTitle>
              <DialogDescription>
                Save these credentials securely - they will only be shown once!
              </DialogDescription>
            </DialogHeader>
            <CredentialsView credentials={issued} mail={mail} onSaved={finish} />
          </>
        ) : (
          <>
            <DialogHeader>
              <DialogTitle>Add New Terminal</DialogTitle>
              <DialogDescription>
                Select a branch and generate login credentials for the new terminal
              </DialogDescription>
            </DialogHeader>
            <NewTerminalForm
              tenantId={tenantId}
              mayManageAt={mayManageAt}
              branchId={branchId}
              onBranchChange={setBranchId}
              kind={kind}
              onKindChange={setKind}
              onIssued={onIssued}
            />
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}
