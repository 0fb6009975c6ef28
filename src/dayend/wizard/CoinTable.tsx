/*
 * Lets somebody enter how many of each note and coin there are, and shows what each row is worth.
 * The quantities belong to the parent: each change sends up a new object with one quantity
 * replaced.
 */
import { money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { NumberField } from '@/ui/fields/NumberField'
import type { DayEndDraft } from './dayEndDraft'

/**
 * Each value is a factor for the subtotal and also the key under which its quantity is stored in
 * coins, so changing one loses sight of what was entered under it. The rows follow this order.
 */
const DENOMINATIONS = [200, 100, 50, 20, 10, 5, 2, 1, 0.5, 0.2, 0.1, 0.05]
const MOST = 99_999

interface CoinTableProps {
  coins: DayEndDraft['coins']
  onChange: (coins: DayEndDraft['coins']) => void
}

/** Notes and coins by the keyboard that an office has, a phone's too. */
export function CoinTable({ coins, onChange }: CoinTableProps) {
  return (
    <Table className="max-w-xl">
      <TableHeader>
        <TableRow>
          <TableHead className="pl-0">Denom</TableHead>
          <TableHead numeric>Qty</TableHead>
          <TableHead numeric className="pr-0">
            Subtotal
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {DENOMINATIONS.map((value) => {
          // Below 1 the label is in cents: 0.05 becomes "5c". Rounding keeps remainders of the
          // multiplication out of it.
          const label = value < 1 ? `${Math.round(value * 100)}c` : `R${value}`
          return (
            <TableRow key={value}>
              <TableCell className="pl-0 font-medium">{label} ×</TableCell>
              <TableCell className="flex justify-end py-1">
                <NumberField
                  aria-label={`${label} × quantity`}
                  className="w-24"
                  placeholder="0"
                  decimals={0}
                  min={0}
                  max={MOST}
                  value={coins[value] || null}
                  onValueChange={(quantity) => onChange({ ...coins, [value]: quantity ?? 0 })}
                />
              </TableCell>
              <TableCell numeric className="pr-0">
                = {money(value * (coins[value] ?? 0))}
              </TableCell>
            </TableRow>
          )
        })}
      </TableBody>
    </Table>
  )
}
