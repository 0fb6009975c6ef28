import { useQuery } from '@tanstack/react-query'
import { ChevronLeft, Mail, Send, Trash2 } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { useAuth } from '@/core/session/AuthProvider'
import { useTableNews } from '@/core/useTableNews'
import { deleteRow, updateExpected } from '@/core/writes'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { Avatar } from '@/ui/figures/Avatar'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { useRecordFrame } from '@/ui/record/frame'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { ago } from '../ago'
import { TicketAttachmentList, TicketAttachmentUploader } from './TicketAttachments'
import { Priority } from './TicketStates'
import { readMessages, STATUSES, type SupportTicket, writerOf } from './tickets'

/** A ticket beside the list: what was asked, what was said, and the answer. */
export function OpenedTicket({ ticket }: { ticket: SupportTicket }) {
  const { leave } = useRecordFrame()
  const { id, ticket_number, subject, status, category, email_from, created_at } = ticket
  const moving = useSave((next: string) => updateExpected('support_tickets', id, {}, { status: next }), {
    success: { title: 'Success', description: 'Ticket status updated' },
    failure: { title: 'Error', description: 'Failed to update ticket status' },
    refresh: ['support_tickets'],
  })
  const removing = useSave(() => deleteRow('support_tickets', id), {
    success: { title: 'Deleted', description: 'Ticket deleted successfully' },
    failure: { title: 'Error', description: 'Failed to delete ticket' },
    refresh: ['support_tickets'],
    onSaved: leave,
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
      <header className="flex items-start gap-2 border-b px-4 py-3 max-sm:flex-wrap">
        <Button
          variant="ghost"
          size="icon"
          aria-label="All tickets"
          className="-ml-2 md:hidden"
          onClick={leave}
        >
          <ChevronLeft aria-hidden />
        </Button>
        <div className="min-w-0 flex-1">
          <h2 className="text-muted-foreground text-xs tabular-nums">Ticket #{ticket_number}</h2>
          <h3 className="break-words font-semibold text-base">{subject || '(no subject)'}</h3>
          <p className="mt-1 flex flex-wrap items-center gap-x-2 gap-y-1 text-muted-foreground text-xs">
            <span>{writerOf(ticket)}</span>
            <span>· {ago(created_at)}</span>
            <Priority ticket={ticket} />
            {category && <State>{category.replace('_', ' ')}</State>}
            {email_from && (
              <State>
                <Mail aria-hidden className="-mt-0.5 mr-1 inline size-3" />
                {/* A letter of an address keeps its size. */}
                <span className="inline-block">{email_from}</span>
              </State>
            )}
          </p>
        </div>
        <Select
          aria-label="Status"
          className="w-40 max-sm:order-last max-sm:w-full"
          options={STATUSES}
          value={status}
          disabled={moving.isPending}
          onValueChange={(next) => moving.mutate(next)}
        />
        <Button variant="ghost" size="icon" aria-label="Delete ticket" onClick={() => void remove()}>
          <Trash2 aria-hidden />
        </Button>
      </header>
      <div className="grid min-h-0 grow content-start gap-4 overflow-y-auto overscroll-contain p-4">
        {ticket.description && <p className="whitespace-pre-wrap break-words">{ticket.description}</p>}
        <TicketAttachmentList attachments={ticket.attachments} />
        <Conversation ticketId={id} />
      </div>
      <Composer ticket={ticket} />
    </>
  )
}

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
        <li key={message.id} className="flex gap-3">
          <Avatar name={message.writer?.full_name || 'Unknown'} />
          <div className="min-w-0 grow">
            <p className="text-muted-foreground text-xs">
              <span className="font-medium text-control text-foreground">
                {message.writer?.full_name || 'Unknown'}
              </span>{' '}
              · {ago(message.created_at)}
            </p>
            <p className="whitespace-pre-wrap break-words">{message.message}</p>
            <TicketAttachmentList attachments={message.attachments} />
          </div>
        </li>
      ))}
    </ol>
  )
}

/** Under its id a repeat after a lost answer is the same message. Other words are another one. */
const draftOf = (text = '', attachments: string[] = []) => ({ id: newId(), text, attachments })

function Composer({ ticket }: { ticket: SupportTicket }) {
  const { user } = useAuth()
  const [draft, setDraft] = useState(draftOf)
  const [isUploading, setUploading] = useState(false)
  const isEmpty = !draft.text.trim() && draft.attachments.length === 0
  useLeaveGuard(!isEmpty || isUploading, useRecordFrame().guard)
  // Only the backend sets the address, and whoever left it waits for an answer there.
  const isMailed = Boolean(ticket.email_from)
  const sending = useSave(
    async ({ id, text, attachments }: typeof draft) => {
      const message = text.trim()
      if (isMailed) return sendByMail(ticket, { messageId: id, message, attachments })
      const { error } = await backendClient
        .from('support_messages')
        .insert({ id, ticket_id: ticket.id, user_id: user?.id, message, attachments })
      if (error && error.code !== '23505') throw error
    },
    {
      failure: { title: 'Error', description: 'Failed to send message' },
      refresh: ['support_messages'],
      // Somebody may have typed on meanwhile.
      onSaved: (_, sent) => setDraft((now) => (now.id === sent.id ? draftOf() : now)),
    },
  )
  const isHeld = isEmpty || isUploading || sending.isPending
  const send = () => {
    if (!isHeld) sending.mutate(draft)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }
  return (
    <div className="grid gap-2 border-t p-3">
      <div className="flex items-end gap-2">
        <Textarea
          rows={2}
          aria-label="Your answer"
          placeholder={
            isMailed ? 'Type your reply (will be emailed)...' : 'Type a note. Only support reads it.'
          }
          value={draft.text}
          onValueChange={(text) => setDraft((before) => draftOf(text, before.attachments))}
          onKeyDown={onKeyDown}
        />
        <Button size="icon" aria-label="Send" disabled={isHeld} onClick={send}>
          <Send aria-hidden />
        </Button>
      </div>
      <TicketAttachmentUploader
        folder={`messages/${ticket.id}`}
        attachments={draft.attachments}
        onAttachmentsChange={(attachments) => setDraft((before) => draftOf(before.text, attachments))}
        onUploading={setUploading}
      />
    </div>
  )
}

async function sendByMail(
  { id, email_from }: SupportTicket,
  answer: { messageId: string; message: string; attachments: string[] },
): Promise<void> {
  const { isMailed } = await callServerFunction(
    'send-ticket-reply',
    { ticketId: id, ...answer },
    { fallback: 'Failed to send message', mustConfirm: true },
  )
  if (isMailed) notify.success('Reply Sent', { description: `Email reply sent to ${email_from}` })
  else notify.warning('Warning', { description: 'Message saved but email reply failed to send' })
}
