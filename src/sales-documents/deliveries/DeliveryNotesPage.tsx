import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { dateTime, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { DocumentDetails } from '../DocumentDetails'
import { InvoiceCreateDialog } from '../invoices/InvoiceCreateDialog'
import { DocumentRowActions } from '../paper/DocumentRowActions'
import { buildDeliveryNoteDoc, printDeliveryNote } from '../paper/printDocument'
import { DOCUMENT_LISTS, useDocumentStep } from '../salesDocuments'
import { ConfirmDelivery } from './ConfirmDelivery'
import { DeliveryNoteForm } from './DeliveryNoteForm'
import {
  deliveryNotesOf,
  dispatchDeliveryNote,
  NOTE_STATUSES,
  noteStatusLabel,
  readDeliveryNote,
  readNoteToInvoice,
} from './deliveryNotes'

type Note = RowOf<ReturnType<typeof deliveryNotesOf>>

const COLUMNS: DataColumn<Note>[] = [
  { key: 'note_number', header: 'Note #', width: 120, searchable: true, sortable: false },
  { key: 'customer_name', header: 'Customer', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State>{noteStatusLabel(status)}</State>,
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => day(created_at),
  },
  {
    key: 'dispatched_at',
    header: 'Dispatched',
    width: 150,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ dispatched_at }) => dateTime(dispatched_at),
  },
  {
    key: 'delivered_at',
    header: 'Delivered',
    width: 150,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ delivered_at }) => dateTime(delivered_at),
  },
]

const STATUSES = Object.entries(NOTE_STATUSES).map(([value, label]) => ({ value, label }))

/** Said before somebody has typed a note that belongs nowhere. */
const NO_BRANCH = 'No branch selected. Open the branch that delivers.'

export default function DeliveryNotesPage() {
  const { context } = usePortalContext()
  const { tenantId = '', branchId } = context
  const [opened, setOpened] = useState<Note | 'new' | null>(null)
  const close = () => setOpened(null)
  const { open } = useOpenRecord()
  const columns = useMemo(
    (): DataColumn<Note>[] => [
      ...COLUMNS,
      {
        key: 'actions',
        header: 'Actions',
        width: 170,
        sortable: false,
        csv: false,
        cell: (note) => <NoteSteps note={note} onDeliver={() => setOpened(note)} />,
      },
    ],
    [],
  )
  const write = () => (branchId ? setOpened('new') : notify.error(NO_BRANCH))
  return (
    <>
      <DataTable
        title="Delivery Notes"
        source={useMemo(() => deliveryNotesOf(tenantId), [tenantId])}
        columns={columns}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: STATUSES }]}
        searchPlaceholder="Search note # or customer…"
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        empty={{
          title: 'No delivery notes yet — capture what leaves the shop.',
          action: { label: 'Create first note', onClick: write },
        }}
        actions={
          <Button onClick={write}>
            <Plus />
            New Delivery Note
          </Button>
        }
      />
      <RecordDialog name="delivery note" queryKey={['delivery_notes', tenantId]} read={readDeliveryNote}>
        {(note) =>
          note && (
            <DocumentDetails
              number={note.note_number}
              status={noteStatusLabel(note.status)}
              facts={[
                ['Customer', note.customer_name],
                ['Delivery address', note.delivery_address],
                ['Notes', note.notes],
                ['Dispatched', note.dispatched_at && dateTime(note.dispatched_at)],
                ['Delivered', note.delivered_at && dateTime(note.delivered_at)],
                ['Received by', note.recipient_name],
                ['Signature / reference', note.signature_data],
                ['Cancelled', note.void_reason],
              ]}
              lines={note.items}
            />
          )
        }
      </RecordDialog>
      <FormDialog open={opened === 'new'} onClose={close} className="sm:max-w-6xl">
        <DeliveryNoteForm place={context} />
      </FormDialog>
      <FormDialog open={opened !== null && opened !== 'new'} onClose={close}>
        {opened && opened !== 'new' && <ConfirmDelivery note={opened} />}
      </FormDialog>
    </>
  )
}

function NoteSteps({ note, onDeliver }: { note: Note; onDeliver: () => void }) {
  const { branchId } = usePortalContext().context
  const { mayManage } = useMayManage('manage_finance', note.tenant_id)
  const [invoice, setInvoice] = useState<Awaited<ReturnType<typeof readNoteToInvoice>> | null>(null)
  const { mutate: beginInvoice } = useSave(
    (branch: string) => readNoteToInvoice(note.id, note.tenant_id, branch),
    {
      onSaved: setInvoice,
    },
  )
  // The invoice is made in the books of the branch that is open.
  const mayInvoice = mayManage && note.status !== 'cancelled' && branchId && note.branch_id === branchId
  const { mutate: dispatch, isPending } = useDocumentStep(() => dispatchDeliveryNote(note.id), {
    success: 'Note dispatched',
  })
  return (
    <span className="flex items-center justify-end gap-1">
      {note.status === 'created' && (
        <Button size="sm" variant="outline" disabled={isPending} onClick={() => dispatch()}>
          Dispatch
        </Button>
      )}
      {note.status === 'dispatched' && (
        <Button size="sm" variant="outline" onClick={onDeliver}>
          Deliver…
        </Button>
      )}
      <DocumentRowActions
        docType="delivery_note"
        docId={note.id}
        docNumber={note.note_number}
        status={note.status}
        tenantId={note.tenant_id}
        refresh={DOCUMENT_LISTS}
        onConvert={mayInvoice ? () => beginInvoice(branchId) : undefined}
        convertLabel="Create invoice…"
        onPrint={printDeliveryNote}
        buildA4Doc={buildDeliveryNoteDoc}
      />
      {invoice && (
        <InvoiceCreateDialog
          bookId={invoice.bookId}
          seedLines={invoice.lines}
          onClose={() => setInvoice(null)}
          onCreated={() => setInvoice(null)}
        />
      )}
    </span>
  )
}
