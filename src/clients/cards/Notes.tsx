/*
 * Shows the notes on one client and adds new ones to them. The draft holds its text together with
 * the id under which it will be stored, and both are replaced once the save has succeeded. Reading
 * waits for the right to manage clients, and a refusal takes the place of the whole section.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { saveRow } from '@/core/writes'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { newId } from '@/shared/ids'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Textarea } from '@/ui/fields/Textarea'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import type { ClientPanelProps } from './clientCards'
import { notesOf } from './clientRecords'

export function Notes({ clientId, tenantId }: ClientPanelProps) {
  const { mayManage, isAsking } = useMayManage('manage_customers', tenantId)
  const { data: notes, error, refetch } = useQuery({ ...notesOf(clientId), enabled: mayManage })
  // Known before it is sent: a second try after a lost answer adds no second note.
  const [note, setNote] = useState(() => ({ id: newId(), text: '' }))
  // Trimmed for sending and for the button alone; the field keeps what was typed. A draft of
  // spaces gives an empty body, so Add stays disabled.
  const body = note.text.trim()
  // After a failure the draft stays as it was, id included, so pressing Add again sends the same
  // note. The field is disabled meanwhile: text typed during the save would be lost when the draft
  // is reset.
  const adding = useSave(
    () =>
      saveRow('client_notes', { tenant_id: tenantId, client_id: clientId, note_type: 'general' })({
        id: note.id,
        isNew: true,
        changes: { body },
        seen: {},
      }),
    { refresh: ['client_notes'], onSaved: () => setNote({ id: newId(), text: '' }) },
  )

  if (!mayManage && !isAsking) {
    return (
      <EmptyState
        title="The notes are not shown to you"
        description="They are for managers, and for people with the right “Manage Customers”."
      />
    )
  }
  // Loaded notes come before an error, so a failed refresh leaves the list on screen. The error
  // shows when nothing has loaded, and the placeholder when there is neither. Line breaks within a
  // note are kept by the styling.
  return (
    <Section
      title="Activity notes"
      note="Append-only. Existing notes cannot be edited or deleted."
      className="max-w-[52rem]"
    >
      <div className="flex items-end gap-2">
        <Textarea
          aria-label="New note"
          placeholder="Add a note…"
          rows={2}
          value={note.text}
          disabled={adding.isPending}
          onValueChange={(text) => setNote(({ id }) => ({ id, text }))}
        />
        <Button disabled={!body || adding.isPending} onClick={() => adding.mutate()}>
          Add
        </Button>
      </div>
      {notes ? (
        <ul className="mt-4 divide-y divide-hairline">
          {notes.map(({ id, body, created_at }) => (
            <li key={id} className="py-3">
              <p className="text-muted-foreground text-xs">{dateTime(created_at)}</p>
              <p className="wrap-anywhere whitespace-pre-line">{body}</p>
            </li>
          ))}
        </ul>
      ) : error ? (
        <LoadError what="The notes" error={error} onRetry={refetch} />
      ) : (
        <Skeleton aria-label="Loading…" className="mt-4 h-24" />
      )}
      {notes?.length === 0 && <EmptyState title="No activity yet." />}
    </Section>
  )
}
