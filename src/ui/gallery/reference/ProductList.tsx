import { Plus } from 'lucide-react'
import { useNavigate } from 'react-router'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { MAKERS, type Product as Made, makeProducts } from '@/ui/gallery/products'
import { Page } from '@/ui/gallery/reference/Frame'
import { count, money } from '@/ui/gallery/reference/figures'
import { State } from '@/ui/State'
import { notify } from '@/ui/toast'

/** Sales as a shop has them: a few lines sell most, and what sells runs low. */
function believable(product: Made, place: number) {
  const maker = MAKERS.find((name) => product.name.startsWith(name)) ?? ''
  const rest = 1 - Math.cbrt(product.soldThisMonth / 900) + ((place % 97) + 1) / 250_000
  const soldThisMonth = Math.round(12 * rest ** -0.55)
  return {
    ...product,
    maker,
    name: product.name.slice(maker.length + 1).replace(/, range \d/, ''),
    soldThisMonth,
    onHand:
      product.onHand === null ? null : Math.max(0, Math.round((soldThisMonth * (product.onHand - 12)) / 160)),
  }
}

type Product = ReturnType<typeof believable>

const PRODUCTS = makeProducts(10_000).map(believable)

function daysLeft({ onHand, soldThisMonth }: Product): number {
  return onHand === null ? Number.POSITIVE_INFINITY : Math.round((onHand / soldThisMonth) * 30)
}

function StockState(product: Product) {
  const days = daysLeft(product)
  if (product.onHand === null) return <State>Not counted</State>
  if (product.onHand === 0) return <State needs="now">Out of stock</State>
  if (days < 4) return <State needs="soon">{days < 2 ? 'A day left' : `${days} days left`}</State>
  return <State>In stock</State>
}

const COLUMNS: DataColumn<Product>[] = [
  {
    key: 'name',
    header: 'Product',
    searchable: true,
    cell: ({ name, maker }) => (
      <>
        <span className="font-medium">{name}</span>{' '}
        <span className="ml-1 text-muted-foreground">{maker}</span>
      </>
    ),
  },
  { key: 'code', header: 'Barcode', width: 140, searchable: true, hideOnPhone: 'entirely' },
  { key: 'department', header: 'Department', width: 120, hideOnPhone: 'entirely' },
  { key: 'state', header: 'State', width: 120, value: daysLeft, cell: StockState, hideOnPhone: true },
  {
    key: 'onHand',
    header: 'On hand',
    width: 90,
    numeric: true,
    hideOnPhone: true,
    cell: ({ onHand }) => (onHand === null ? '–' : count(onHand)),
  },
  {
    key: 'soldThisMonth',
    header: 'Sold, 30 days',
    width: 120,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ soldThisMonth }) => count(soldThisMonth),
  },
  { key: 'price', header: 'Price', width: 100, numeric: true, cell: ({ price }) => money(price) },
]

export function ProductList() {
  const navigate = useNavigate()
  return (
    <Page>
      <DataTable
        title="Products"
        rows={PRODUCTS}
        columns={COLUMNS}
        filters={[
          { key: 'department', label: 'Department', kind: 'choice' },
          { key: 'maker', label: 'Maker', kind: 'choice' },
          { key: 'vat', label: 'VAT', kind: 'choice' },
        ]}
        defaultSort={{ key: 'soldThisMonth', direction: 'desc' }}
        searchPlaceholder="Name, code or barcode"
        onRowClick={({ id }) => navigate(`/products/${id}`)}
        rowMenu={({ name }) => [
          { label: 'Change price', onSelect: () => notify(`Change the price of ${name}`) },
          { label: 'Print labels', onSelect: () => notify(`Print labels for ${name}`) },
          { label: 'Take off sale', onSelect: () => notify(`Take ${name} off sale`), destructive: true },
        ]}
        markedActions={['Change prices', 'Print labels', 'Move to department'].map((label) => ({
          label,
          onSelect: (products) => notify(`${label}: ${products.length}`),
        }))}
        actions={
          <Button>
            <Plus />
            <span>
              Add<span className="max-sm:sr-only"> product</span>
            </span>
          </Button>
        }
      />
    </Page>
  )
}
