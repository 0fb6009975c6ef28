import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNowStrict } from 'date-fns'
import { Send, Trash2 } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { useAuth } from '@/core/session/AuthProvider'
import { useTableNews } from '@/core/useTableNews'
import { deleteRow, reachedRow } from '@/core/writes'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { confirm } from '@/ui/confirm'
import { Dialog, DialogBody, DialogDescription, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { LoadError } from '@/ui/LoadError'
import { useSave } from '@/ui/record/useSave'
import { Select } from '@/ui/Select'
import { SheetContent } from '@/ui/Sheet'
import { Skeleton } from '@/ui/Skeleton'
import { Textarea } from '@/ui/Textarea'
import { notify } from '@/ui/toast'
import { TicketAttachmentList, TicketAttachmentUploader } from './TicketAttachments'
import { readMessages, readTicket, STATUSES, type SupportTicket, writerOf } from './tickets'

/** A ticket beside the list: what was asked, what was said, and the answer. */
export function TicketSheet({ id, onClose }: { id: string; onClose: () => void }) {
  const { data, error, isPending, refetch } = useQuery({
    queryKey: ['support_tickets', id],
    queryFn: () => readTicket(id),
  })
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <SheetContent className="sm:max-w-2xl">
        {isPending && <Skeleton className="m-6 h-60" />}
        {error && !data && <LoadError what="The ticket" error={error} onRetry={refetch} />}
        {data === null && (
          <DialogHeader>
            <DialogTitle>This ticket was deleted</DialogTitle>
          </DialogHeader>
        )}
        {data && <Ticket ticket={data} onClose={onClose} />}
      </SheetContent>
    </Dialog>
  )
}

function Ticket({ ticket, onClose }: { ticket: SupportTicket; onClose: () => void }) {
  const { id, ticket_number, subject, status } = ticket
  const moving = useSave(
    async (next: string) => {
      const { data, error } = await backendClient
        .from('support_tickets')
        .update({ status: next })
        .eq('id', id)
        .select('id')
      if (error) throw error
      reachedRow(data)
    },
    { success: 'Ticket status updated', refresh: ['support_tickets'] },
  )
  const removing = useSave(() => deleteRow('support_tickets', id), {
    success: 'Ticket deleted successfully',
    refresh: ['support_tickets'],
    onSaved: onClose,
  })
  async function remove() {
    const isAgreed = await confirm({
      title: 'Delete Ticket',
      consequence: `This will permanently delete ticket #${ticket_number} and all its messages. This action cannot be undone.`,
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removing.mutate()
  }
  return (
    <>
      <DialogHeader>
        <DialogTitle>{subject || `Ticket #${ticket_number}`}</DialogTitle>
        <DialogDescription>
          #{ticket_number} · {writerOf(ticket)} · {ago(ticket.created_at)} · {ticket.priority} ·{' '}
          {ticket.category?.replace('_', ' ')}
        </DialogDescription>
      </DialogHeader>
      <DialogBody className="grid content-start gap-5">
        <div className="flex items-center gap-2">
          <Select
            aria-label="Status"
            className="w-48"
            options={STATUSES}
            value={status}
            disabled={moving.isPending}
            onValueChange={(next) => moving.mutate(next)}
          />
          <Button variant="ghost" size="icon" aria-label="Delete ticket" onClick={() => void remove()}>
            <Trash2 aria-hidden />
          </Button>
        </div>
        {ticket.description && <p className="whitespace-pre-wrap break-words">{ticket.description}</p>}
        <TicketAttachmentList attachments={ticket.attachments} />
        <Conversation ticketId={id} />
        <Composer ticket={ticket} />
      </DialogBody>
    </>
  )
}

const ago = (at: string) => formatDistanceToNowStrict(new Date(at), { addSuffix: true })

function Conversation({ ticketId }: { ticketId: string }) {
  useTableNews(`messages-${ticketId}`, [{ table: 'support_messages', filter: `ticket_id=eq.${ticketId}` }])
  const { data, error, refetch } = useQuery({
    queryKey: ['support_messages', ticketId],
    queryFn: () => readMessages(ticketId),
  })
  if (error && !data) return <LoadError what="The conversation" error={error} onRetry={refetch} />
  return (
    <ol className="grid gap-4 border-t pt-4 empty:hidden">
      {data?.map((message) => (
        <li key={message.id}>
          <p className="text-muted-foreground text-sm">
            {message.writer?.full_name || 'Unknown'} · {ago(message.created_at)}
          </p>
          <p className="whitespace-pre-wrap break-words">{message.message}</p>
          <TicketAttachmentList attachments={message.attachments} />
        </li>
      ))}
    </ol>
  )
}

const EMPTY = { text: '', attachments: [] as string[] }

function Composer({ ticket }: { ticket: SupportTicket }) {
  const { user } = useAuth()
  const [draft, setDraft] = useState(EMPTY)
  // Kept until the message stands: a repeat after a lost answer is the same message.
  const messageId = useRef(newId())
  const isMailed = Boolean(ticket.email_from) && ticket.source === 'email'
  const sending = useSave(
    async () => {
      const message = { id: messageId.current, text: draft.text.trim(), attachments: draft.attachments }
      if (isMailed) return sendByMail(ticket, message)
      const { error } = await backendClient.from('support_messages').insert({
        id: message.id,
        ticket_id: ticket.id,
        user_id: user?.id,
        message: message.text,
        attachments: message.attachments,
        is_internal_note: false,
      })
      if (error && error.code !== '23505') throw error
    },
    {
      failure: 'Failed to send message',
      refresh: ['support_messages'],
      onSaved() {
        messageId.current = newId()
        setDraft(EMPTY)
      },
    },
  )
  const isEmpty = !draft.text.trim() && draft.attachments.length === 0
  const send = () => {
    if (!isEmpty && !sending.isPending) sending.mutate()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }
  return (
    <div className="grid gap-3">
      <div className="flex items-end gap-2">
        <Textarea
          rows={2}
          aria-label="Your answer"
          placeholder={isMailed ? 'Type your reply (will be emailed)...' : 'Type your message...'}
          value={draft.text}
          onValueChange={(text) => setDraft((before) => ({ ...before, text }))}
          onKeyDown={onKeyDown}
        />
        <Button size="icon" aria-label="Send" disabled={isEmpty || sending.isPending} onClick={send}>
          <Send aria-hidden />
        </Button>
      </div>
      <TicketAttachmentUploader
        folder={`messages/${ticket.id}`}
        attachments={draft.attachments}
        onAttachmentsChange={(attachments) => setDraft((before) => ({ ...before, attachments }))}
      />
    </div>
  )
}

async function sendByMail(
  { id, email_from }: SupportTicket,
  message: { id: string; text: string; attachments: string[] },
): Promise<void> {
  const { isMailed } = await callServerFunction(
    'send-ticket-reply',
    { ticketId: id, messageId: message.id, message: message.text, attachments: message.attachments },
    { fallback: 'Failed to send message', mustConfirm: true },
  )
  if (isMailed) notify.success('Reply Sent', { description: `Email reply sent to ${email_from}` })
  else notify.warning('Message saved but email reply failed to send')
}
