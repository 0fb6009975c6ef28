/*
 * Shows one help ticket in a dialog and moves it to another status. The parent owns the ticket: a
 * row opens the dialog and null closes it. Each button sends the ticket as it was read, the new
 * status, the note and the user's id through moveTicket, and a successful move closes the dialog
 * by way of onSaved.
 */
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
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
import { Facts } from '@/ui/page/Facts'
import { useSave } from '@/ui/record/useSave'
import { MEMBER_TICKET_STATUSES, type MemberTicket, moveTicket, ticketStatusText } from './walletOperations'

/** What a member asks for, and how far it has come. */
export function TicketDialog({ ticket, onClose }: { ticket: MemberTicket | null; onClose: () => void }) {
  // Ticket is mounted only while there is one, so the note starts empty each time the dialog is
  // opened. Only a change to closed is passed on, since opening is up to the parent.
  return (
    <Dialog open={ticket !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent>{ticket && <Ticket ticket={ticket} onMoved={onClose} />}</DialogContent>
    </Dialog>
  )
}

function Ticket({ ticket, onMoved }: { ticket: MemberTicket; onMoved: () => void }) {
  const { user } = useAuth()
  // One note for whichever button is pressed; moveTicket trims it and stores null when nothing
  // remains.
  const [note, setNote] = useState('')
  // The pending state disables all status buttons at once, so a second move cannot start from a
  // status that is just being changed.
  const moving = useSave(moveTicket, {
    success: 'Ticket updated',
    failure: 'Could not update the ticket',
    refresh: ['patron_support_tickets'],
    onSaved: onMoved,
  })
  // There is a button for each status but the current one, with no fixed order of steps: an open
  // ticket offers in progress, waiting customer, resolved and closed, and a closed one can be
  // opened again.
  return (
    <>
      <DialogHeader>
        <DialogTitle>{ticket.subject || ticket.ticket_number}</DialogTitle>
        <DialogDescription>
          {ticket.ticket_number} · {ticketStatusText(ticket.status)}
        </DialogDescription>
      </DialogHeader>
      <DialogBody className="grid grid-cols-1 gap-4">
        <p className="whitespace-pre-wrap">{ticket.message}</p>
        <Facts
          facts={[
            { label: 'Category', value: ticket.category || '—' },
            { label: 'Member', value: ticket.member_code || '—' },
            { label: 'Top-up', value: ticket.provider_status_code || (ticket.topup_id ? 'linked' : 'none') },
            { label: 'App', value: ticket.app_version || '—' },
            { label: 'Created', value: dateTime(ticket.created_at) },
          ]}
        />
        <Field label="Internal note (optional)">
          {(aria) => <Textarea {...aria} rows={2} value={note} onValueChange={setNote} />}
        </Field>
      </DialogBody>
      <DialogFooter>
        {MEMBER_TICKET_STATUSES.filter((status) => status !== ticket.status).map((status) => (
          <Button
            key={status}
            variant="outline"
            className="first-letter:uppercase"
            disabled={moving.isPending}
            onClick={() => moving.mutate({ ticket, to: status, note, by: user?.id ?? null })}
          >
            {ticketStatusText(status)}
          </Button>
        ))}
      </DialogFooter>
    </>
  )
}
