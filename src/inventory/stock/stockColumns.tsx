import type { Row } from '@/core/writes'
import { day, figure } from '@/shared/officeText'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { StockFigure } from './StockFigure'
import { type StockField, type StockRow, stockLevelStatus } from './stock'
import type { ShelfNews } from './stockNews'

interface StockColumnOptions {
  news: ShelfNews
  isEditable: boolean
  onSaved: (rows: ShelfNews) => void
  /** The list holds more than one branch. */
  hasBranches: boolean
}

const NEEDS = { 'Out of Stock': 'now', 'Low Stock': 'soon', 'In Stock': undefined } as const

export function stockColumns(options: StockColumnOptions): DataColumn<StockRow>[] {
  const { news, isEditable, hasBranches } = options
  const current = (row: StockRow): StockRow => {
    const changed = news.get(row.id)
    if (!changed) return row
    return {
      ...row,
      quantity: changed.quantity,
      min_quantity: changed.min_quantity ?? 0,
      max_quantity: changed.max_quantity ?? 0,
      last_restocked_at: changed.last_restocked_at ?? '',
    }
  }
  const onSaved = (row: Row<'branch_stock'>) => options.onSaved(new Map([[row.id, row]]))
  const figureOf = (key: StockField, header: string): DataColumn<StockRow> => ({
    key,
    header,
    numeric: true,
    width: key === 'quantity' ? 122 : 96,
    // In the order in which they are read, so that no other row needs to be known.
    sortable: key === 'quantity',
    cell: (row) =>
      isEditable ? (
        <StockFigure row={current(row)} field={key} label={header} onSaved={onSaved} />
      ) : (
        figure(current(row)[key] ?? 0)
      ),
  })
  const branch: DataColumn<StockRow> = {
    key: 'branch_name',
    header: 'Branch',
    width: 170,
    hideOnPhone: true,
    sortable: false,
    cell: ({ branch_name: name, branch_code: code }) => (code ? `${name} (${code})` : name),
  }
  return [
    {
      key: 'product_name',
      header: 'Product',
      width: 180,
      searchable: true,
      cell: ({ product_name: name }) => <span className="font-medium">{name ?? 'Unknown Product'}</span>,
    },
    { key: 'sku', header: 'SKU', width: 92, searchable: true, hideOnPhone: true },
    ...(hasBranches ? [branch] : []),
    {
      key: 'stock_level',
      header: 'Status',
      width: 108,
      sortable: false,
      hideOnPhone: true,
      cell: (row) => {
        const status = stockLevelStatus(current(row))
        return <State needs={NEEDS[status]}>{status}</State>
      },
    },
    {
      key: 'last_restocked_at',
      header: 'Last restocked',
      width: 116,
      sortable: false,
      hideOnPhone: 'entirely',
      cell: (row) => day(current(row).last_restocked_at),
    },
    figureOf('quantity', 'Current Stock'),
    figureOf('min_quantity', 'Min Level'),
    figureOf('max_quantity', 'Max Level'),
  ]
}
