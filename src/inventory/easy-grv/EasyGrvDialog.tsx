/*
 * Opens the delivery form in a dialog, for a branch that is known or asked for first. The branch
 * is held here and goes into the form as part of its desk, while the form reports through the
 * shared guard whether it may be closed.
 */
import { useRef, useState } from 'react'
import type { BranchChoice } from '@/core/companyBranches'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { type CloseGuard, mayClose } from '@/ui/record/useLeaveGuard'
import { EasyGrv, ReceivingBranch } from './EasyGrv'

interface EasyGrvDialogProps {
  open: boolean
  onClose: () => void
  branches: readonly BranchChoice[]
  defaultBranchId: string | undefined
  onCreated: (grvId: string) => void
}

/** The same in the office, for any branch where somebody may receive. */
export function EasyGrvDialog({ open, onClose, branches, defaultBranchId, onCreated }: EasyGrvDialogProps) {
  // Without a default, a lone branch is taken; with two or more the picker comes first. A later
  // change of branch keeps the form mounted, and with it the captured lines.
  const [branchId, setBranchId] = useState(defaultBranchId ?? (branches.length === 1 ? branches[0]!.id : ''))
  const guard: CloseGuard = useRef(null)
  // Closing by Escape or a click outside has to pass the guard; Cancel has already asked inside
  // the form and calls onClose directly.
  return (
    <Dialog open={open} onOpenChange={async (next) => !next && (await mayClose(guard)) && onClose()}>
      <DialogContent
        aria-describedby={undefined}
        className={branchId ? 'flex h-[calc(100dvh-2rem)] flex-col sm:max-w-[1200px]' : undefined}
      >
        <DialogHeader>
          <DialogTitle>Easy GRV — capture fast, then receive</DialogTitle>
        </DialogHeader>
        {branchId ? (
          <EasyGrv
            desk={{ branchId, staffId: null }}
            branches={branches}
            onBranch={setBranchId}
            guard={guard}
            onCancel={onClose}
            onCreated={onCreated}
          />
        ) : (
          <DialogBody>
            <ReceivingBranch
              branches={branches}
              value={branchId}
              onValueChange={setBranchId}
              hint="Where do the goods arrive? They go into its stock."
            />
          </DialogBody>
        )}
      </DialogContent>
    </Dialog>
  )
}
