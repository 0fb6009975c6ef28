import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { counted } from '@/shared/counted'
import { count, day, money } from '@/shared/officeText'
import { CreditorForm } from '@/suppliers/SupplierForm'
import { readSupplier, type SupplierRow, saveSupplier, suppliersOfBook } from '@/suppliers/suppliers'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { FactRow } from '@/ui/page/Facts'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormDialog } from '@/ui/record/FormDialog'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { CreditorPayments } from './CreditorPayments'
import { AGES, type Balances, balancesOf, type OwedSupplier, sumOf, tradeOf } from './creditors'
import { PurchaseInvoices } from './PurchaseInvoices'

/** Whom the company owes: its suppliers, their invoices, and what they were paid. */
export function CreditorsPanel({ firstTab, ...book }: BookProps & { firstTab?: string }) {
  const { id, open, close } = useOpenRecord()
  const { data: balances } = useQuery(balancesOf(book.bookId))
  if (id) return <CreditorDetails key={id} id={id} balances={balances} book={book} onClose={close} />
  const owed = balances && sumOf(balances.suppliers, 'total')
  return (
    <div className="grid grid-cols-1 gap-4">
      <StatRow>
        <StatCard
          label="Total Owed"
          value={money(owed)}
          sub={`To ${counted(balances?.suppliers.length ?? 0, 'supplier')}`}
        />
        <StatCard label="Invoices" value={count(balances?.invoices)} sub="Captured" />
        <StatCard label="Suppliers" value={count(balances?.active)} sub="Active" />
        <StatCard label="Total Paid" value={money(balances?.paid)} sub="Since the book began" />
      </StatRow>
      <TabbedSections
        defaultValue={firstTab}
        tabs={[
          {
            value: 'creditors',
            label: 'Creditors',
            content: <Creditors book={book} balances={balances} onOpen={open} />,
          },
          { value: 'invoices', label: 'Purchase Invoices', content: <PurchaseInvoices {...book} /> },
          { value: 'payments', label: 'Payments', content: <CreditorPayments {...book} /> },
          {
            value: 'aging',
            label: 'Aging Report',
            content: <Ages suppliers={balances?.suppliers} onOpen={open} />,
          },
        ]}
      />
    </div>
  )
}

interface CreditorsProps {
  book: BookProps
  balances: Balances | undefined
  onOpen: (id: string) => void
}

function Creditors({ book, balances, onOpen }: CreditorsProps) {
  const [edited, edit] = useState<SupplierRow | 'new' | null>(null)
  const switchActive = useSave(
    ({ id, is_active }: SupplierRow) =>
      saveSupplier(book)({ id, isNew: false, changes: { is_active: !is_active }, seen: { is_active } }),
    {
      success: ({ is_active }) => (is_active ? 'Creditor reactivated' : 'Creditor deactivated'),
      failure: 'Error',
      refresh: ['fin_suppliers'],
    },
  )
  const columns = useMemo((): DataColumn<SupplierRow>[] => {
    const owed = new Map(balances?.suppliers.map(({ supplier_id, total }) => [supplier_id, total]))
    return [
      { key: 'name', header: 'Name', searchable: true },
      {
        key: 'contact_info',
        header: 'Contact',
        searchable: true,
        sortable: false,
        hideOnPhone: 'entirely',
        cell: ({ contact_info }) => contact_info || '—',
      },
      {
        key: 'vat_number',
        header: 'VAT #',
        width: 130,
        sortable: false,
        hideOnPhone: 'entirely',
        cell: ({ vat_number }) => vat_number || '—',
      },
      {
        key: 'owed',
        header: 'Balance Owed',
        width: 150,
        numeric: true,
        sortable: false,
        cell: ({ id }) => money(owed.get(id) ?? 0),
      },
      {
        key: 'is_active',
        header: 'Status',
        width: 110,
        sortable: false,
        hideOnPhone: true,
        cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Inactive'}</State>,
      },
    ]
  }, [balances])
  return (
    <>
      <DataTable
        label="Creditors (Suppliers / Vendors)"
        named
        name="creditors"
        source={useMemo(() => suppliersOfBook(book.bookId), [book.bookId])}
        columns={columns}
        defaultSort={{ key: 'name', direction: 'asc' }}
        onRowClick={({ id }) => onOpen(id)}
        rowMenu={(creditor) => [
          { label: 'Edit', onSelect: () => edit(creditor) },
          {
            label: creditor.is_active ? 'Deactivate' : 'Reactivate',
            onSelect: () => switchActive.mutate(creditor),
          },
        ]}
        actions={
          <Button size="sm" onClick={() => edit('new')}>
            <Plus />
            Add Creditor
          </Button>
        }
        empty={{
          title: 'No suppliers found',
          action: { label: 'Add Creditor', onClick: () => edit('new') },
        }}
      />
      <FormDialog open={edited !== null} onClose={() => edit(null)}>
        <CreditorForm book={book} creditor={edited === 'new' ? null : edited} />
      </FormDialog>
    </>
  )
}

