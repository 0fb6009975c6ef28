import { useState } from 'react'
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
import { type CentreReply, invokeAppOperations } from '../app/appOperations'
import { periodOf, type TimelineFilter } from './timeline'

interface StatementDialogProps {
  open: boolean
  onClose: () => void
  customerId: string
  member: CentreReply<'patron_360'>
  filter: TimelineFilter
  events: number
}

export function StatementDialog({ open, onClose, ...props }: StatementDialogProps) {
  const [isSending, setSending] = useState(false)
  return (
    <Dialog open={open} onOpenChange={(isOpen) => isOpen || isSending || onClose()}>
      <DialogContent>
        <Statement {...props} onClose={onClose} onSending={setSending} />
      </DialogContent>
    </Dialog>
  )
}

type StatementProps = Omit<StatementDialogProps, 'open'> & { onSending: (isSending: boolean) => void }

/** Begins anew with each opening, at the member's own address. */
function Statement({ customerId, member, filter, events, onClose, onSending }: StatementProps) {
  const { patron, profile, mayMoveMoney } = member
  const [typed, setTyped] = useState(patron.email || profile?.email || '')
  const recipient = typed.trim()
  const sending = useSave(
    async () => {
      onSending(true)
      try {
        const fields = { patronId: patron.id, recipient, ...filter }
        await invokeAppOperations('email_patron_statement', customerId, fields)
      } finally {
        onSending(false)
      }
    },
    {
      success: () => ({ title: 'Statement emailed', description: `Sent to ${recipient}.` }),
      failure: 'Could not email statement',
      onSaved: onClose,
    },
  )
  return (
    <form
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        sending.mutate()
      }}
    >
      <DialogHeader>
        <DialogTitle>Email member statement</DialogTitle>
        <DialogDescription>
          Sends the {events} filtered history events ({periodOf(filter)}) as an emailed statement.
        </DialogDescription>
      </DialogHeader>
      <DialogBody>
        <Field
          label="Recipient email"
          hint={
            !mayMoveMoney && 'Only an administrator may send it to another address than the member’s own.'
          }
        >
          {(aria) => (
            <Input
              {...aria}
              type="email"
              placeholder="member@example.com"
              value={typed}
              onValueChange={setTyped}
            />
          )}
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button type="button" variant="outline" disabled={sending.isPending} onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" disabled={sending.isPending || !recipient}>
          {sending.isPending ? 'Sending...' : 'Send statement'}
        </Button>
      </DialogFooter>
    </form>
  )
}
