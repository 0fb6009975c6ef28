/*
 * Shows the stock movements of one product in one branch, with a running balance and the quantity
 * on hand now. The user picks the product here, and the branch too when the scope names none;
 * those choices and the period of the scope decide what `recordCard` reads. The result goes to
 * `StockReport`, with the pickers as its children. Movements that never reached the on-hand stock
 * are marked in the table, counted in the figures and explained in a note, and the last two appear
 * only if there are such rows.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ReportColumn } from '@/frame/output/DataTableReport'
import { dateTime, figure, money } from '@/shared/officeText'
import { Field } from '@/ui/fields/Field'
import { LookupField } from '@/ui/fields/LookupField'
import { Select } from '@/ui/fields/Select'
import { StockReport } from './StockReport'
import {
  type CardProduct,
  moment,
  recordCard,
  type StockReportScope,
  searchCardProducts,
} from './stockReports'

type Movement = Awaited<ReturnType<ReturnType<typeof recordCard>['queryFn']>>['movements'][number]

const UNAPPLIED =
  'Rows marked * were written to the ledger but never applied to on-hand stock (no stock record existed at the time), so they do not affect the current on-hand figure.'

/** Why a product's stock is what it is, movement by movement. */
export function ItemRecordCard({ scope }: { scope: StockReportScope }) {
  const { tenantId, branches, from, to } = scope
  // The whole product is kept and not just its id, because the subtitle, the search field and the
  // file name need its name or SKU.
  const [product, choose] = useState<CardProduct | null>(null)
  const [ownBranch, chooseBranch] = useState<string>()
  // The branch of the scope comes first, then the one picked here, then the first in the list. A
  // pick made here is kept but has no effect while the scope names a branch.
  const branchId = scope.branchId ?? ownBranch ?? branches[0]?.id
  // Replaces the branch name of the scope in the report heading, since a branch chosen here is not
  // known to the panel.
  const branch = branches.find(({ id }) => id === branchId)?.name ?? scope.branch
  // Until a branch and a product are known the ids are empty strings, and `enabled` keeps the
  // query from starting. It stands after the spread so that it replaces a value from `recordCard`.
  const { data, error, refetch } = useQuery({
    ...recordCard({ branchId: branchId ?? '', productId: product?.id ?? '', from, to }),
    enabled: Boolean(branchId && product),
  })
  // The balance begins at nothing with the period, so the balance of the last row is also the net
  // movement: +10 and then -3 leave 10, then 7, and the net is 7. This holds only while the rows
  // stay in the order in which they were added up.
  const movements = data?.movements ?? []
  const unapplied = movements.filter(({ isUnapplied }) => isUnapplied).length
  // Three cases are kept apart: nothing read yet gives a dash, a null quantity means that there is
  // no stock record, and a quantity of 0 is shown as a number.
  const onHandText = data ? (data.onHand === null ? 'No stock record' : figure(data.onHand)) : '—'
  // Without a product the report gets an empty list, which brings up the prompt to pick one;
  // undefined would show the loading text with no query running. Rows are keyed by their position.
  return (
    <StockReport
      title="Stock Item Record Card"
      subtitle={product ? nameOf(product) : 'Pick a product to see its full movement ledger.'}
      scope={{ ...scope, branch }}
      figures={[
        { label: 'Movements', value: String(movements.length) },
        { label: 'Net movement (period)', value: figure(movements.at(-1)?.balance ?? 0) },
        { label: 'On hand now', value: onHandText },
        ...(unapplied > 0 ? [{ label: 'Ledger-only rows', value: String(unapplied) }] : []),
      ]}
      columns={COLUMNS}
      isLoss={isLoss}
      rows={product ? data?.movements : []}
      rowKey={(_, position) => position}
      error={error}
      onRetry={refetch}
      empty={product ? 'No movements in this period.' : 'Pick a product to see its full movement ledger.'}
      notes={[
        'Running balance is calculated from the movement quantities in order, and begins at nothing with the period.',
        ...(unapplied > 0 ? [UNAPPLIED] : []),
      ]}
      file={{
        name: `record_card_${product?.sku || product?.id}_${from}_${to}`,
        headers: [
          'Date',
          'Type',
          'Qty',
          'Unit Cost',
          'Running Balance',
          'Applied to on-hand',
          'Reference',
          'Notes',
        ],
        // The balance stays a plain number in the file, and a column of its own says whether the
        // movement was applied. A reference without an id keeps its colon, so type "sale" alone
        // becomes "sale:", and without a type the cell has no text.
        cells: (row) => [
          moment(row.created_at),
          row.movement_type,
          row.quantity,
          row.unit_cost,
          row.balance,
          row.isUnapplied ? 'NO (ledger only)' : 'Yes',
          row.reference_type && `${row.reference_type}:${row.reference_id ?? ''}`,
          row.notes,
        ],
      }}
    >
      <div className="mb-4 grid max-w-3xl gap-4 sm:grid-cols-2">
        <Field label="Search product (name or SKU)">
          {(field) => (
            <LookupField
              {...field}
              placeholder="Start typing 2+ characters…"
              shown={product ? nameOf(product) : ''}
              queryKey={['products', 'record-card', tenantId]}
              search={async (text) => {
                // Each option carries its product along, so choosing one needs no second lookup.
                // An empty choice sets the product back to null.
                const found = await searchCardProducts(tenantId, text)
                return found.map((each) => ({
                  value: each.id,
                  label: each.name,
                  detail: each.sku,
                  product: each,
                }))
              }}
              onChoose={(option) => choose(option?.product ?? null)}
            />
          )}
        </Field>
        {!scope.branchId && (
          <Field label="Branch">
            {(field) => (
              <Select
                {...field}
                placeholder="Pick branch"
                options={branches.map(({ id, name }) => ({ value: id, label: name }))}
                value={branchId}
                onValueChange={chooseBranch}
              />
            )}
          </Field>
        )}
      </div>
    </StockReport>
  )
}

