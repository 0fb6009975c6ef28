import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { BookProps } from '../ledger/books'
import { type Payment, paymentsOf } from './debtors'
import { PAYMENT_METHODS } from './payments'
import { RecordPaymentDialog } from './RecordPaymentDialog'

const COLUMNS: DataColumn<Payment>[] = [
  { key: 'payment_date', header: 'Date', cell: ({ payment_date }) => day(payment_date) },
  {
    key: 'client',
    header: 'Customer',
    sortable: false,
    hideOnPhone: true,
    cell: ({ client }) => client?.name ?? '—',
  },
  {
    key: 'method',
    header: 'Method',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ method }) => PAYMENT_METHODS.find(({ value }) => value === method)?.label ?? method,
  },
  {
    key: 'reference',
    header: 'Reference',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ reference }) => reference || '—',
  },
  {
    key: 'amount',
    header: 'Amount',
    width: 130,
    numeric: true,
    sortable: false,
    cell: ({ amount }) => money(amount),
  },
]

export function PaymentList({ bookId, tenantId }: BookProps) {
  const [isRecording, setRecording] = useState(false)
  return (
    <>
      <DataTable
        label="Payments Received"
        named
        name="payments"
        source={useMemo(() => paymentsOf(bookId), [bookId])}
        columns={COLUMNS}
        defaultSort={{ key: 'payment_date', direction: 'desc' }}
        searchPlaceholder="Search references"
        empty={{ title: 'No payments recorded yet' }}
        actions={
          <Button size="sm" onClick={() => setRecording(true)}>
            <Plus />
            Record Payment
          </Button>
        }
      />
      {isRecording && (
        <RecordPaymentDialog bookId={bookId} tenantId={tenantId} onClose={() => setRecording(false)} />
      )}
    </>
  )
}
