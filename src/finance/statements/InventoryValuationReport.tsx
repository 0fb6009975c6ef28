import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { backendClient } from '@/core/backendClient'
import { toCsv } from '@/shared/csv'
import { roundCents } from '@/shared/money'
import { count, figure, money } from '@/shared/officeText'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { useNarrowing } from '@/ui/dataTable/tableView'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { storesOfBook } from '../ledger/books'
import { accountPath } from '../ledger/ledgerLinks'
import { cents } from './statements'

const stockOf = (bookId: string) => () =>
  backendClient
    .from('v_inventory_valuation')
    .select('id, branch_id, branch_name, product_name, sku, qty_on_hand, unit_cost, valuation')
    .eq('book_id', bookId)
type StockRow = RowOf<ReturnType<typeof stockOf>>

interface Worth {
  valuation: number
  units: number
  products: number
  account: { id: string; balance: number } | null
}

/** Its search and filter stand in the address under this name. */
const TABLE = 'valuation'

const COLUMNS: DataColumn<StockRow>[] = [
  { key: 'branch_name', header: 'Branch', width: 170, hideOnPhone: true },
  {
    key: 'sku',
    header: 'SKU',
    width: 130,
    searchable: true,
    hideOnPhone: 'entirely',
    cell: ({ sku }) => sku || '—',
  },
  { key: 'product_name', header: 'Product', searchable: true },
  {
    key: 'qty_on_hand',
    header: 'Qty',
    width: 100,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ qty_on_hand }) => figure(qty_on_hand),
  },
  {
    key: 'unit_cost',
    header: 'Unit Cost',
    width: 120,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ unit_cost }) => money(unit_cost),
  },
  {
    key: 'valuation',
    header: 'Valuation',
    width: 140,
    numeric: true,
    cell: ({ valuation }) => money(valuation),
  },
]

function fileOf(rows: readonly StockRow[]) {
  const sum = (key: 'qty_on_hand' | 'valuation') => rows.reduce((total, row) => total + (row[key] ?? 0), 0)
  const csv = toCsv(
    [
      ['Branch', 'SKU', 'Product', 'Qty', 'Unit Cost', 'Valuation'],
      ...rows.map((row) => [
        row.branch_name,
        row.sku,
        row.product_name,
        row.qty_on_hand,
        cents(row.unit_cost ?? 0),
        cents(row.valuation ?? 0),
      ]),
      // Adding up leaves traces that no scale has weighed.
      ['', '', 'TOTAL', Number(sum('qty_on_hand').toFixed(6)), '', cents(roundCents(sum('valuation')))],
    ],
    { byteOrderMark: false, lineEnd: '\n' },
  )
  return { name: 'Inventory_Valuation.csv', csv }
}

/** What the goods on the shelves are worth, at the costs by which the books hold them. */
export default function InventoryValuationReport({ bookId }: { bookId: string }) {
  const narrowing = useNarrowing(TABLE)
  const search = narrowing.search.trim()
  const chosen = narrowing.valuesOf('branch_id')
  const { data: stores } = useQuery(storesOfBook(bookId))
  const { data: worth } = useQuery({
    queryKey: ['v_inventory_valuation', 'worth', bookId, search, ...chosen],
    placeholderData: keepPreviousData,
    async queryFn() {
      const { data } = await backendClient
        .rpc('inventory_value', {
          _book_id: bookId,
          _branch_ids: chosen.length > 0 ? [...chosen] : null,
          _search: search,
        })
        .throwOnError()
      return data as unknown as Worth
    },
  })
  const isWhole = !search && chosen.length === 0
  const account = worth?.account
  return (
    <div className="grid grid-cols-1 gap-4">
      <p className="text-pretty text-muted-foreground">
        On-hand quantity × cost (ex VAT) per product per branch. Use for stock-take reconciliations and
        balance-sheet inventory tie-out.
      </p>
      <StatRow>
        <StatCard
          label="Total Valuation"
          value={money(worth?.valuation)}
          sub={isWhole && account ? `Account 1310 holds ${money(account.balance)}` : 'Of what was found'}
          to={isWhole && account ? accountPath(bookId, account.id) : undefined}
        />
        <StatCard label="Total Units" value={count(worth?.units)} sub="On hand" />
        <StatCard label="SKUs in stock" value={count(worth?.products)} sub="Products by branch" />
      </StatRow>
      <DataTable
        label="Inventory Valuation"
        name={TABLE}
        source={useMemo(() => stockOf(bookId), [bookId])}
        columns={COLUMNS}
        filters={useMemo(
          () =>
            [
              {
                key: 'branch_id',
                label: 'Branch',
                kind: 'choice',
                options: (stores ?? []).map(({ id, name }) => ({ value: id, label: name })),
              },
            ] as const,
          [stores],
        )}
        defaultSort={{ key: 'valuation', direction: 'desc' }}
        searchPlaceholder="Search product / SKU…"
        file={fileOf}
        empty={{ title: 'No stock on hand.' }}
      />
    </div>
  )
}
