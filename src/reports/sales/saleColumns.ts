import { dateTime } from '@/shared/officeText'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import type { ListedSale } from './saleList'

/** What each list of receipts shows of them. */

export const DATE: DataColumn<ListedSale> = {
  key: 'created_at',
  header: 'Date',
  width: 176,
  hideOnPhone: true,
  cell: (sale) => dateTime(sale.created_at),
}

export const CUSTOMER_AND_NOTES: DataColumn<ListedSale>[] = [
  {
    key: 'customer_name',
    header: 'Customer',
    width: 150,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ customer_name }) => customer_name || '—',
  },
  {
    key: 'notes',
    header: 'Notes',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ notes }) => notes || '—',
  },
]
