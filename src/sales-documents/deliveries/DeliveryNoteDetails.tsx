/*
 * Shows a delivery note read-only inside a dialog: number and status, the facts of its journey,
 * and the items with their quantities but no prices. One fixed list of facts serves notes in every
 * state, because whatever has not happened yet has no text and is left out.
 */
import { dateTime, figure } from '@/shared/officeText'
import { DialogBody, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { Facts } from '@/ui/Facts'
import { State } from '@/ui/State'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/Table'
import { type DeliveryNote, noteStatusLabel } from './deliveryNotes'

/** What left, where it went, and who signed for it. */
export function DeliveryNoteDetails({ note }: { note: DeliveryNote }) {
  // The order here is the order on screen. Both times are formatted only when set; an unset one
  // passes through as it is and is dropped below. The const assertion keeps each entry a pair, so
  // that the label is typed as a string and never as null.
  const facts = [
    ['Customer', note.customer_name],
    ['Delivery address', note.delivery_address],
    ['Notes', note.notes],
    ['Dispatched', note.dispatched_at && dateTime(note.dispatched_at)],
    ['Delivered', note.delivered_at && dateTime(note.delivered_at)],
    ['Received by', note.recipient_name],
    ['Signature / reference', note.signature_data],
    ['Cancelled', note.void_reason],
  ] as const
  // Texts keep their line breaks and wrap anywhere, since a pasted signature may be one long run
  // of characters without a space.
  return (
    <>
      <DialogHeader>
        <div className="flex items-center gap-3">
          <DialogTitle>{note.note_number}</DialogTitle>
          <State>{noteStatusLabel(note.status)}</State>
        </div>
      </DialogHeader>
      <DialogBody className="grid grid-cols-1 gap-4">
        <Facts
          facts={facts.flatMap(([label, text]) =>
            text ? [{ label, value: <span className="wrap-anywhere whitespace-pre-line">{text}</span> }] : [],
          )}
        />
        {note.items.length === 0 ? (
          <p className="text-muted-foreground">No lines</p>
        ) : (
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>Description</TableHead>
                <TableHead numeric>Qty</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {note.items.map(({ id, description, quantity }) => (
                <TableRow key={id}>
                  <TableCell>{description}</TableCell>
                  <TableCell numeric>{figure(quantity)}</TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        )}
      </DialogBody>
    </>
  )
}
