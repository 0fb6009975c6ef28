import { Download, Ellipsis, ListFilter, Plus, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { FilterChip } from '@/ui/FilterChip'
import { FootBar } from '@/ui/FootBar'
import { MAKERS, type Product as Made, makeProducts } from '@/ui/gallery/products'
import { Page } from '@/ui/gallery/reference/Frame'
import { count, money } from '@/ui/gallery/reference/figures'
import { Menu, MenuContent, MenuItem, MenuSeparator, MenuTrigger } from '@/ui/Menu'
import { PageHeader } from '@/ui/PageHeader'
import { State } from '@/ui/State'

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

function RowMenu({ name }: Product) {
  return (
    <Menu>
      <MenuTrigger
        aria-label={`More for ${name}`}
        className="focus-ring touch-area grid size-7 place-items-center rounded-sm text-muted-foreground/70 hover:bg-foreground/7 hover:text-foreground data-[state=open]:bg-foreground/7"
      >
        <Ellipsis className="size-4" />
      </MenuTrigger>
      <MenuContent align="end">
        <MenuItem>Change price</MenuItem>
        <MenuItem>Print labels</MenuItem>
        <MenuItem>Duplicate</MenuItem>
        <MenuSeparator />
        <MenuItem destructive>Take off sale</MenuItem>
      </MenuContent>
    </Menu>
  )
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
  {
    key: 'menu',
    header: '',
    width: 48,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: (product) => <RowMenu {...product} />,
  },
]

export function ProductList() {
  const navigate = useNavigate()
  const [departments, setDepartments] = useState(['Butchery', 'Dairy'])
  const found = useMemo(
    () => PRODUCTS.filter(({ department }) => !departments.length || departments.includes(department)),
    [departments],
  )
  const [marked, setMarked] = useState<ReadonlySet<string>>(new Set())
  return (
    <>
      <Page className="h-[calc(100dvh-3rem-var(--foot))] min-h-0 shrink grow pb-0 lg:pb-0">
        <PageHeader
          title="Products"
          subtitle={count(PRODUCTS.length)}
          actions={
            <>
              <Button variant="outline" className="max-sm:hidden">
                <Download /> Export
              </Button>
              <Button>
                <Plus />
                <span>
                  Add<span className="max-sm:sr-only"> product</span>
                </span>
              </Button>
            </>
          }
        />
        <DataTable
          fill
          className="min-h-0 grow"
          label="Products"
          rows={found}
          rowId={({ id }) => id}
          columns={COLUMNS}
          defaultSort={{ key: 'soldThisMonth', direction: 'desc' }}
          searchPlaceholder="Name, code or barcode"
          selected={marked}
          onSelectedChange={setMarked}
          onRowClick={({ id }) => navigate(`/products/${id}`)}
          toolbar={
            <>
              {departments.length > 0 && (
                <FilterChip
                  label="Department"
                  value={departments.join(', ')}
                  onRemove={() => setDepartments([])}
                  className="max-sm:hidden"
                />
              )}
              <Button variant="ghost" size="sm" className="px-2 text-muted-foreground max-sm:hidden">
                <Plus /> Filter
              </Button>
              <Button variant="outline" size="sm" className="sm:hidden">
                <ListFilter /> {departments.length > 0 && 1}
              </Button>
            </>
          }
        />
      </Page>
      {marked.size > 0 && (
        <FootBar>
          <p className="font-semibold tabular-nums">{count(marked.size)} marked</p>
          <Button variant="ghost" size="sm" className="mr-auto px-2 text-muted-foreground max-sm:hidden">
            Mark all {count(found.length)} found
          </Button>
          <Button variant="outline" size="sm" className="max-sm:ml-auto">
            Change prices
          </Button>
          <Button variant="outline" size="sm">
            Print labels
          </Button>
          <Button variant="outline" size="sm" className="max-sm:hidden">
            Move to department
          </Button>
          <Button
            variant="ghost"
            size="sm"
            className="px-2"
            aria-label="Unmark"
            onClick={() => setMarked(new Set())}
          >
            <X />
          </Button>
        </FootBar>
      )}
    </>
  )
}
