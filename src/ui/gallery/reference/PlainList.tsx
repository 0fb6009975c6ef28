import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { makeProducts, type Product } from '@/ui/gallery/products'
import { Page } from '@/ui/gallery/reference/Frame'
import { State } from '@/ui/State'
import { notify } from '@/ui/toast'

const COLUMNS: DataColumn<Product>[] = [
  { key: 'name', header: 'Product', searchable: true },
  { key: 'code', header: 'SKU', width: 140, searchable: true, hideOnPhone: true },
  { key: 'department', header: 'Category', width: 180, hideOnPhone: true },
  {
    key: 'onHand',
    header: 'State',
    width: 110,
    hideOnPhone: true,
    cell: ({ onHand }) => <State>{onHand === null ? 'Off sale' : 'On sale'}</State>,
  },
  { key: 'price', header: 'Price', width: 120, numeric: true, cell: ({ price }) => money(price) },
]

/** All that a common list takes. In the application its rows come from a query, and a dialog opens at `id`. */
export function PlainList() {
  const [products, setProducts] = useState(() => makeProducts(400))
  const [, setParams] = useSearchParams()
  return (
    <Page>
      <DataTable
        title="Products"
        rows={products}
        columns={COLUMNS}
        defaultSort={{ key: 'name', direction: 'asc' }}
        filters={[{ key: 'department', label: 'Category', kind: 'choice' }]}
        onRowClick={({ id }) => setParams((now) => new URLSearchParams([...now, ['id', id]]))}
        markedActions={[
          {
            label: 'Take off sale',
            onSelect(marked) {
              setProducts(products.map((each) => (marked.includes(each) ? { ...each, onHand: null } : each)))
              notify.success(`${marked.length} products taken off sale`)
            },
          },
        ]}
        actions={
          <Button>
            <Plus /> Add product
          </Button>
        }
      />
    </Page>
  )
}
