import { useState } from 'react'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { FormDialog } from '@/ui/record/FormDialog'
import { DebtorForm } from './DebtorForm'
import { type Debtor, debtors, PAYMENT_METHODS } from './debtors'

const COLUMNS: DataColumn<Debtor>[] = [
  { key: 'debtor_code', header: 'Code', width: 120, searchable: true },
  { key: 'client', header: 'Client', searchable: true, hideOnPhone: true },
  {
    key: 'mailed_to',
    header: 'Billing Email',
    searchable: true,
    hideOnPhone: true,
    cell: ({ mailed_to }) => mailed_to ?? '—',
  },
  { key: 'payment_method', header: 'Method', width: 130, sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'debit_order_active',
    header: 'Debit Order',
    width: 130,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ debit_order_active, debit_order_day }) =>
      debit_order_active ? `Active · day ${debit_order_day ?? '?'}` : '—',
  },
  {
    key: 'send_proforma',
    header: 'Statements',
    width: 150,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ send_proforma, send_tax_invoice }) =>
      [send_proforma && 'Proforma', send_tax_invoice && 'Tax Inv'].filter(Boolean).join(', ') || '—',
  },
]

const FILTERS: DataFilter<Debtor>[] = [
  { key: 'payment_method', label: 'Method', kind: 'choice', options: PAYMENT_METHODS },
]

/** Every company, with where its invoices go and how it pays. */
export function DebtorList() {
  const [edited, setEdited] = useState<Debtor | null>(null)
  return (
    <>
      <DataTable
        label="Debtors (auto-created per client)"
        named
        name="debtors"
        source={debtors}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'debtor_code', direction: 'asc' }}
        searchPlaceholder="Search code, client or email…"
        onRowClick={setEdited}
        rowMenu={(debtor) => [{ label: 'Edit', onSelect: () => setEdited(debtor) }]}
        empty={{ title: 'No debtors' }}
      />
      <FormDialog open={edited !== null} onClose={() => setEdited(null)}>
        {edited && <DebtorForm debtor={edited} />}
      </FormDialog>
    </>
  )
}
