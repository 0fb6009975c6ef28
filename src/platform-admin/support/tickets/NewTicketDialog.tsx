import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { useAuth } from '@/core/session/AuthProvider'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { Dialog, DialogBody, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { Field } from '@/ui/Field'
import { Input } from '@/ui/Input'
import { useSave } from '@/ui/record/useSave'
import { Select } from '@/ui/Select'
import { Textarea } from '@/ui/Textarea'
import { TicketAttachmentUploader } from './TicketAttachments'
import { CATEGORIES, newTicketNumber, PRIORITIES } from './tickets'

const EMPTY = { subject: '', description: '', priority: 'medium', category: 'technical' }

/** For what reaches support by telephone, or what it finds itself. */
export function NewTicketDialog({ onClose }: { onClose: () => void }) {
  const { user } = useAuth()
  const [id] = useState(newId)
  const [ticket, setTicket] = useState(EMPTY)
  const [attachments, setAttachments] = useState<string[]>([])
  const creating = useSave(
    async () => {
      const row = { id, ...ticket, ticket_number: newTicketNumber(), created_by: user?.id, attachments }
      const { error } = await backendClient.from('support_tickets').insert(row)
      // An attempt without an answer has made it.
      if (error && error.code !== '23505') throw error
    },
    { success: 'Ticket created successfully', refresh: ['support_tickets'], onSaved: onClose },
  )
  const set = (field: keyof typeof EMPTY) => (value: string) =>
    setTicket((before) => ({ ...before, [field]: value }))
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Create Support Ticket</DialogTitle>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          <Field label="Subject">
            {(aria) => (
              <Input
                {...aria}
                autoFocus
                placeholder="Brief description of the issue"
                value={ticket.subject}
                onValueChange={set('subject')}
              />
            )}
          </Field>
          <Field label="Description">
            {(aria) => (
              <Textarea
                {...aria}
                rows={4}
                placeholder="Detailed description of the issue"
                value={ticket.description}
                onValueChange={set('description')}
              />
            )}
          </Field>
          <div className="grid grid-cols-2 gap-4">
            <Field label="Priority">
              {(aria) => (
                <Select
                  {...aria}
                  options={PRIORITIES}
                  value={ticket.priority}
                  onValueChange={set('priority')}
                />
              )}
            </Field>
            <Field label="Category">
              {(aria) => (
                <Select
                  {...aria}
                  options={CATEGORIES}
                  value={ticket.category}
                  onValueChange={set('category')}
                />
              )}
            </Field>
          </div>
          <Field label="Attachments">
            {() => (
              <TicketAttachmentUploader
                folder="tickets"
                attachments={attachments}
                onAttachmentsChange={setAttachments}
              />
            )}
          </Field>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={creating.isPending} onClick={() => creating.mutate()}>
            Create Ticket
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