/**
 * A missing or empty SKU leaves the bare name, without the dot.
 */
const nameOf = ({ name, sku }: CardProduct) => (sku ? `${name} • ${sku}` : name)

/**
 * A plus is put only before quantities above zero; zero gets no sign, and negative numbers are
 * left to `figure`.
 */
const signed = (quantity: number) => (quantity > 0 ? '+' : '') + figure(quantity)

/**
 * Any movement that takes stock out counts as a loss for the shading on paper, an ordinary sale
 * included.
 */
const isLoss = ({ quantity }: Movement) => quantity < 0

const COLUMNS: ReportColumn<Movement>[] = [
  {
    key: 'created_at',
    label: 'Date',
    accessor: (row) => moment(row.created_at),
    render: (row) => dateTime(row.created_at),
    width: 170,
  },
  { key: 'movement_type', label: 'Type', accessor: (row) => row.movement_type, width: 120 },
  {
    key: 'quantity',
    label: 'Qty',
    accessor: (row) => row.quantity,
    // Colour tells direction on screen, and the sign says the same without colour. Zero takes the
    // colour of a gain.
    render: (row) => (
      <span className={row.quantity < 0 ? 'text-destructive' : 'text-success'}>{signed(row.quantity)}</span>
    ),
    numeric: true,
    width: 90,
  },
  {
    key: 'unit_cost',
    label: 'Unit Cost',
    accessor: (row) => row.unit_cost,
    render: (row) => money(row.unit_cost),
    numeric: true,
    width: 110,
  },
  {
    key: 'balance',
    label: 'Running Balance',
    // An unapplied row turns into text with an asterisk, here and in `render`, and the asterisk
    // refers to the `UNAPPLIED` note. The balance itself still includes the movement.
    accessor: (row) => (row.isUnapplied ? `${row.balance} *` : row.balance),
    render: (row) =>
      row.isUnapplied ? (
        <span
          data-shaded="soon"
          className="text-warning"
          title="Ledger only — this movement was never applied to on-hand stock"
        >
          {`${figure(row.balance)} *`}
        </span>
      ) : (
        figure(row.balance)
      ),
    align: 'right',
    width: 170,
  },
  { key: 'reference_type', label: 'Reference', accessor: (row) => row.reference_type ?? '—', width: 130 },
  { key: 'notes', label: 'Notes', accessor: (row) => row.notes ?? '—' },
]
