/*
 * Deletes one user for good, once a fixed word has been typed. The typed text and the state of the
 * request together decide whether deletion may start, and both the button and the Enter key pass
 * through that same test. While the request runs, nothing here closes the dialog; on success the
 * tills are told and the parent is asked to close it.
 */
import { useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { useSave } from '@/ui/record/useSave'
import { type DirectoryUser, namedOf } from './directory'
import { REFRESH, tellHisTills } from './useAccountActions'

/**
 * Compared exactly, so "delete" or "DELETE " with a trailing space does not unlock the button.
 */
const WORD = 'DELETE'

export function DeleteForeverDialog({ user, onClose }: { user: DirectoryUser; onClose: () => void }) {
  const [typed, setTyped] = useState('')
  const deletion = useSave(
    () => callServerFunction('manage-user', { action: 'hard_delete_user', userId: user.id }),
    {
      success: ({ message }) => message ?? 'User permanently deleted',
      failure: 'Delete failed',
      refresh: REFRESH,
      // Runs only on success. After a failure the dialog stays open with the word still typed, so
      // another try needs no new typing.
      onSaved() {
        tellHisTills(user)
        onClose()
      },
    },
  )
  // The second half turns false as soon as the request starts, which keeps a repeated Enter from
  // sending it twice.
  const isReady = typed === WORD && !deletion.isPending
  // Enter in the field calls this even while the button is disabled, so the test has to stand here
  // and not only on the button.
  const remove = () => isReady && deletion.mutate()
  return (
    <Dialog open onOpenChange={() => deletion.isPending || onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>PERMANENT DELETE</DialogTitle>
          <DialogDescription>
            You are about to permanently delete <strong className="text-foreground">{namedOf(user)}</strong>.
            There is no undo.
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid content-start gap-4">
          <p>
            The account, roles, permissions and assignments end, and name, phone, addresses, contacts and
            photo are erased. Sales and hours stay, for the law asks for them, and say “Deleted person”. Audit
            entries and pay records stay as they were written.
          </p>
          <Field label={`Type ${WORD} to confirm:`}>
            {(aria) => (
              <Input
                {...aria}
                value={typed}
                onValueChange={setTyped}
                onEnter={remove}
                disabled={deletion.isPending}
                autoComplete="off"
                placeholder={`Type ${WORD}`}
              />
            )}
          </Field>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" disabled={deletion.isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="destructive" disabled={!isReady} onClick={remove}>
            {deletion.isPending ? 'Deleting...' : 'Delete Forever'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
