/*
 * Lets people at a locked till send the manager a short note. The server function gets the ids
 * from the stored credentials, the id of this device and the trimmed note, and a toast tells the
 * outcome. The dialog is open for as long as it is mounted, so closing it is up to the parent
 * through onClose.
 */
import { useState } from 'react'
import { callServerFunction } from '@/core/serverFunctions'
import { getOrCreateDeviceId } from '@/core/shell/deviceTrust'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { Textarea } from '@/ui/fields/Textarea'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import type { LockedCredentials } from '../credentials/lockedCredentials'

/** What fits into a text message beside the rest. */
const NOTE_LENGTH = 80

interface ContactManagerProps {
  credentials: LockedCredentials
  onClose: () => void
}

export default function ContactManagerDialog({ credentials, onClose }: ContactManagerProps) {
  // Cut to NOTE_LENGTH in the change handler as well as by maxLength, so the state never holds
  // more than 80 characters.
  const [note, setNote] = useState('')
  // Locks both buttons while a request runs, so a second press can't send a second message.
  const [sending, setSending] = useState(false)

  async function send() {
    const { tenantId, branchId, terminalCode } = credentials
    // All three are needed to tell the server which till is asking. If one is missing or empty,
    // nothing is sent and the dialog stays open.
    if (!tenantId || !branchId || !terminalCode) return notify.error('This device is not registered yet.')
    setSending(true)
    try {
      // A note of blanks only is trimmed to nothing and becomes undefined, which leaves the field
      // out of JSON.
      const { notified = 0 } = await callServerFunction(
        'terminal-contact-manager',
        {
          device_id: getOrCreateDeviceId(),
          customer_id: tenantId,
          branch_id: branchId,
          terminal_code: terminalCode,
          note: note.trim() || undefined,
        },
        { fallback: 'Failed to notify manager', mustConfirm: true },
      )
      // The number is named only above one: 3 gives "Manager notified (3 admins)."
      notify.success(notified > 1 ? `Manager notified (${notified} admins).` : 'Manager notified.')
      onClose()
    } catch (error) {
      notify.error(failureText(error, 'Failed to contact manager'))
      // Only needed after a failure: success closes the dialog. The note is still there for
      // another try.
      setSending(false)
    }
  }

  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Contact Manager</DialogTitle>
          <DialogDescription>
            We'll SMS the customer administrator on file for this account to ask them to help sign in to this
            terminal.
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Textarea
            aria-label="Note"
            rows={3}
            maxLength={NOTE_LENGTH}
            placeholder="Optional note (e.g. 'forgot terminal password')"
            value={note}
            onChange={(event) => setNote(event.target.value.slice(0, NOTE_LENGTH))}
          />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" disabled={sending} onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={sending} onClick={send}>
            {sending ? 'Sending…' : 'Send SMS to Manager'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
