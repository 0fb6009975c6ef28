import { Plus } from 'lucide-react'
import type { ComponentProps } from 'react'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Badge } from '@/ui/figures/Badge'
import type { Product } from '@/ui/gallery/products'

const COLUMNS: DataColumn<Product>[] = [
  { key: 'name', header: 'Product', searchable: true, footer: () => 'Stock at cost' },
  { key: 'code', header: 'Barcode', width: 140, searchable: true, hideOnPhone: true },
  { key: 'department', header: 'Department', width: 170, searchable: true, hideOnPhone: true },
  {
    key: 'vat',
    header: 'VAT',
    width: 110,
    hideOnPhone: true,
    cell: ({ vat }) => <Badge variant={vat === 'Standard' ? 'outline' : 'secondary'}>{vat}</Badge>,
  },
  { key: 'soldThisMonth', header: 'Sold', width: 80, numeric: true, hideOnPhone: true },
  {
    key: 'onHand',
    header: 'On hand',
    width: 100,
    hideOnPhone: true,
    numeric: true,
    cell: ({ onHand }) =>
      onHand === null ? '–' : <span className={onHand < 5 ? 'text-destructive' : undefined}>{onHand}</span>,
  },
  {
    key: 'price',
    header: 'Price',
    width: 120,
    numeric: true,
    cell: ({ price }) => money(price),
    footer: (rows) => money(rows.reduce((sum, row) => sum + row.cost * Math.max(0, row.onHand ?? 0), 0)),
  },
]

type ProductTableProps = {
  products: readonly Product[] | undefined
  markedActions?: ComponentProps<typeof DataTable<Product>>['markedActions']
  onOpen?: (product: Product) => void
  error?: unknown
  onRetry?: () => unknown
  fill?: boolean
}

export function ProductTable({ products, onOpen, ...props }: ProductTableProps) {
  return (
    <DataTable
      label="Products"
      rows={products}
      columns={COLUMNS}
      defaultSort={{ key: 'name', direction: 'asc' }}
      searchPlaceholder="Search products"
      onRowClick={onOpen}
      empty={{
        title: 'No products yet',
        description: 'Everything you sell stands here, with its price and its stock.',
        action: { label: 'Add the first product', onClick: () => {} },
      }}
      toolbar={
        <Button>
          <Plus /> Add product
        </Button>
      }
      {...props}
    />
  )
}