interface AgesProps {
  suppliers: readonly OwedSupplier[] | undefined
  onOpen: (id: string) => void
}

const ageColumns: DataColumn<OwedSupplier & { id: string }>[] = [
  { key: 'name', header: 'Supplier', searchable: true },
  ...AGES.map(
    ({ key, label }): DataColumn<OwedSupplier & { id: string }> => ({
      key,
      header: label,
      width: 120,
      numeric: true,
      hideOnPhone: 'entirely',
      cell: (supplier) => (key === 'current' || supplier[key] > 0 ? money(supplier[key]) : '—'),
    }),
  ),
  { key: 'total', header: 'Total', width: 130, numeric: true, cell: ({ total }) => money(total) },
]

function Ages({ suppliers = [], onOpen }: AgesProps) {
  return (
    <div className="grid grid-cols-1 gap-4">
      <StatRow>
        {AGES.map(({ key, title }) => (
          <StatCard key={key} label={title} value={money(sumOf(suppliers, key))} />
        ))}
        <StatCard label="Total Outstanding" value={money(sumOf(suppliers, 'total'))} />
      </StatRow>
      <DataTable
        label="Supplier Aging Breakdown"
        named
        name="aging"
        rows={useMemo(() => suppliers.map((row) => ({ ...row, id: row.supplier_id })), [suppliers])}
        columns={ageColumns}
        onRowClick={({ id }) => onOpen(id)}
        empty={{ title: 'No outstanding balances' }}
      />
    </div>
  )
}

interface CreditorDetailsProps {
  id: string
  balances: Balances | undefined
  book: BookProps
  onClose: () => void
}

function CreditorDetails({ id, balances, book, onClose }: CreditorDetailsProps) {
  const { data: creditor } = useQuery({
    queryKey: ['fin_suppliers', 'one', id],
    queryFn: () => readSupplier(id),
  })
  const { data: trade } = useQuery(tradeOf(book.bookId, id))
  const owed = balances?.suppliers.find(({ supplier_id }) => supplier_id === id)?.total ?? 0
  return (
    <div className="grid grid-cols-1 gap-4">
      <PageHeader
        embedded
        title={creditor?.name ?? ''}
        state={<State>{creditor?.is_active === false ? 'Inactive' : 'Active'}</State>}
        actions={
          <Button variant="outline" onClick={onClose}>
            <ArrowLeft /> Back
          </Button>
        }
      />
      <StatRow>
        <StatCard label="Outstanding Balance" value={money(owed)} />
        <StatCard label="Total Purchases" value={money(trade?.purchases)} />
        <StatCard label="Invoices" value={count(trade?.invoices)} />
        <StatCard label="Payments Made" value={count(trade?.payments)} />
      </StatRow>
      <FactRow
        facts={[
          { label: 'Contact', value: creditor?.contact_info || '—' },
          { label: 'VAT Number', value: creditor?.vat_number || '—' },
          { label: 'Since', value: day(creditor?.created_at) },
        ]}
      />
      <TabbedSections
        tabs={[
          {
            value: 'invoices',
            label: 'Invoices',
            badge: trade?.invoices,
            content: <PurchaseInvoices {...book} supplierId={id} />,
          },
          {
            value: 'payments',
            label: 'Payments',
            badge: trade?.payments,
            content: <CreditorPayments {...book} supplierId={id} />,
          },
        ]}
      />
    </div>
  )
}
