import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { DocumentDetails } from '@/sales-documents/DocumentDetails'
import { DocumentRowActions } from '@/sales-documents/paper/DocumentRowActions'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import type { BookProps } from '../ledger/books'
import { CreditNoteForm } from './CreditNoteForm'
import { type CreditNote, creditNotesOf, postCreditNote, readCreditNote } from './creditNotes'

const STATES: Record<string, string> = { draft: 'Draft', posted: 'Posted', cancelled: 'Cancelled' }

const COLUMNS: DataColumn<CreditNote>[] = [
  {
    key: 'credit_note_number',
    header: 'Number',
    width: 124,
    searchable: true,
    sortable: false,
    cell: ({ credit_note_number }) => credit_note_number ?? '—',
  },
  {
    key: 'credit_date',
    header: 'Date',
    width: 112,
    hideOnPhone: 'entirely',
    cell: ({ credit_date }) => day(credit_date),
  },
  {
    key: 'client',
    header: 'Customer',
    sortable: false,
    hideOnPhone: true,
    cell: ({ client }) => client?.name ?? '—',
  },
  {
    key: 'invoice',
    header: 'Original Invoice',
    width: 124,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ invoice }) => invoice?.invoice_number ?? '—',
  },
  {
    key: 'vat_amount',
    header: 'VAT',
    width: 104,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ vat_amount }) => money(vat_amount),
  },
  {
    key: 'amount',
    header: 'Total',
    width: 112,
    numeric: true,
    sortable: false,
    cell: ({ amount }) => money(amount),
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State>{STATES[status] ?? status}</State>,
  },
]

/** What was given back to clients of one book. */
export function CreditNotesPanel({ bookId, tenantId }: BookProps) {
  const [isCreating, setCreating] = useState(false)
  const { open } = useOpenRecord()
  const isPhone = useMediaQuery(PHONE)
  const {
    mutate: post,
    isPending,
    variables: posted,
  } = useSave(postCreditNote, {
    success: (number) => ({ title: 'Posted to ledger', description: number }),
    failure: 'Posting failed',
    refresh: ['credit_notes', 'sales_invoices'],
  })
  const posting = isPending ? posted : null
  const columns = useMemo(
    (): DataColumn<CreditNote>[] => [
      ...COLUMNS,
      {
        key: 'action',
        header: 'Action',
        width: 120,
        sortable: false,
        csv: false,
        hideOnPhone: 'entirely',
        cell: ({ id, status }) =>
          status === 'draft' && (
            <Button size="sm" variant="outline" disabled={posting === id} onClick={() => post(id)}>
              {posting === id ? 'Posting…' : 'Post to GL'}
            </Button>
          ),
      },
      {
        key: 'actions',
        header: '',
        width: 68,
        sortable: false,
        csv: false,
        cell: (note) => (
          <DocumentRowActions
            docType="credit_note"
            docId={note.id}
            docNumber={note.credit_note_number}
            status={note.status}
            tenantId={tenantId}
            isTillSale={Boolean(note.invoice?.client_sale_id)}
            refresh={['credit_notes', 'sales_invoices']}
            next={[
              isPhone &&
                note.status === 'draft' && {
                  label: 'Post to GL',
                  disabled: posting === note.id,
                  onSelect: () => post(note.id),
                },
            ]}
          />
        ),
      },
    ],
    [tenantId, isPhone, post, posting],
  )
  return (
    <>
      <DataTable
        label="Credit Notes"
        named
        source={useMemo(() => creditNotesOf(bookId), [bookId])}
        columns={columns}
        defaultSort={{ key: 'credit_date', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        empty={{
          title: 'No credit notes yet — issue credit against an invoice.',
          action: { label: 'Create first credit note', onClick: () => setCreating(true) },
        }}
        actions={
          <Button size="sm" onClick={() => setCreating(true)}>
            <Plus />
            New Credit Note
          </Button>
        }
      />
      <RecordDialog name="credit note" queryKey={['credit_notes', bookId]} read={readCreditNote}>
        {(note) =>
          note && (
            <DocumentDetails
              number={note.credit_note_number}
              status={STATES[note.status] ?? note.status}
              facts={[
                ['Customer', note.client?.name],
                ['Date', day(note.credit_date)],
                ['Original Invoice', note.invoice?.invoice_number],
                ['Goods came back', note.goods_came_back ? 'Yes' : 'No'],
                ['Notes', note.notes],
                ['Cancelled', note.void_reason],
                ['Total (incl)', money(note.amount)],
              ]}
              lines={note.items}
              withPrices
            />
          )
        }
      </RecordDialog>
      <FormDialog open={isCreating} onClose={() => setCreating(false)} className="sm:max-w-6xl">
        {isCreating && <CreditNoteForm bookId={bookId} />}
      </FormDialog>
    </>
  )
}
