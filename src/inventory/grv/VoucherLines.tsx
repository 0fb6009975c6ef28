import type { ReactNode } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { figure, money } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import type { LineColumn } from '@/ui/record/FormLines'
import { backorderOf, lineTotals, TAX_CODES, type Voucher, type VoucherLine, vatPercentOf } from './vouchers'

type AmountField = 'free_qty' | 'discount_percent' | 'trade_disc' | 'rebate_disc' | 'other_disc' | 'vat_rate'

const amountColumn = (name: AmountField, label: string, width = 44): LineColumn<VoucherLine> => ({
  name,
  label,
  width,
  numeric: true,
  field: (field) => <NumberField {...field} min={0} trimZeros />,
})

const moneyColumn = (label: string, sum: keyof ReturnType<typeof lineTotals>): LineColumn<VoucherLine> => ({
  label,
  width: 78,
  numeric: true,
  text: (line) => money(lineTotals(line)[sum]),
})

/** The line has room for the name alone, the list for the rate, too. */
const TAX_OPTIONS = TAX_CODES.map(({ value, label, rate }) => ({
  value,
  label: (
    <>
      {label}
      {rate && <span className="[button_&]:hidden">{` (${rate})`}</span>}
    </>
  ),
}))

const DISCOUNTS: LineColumn<VoucherLine>[] = [
  amountColumn('discount_percent', 'Disc %'),
  amountColumn('trade_disc', 'Trade Disc', 58),
  amountColumn('rebate_disc', 'Rebate'),
  amountColumn('other_disc', 'Other'),
]

/** Of a voucher on which somebody still works, without discounts: a small screen has no room for them beside the sums. */
export const DRAFT_COLUMNS: LineColumn<VoucherLine>[] = [
  {
    name: 'product_id',
    label: 'Product',
    field: (field, line, change) => (
      <ProductSelect
        {...field}
        placeholder={line.product_name || 'Product'}
        onProduct={({ name, cost_excl }) =>
          // What was read from the supplier's paper keeps the price of the paper.
          change({
            product_name: name,
            unit_cost: (!line.product_id && line.unit_cost) || cost_excl || line.unit_cost,
          })
        }
      />
    ),
  },
  {
    label: 'Qty Ord',
    width: 36,
    numeric: true,
    text: ({ quantity_ordered }) => (quantity_ordered === null ? '—' : figure(quantity_ordered)),
  },
  {
    name: 'quantity_received',
    label: 'Qty Recv',
    width: 46,
    numeric: true,
    field: (field) => <NumberField {...field} decimals={4} trimZeros />,
  },
  amountColumn('free_qty', 'Free', 30),
  { label: 'B/O', width: 28, numeric: true, text: (line) => <Backorder line={line} /> },
  {
    name: 'unit_cost',
    label: 'Unit Cost',
    width: 56,
    numeric: true,
    field: (field) => <NumberField {...field} min={0} decimals={4} trimZeros />,
  },
  moneyColumn('Net Amount', 'net'),
  {
    name: 'tax_code',
    label: 'Tax Code',
    width: 104,
    field: (field, _line, change) => (
      <Select
        {...field}
        options={TAX_OPTIONS}
        onValueChange={(tax_code) => change({ tax_code, vat_rate: vatPercentOf(tax_code) })}
      />
    ),
  },
  moneyColumn('Tax', 'tax'),
  moneyColumn('Total', 'total'),
]

const placeOf = (wanted: string) => DRAFT_COLUMNS.findIndex(({ label }) => label === wanted)

export const WITH_DISCOUNTS = DRAFT_COLUMNS.toSpliced(
  placeOf('Tax'),
  0,
  amountColumn('vat_rate', 'VAT %', 36),
).toSpliced(placeOf('Net Amount'), 0, ...DISCOUNTS)

/** What the supplier still owes calls somebody. */
function Backorder({ line }: { line: Pick<VoucherLine, 'quantity_ordered' | 'quantity_received'> }) {
  const owed = backorderOf(line)
  return <span className={owed > 0 ? 'text-destructive' : undefined}>{figure(owed)}</span>
}

type ReceivedLine = Voucher['lines'][number]

interface ReadColumn {
  label: string
  text: (line: ReceivedLine) => ReactNode
  /** What a phone has no room for stands in the totals or on paper. */
  onPhone?: boolean
}

const RECEIVED_COLUMNS: ReadColumn[] = [
  { label: 'Qty Ord', text: (line) => figure(line.quantity_ordered ?? 0) },
  {
    label: 'Qty Recv',
    onPhone: true,
    text: (line) => (
      <span className={backorderOf(line) > 0 ? 'text-destructive' : undefined}>
        {figure(line.quantity_received ?? 0)}
      </span>
    ),
  },
  { label: 'Free', text: (line) => figure(line.free_qty ?? 0) },
  { label: 'B/O', text: (line) => <Backorder line={line} /> },
  { label: 'Unit Cost', text: (line) => money(line.unit_cost ?? 0) },
  { label: 'Trade Disc', text: (line) => money(line.trade_disc ?? 0) },
  { label: 'Rebate', text: (line) => money(line.rebate_disc ?? 0) },
  { label: 'Other', text: (line) => money(line.other_disc ?? 0) },
  { label: 'Net Amount', text: (line) => money(lineTotals(line).net) },
  { label: 'Tax Code', text: (line) => line.tax_code || 'Standard' },
  { label: 'Tax', text: (line) => money(lineTotals(line).tax) },
  { label: 'Total', onPhone: true, text: (line) => money(lineTotals(line).total) },
]

/** Of a voucher that nobody can change any more. */
export const ReceivedLines = ({ lines }: { lines: readonly ReceivedLine[] }) => (
  <Table aria-label="Voucher lines">
    <TableHeader>
      <TableRow>
        <TableHead className="pl-0">Product</TableHead>
        {RECEIVED_COLUMNS.map(({ label, onPhone }) => (
          <TableHead
            key={label}
            numeric
            className={cn('whitespace-normal px-1.5 last:pr-0', onPhone || 'max-sm:hidden')}
          >
            {label}
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
    <TableBody>
      {lines.map((line) => (
        <TableRow key={line.id}>
          <TableCell className="pl-0">{line.product_name || '—'}</TableCell>
          {RECEIVED_COLUMNS.map(({ label, text, onPhone }) => (
            <TableCell key={label} numeric className={cn('px-1.5 last:pr-0', onPhone || 'max-sm:hidden')}>
              {text(line)}
            </TableCell>
          ))}
        </TableRow>
      ))}
    </TableBody>
  </Table>
)
