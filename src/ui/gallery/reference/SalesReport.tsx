import { Download, Printer } from 'lucide-react'
import { Button } from '@/ui/Button'
import { FilterChip } from '@/ui/FilterChip'
import { Page } from '@/ui/gallery/reference/Frame'
import { change, count, money, sum } from '@/ui/gallery/reference/figures'
import { PageHeader } from '@/ui/PageHeader'
import { Table, TableBody, TableCell, TableFooter, TableHead, TableHeader, TableRow } from '@/ui/Table'

/** Name, sales, sales before, gross profit as a share, units. */
const ROWS = [
  ['Butchery', 214_386.4, 198_240.15, 0.262, 2_914],
  ['Fruit and vegetables', 168_902.75, 171_330.6, 0.318, 7_408],
  ['Dairy', 142_518.2, 131_904.85, 0.214, 5_126],
  ['Dry goods', 131_077.95, 126_412.3, 0.198, 4_377],
  ['Bakery', 96_240.5, 88_715.9, 0.441, 4_982],
  ['Cold drinks', 88_431.15, 79_266.4, 0.287, 5_310],
  ['Hot drinks', 61_984, 52_310.5, 0.628, 1_846],
  ['Household', 54_216.85, 57_902.2, 0.243, 1_203],
  ['Frozen', 43_870.6, 41_088.75, 0.251, 874],
  ['Ready meals', 38_412.3, 29_640.1, 0.392, 561],
  ['Wine and beer', 34_905.45, 36_118.95, 0.224, 418],
  ['Flowers', 12_640, 11_985, 0.465, 158],
] as const
const sales = sum(ROWS.map(([, now]) => now))
const before = sum(ROWS.map(([, , then]) => then))
const profit = sum(ROWS.map(([, now, , share]) => now * share))
const units = sum(ROWS.map((row) => row[4]))

const percent = (share: number) => `${(share * 100).toFixed(1)}%`

export function SalesReport() {
  return (
    <Page>
      <PageHeader
        title="Sales by department"
        actions={
          <>
            <Button variant="outline">
              <Printer /> <span className="max-sm:sr-only">Print</span>
            </Button>
            <Button variant="outline">
              <Download /> <span className="max-sm:sr-only">Export</span>
            </Button>
          </>
        }
      />
      <div className="flex flex-wrap gap-2">
        <FilterChip label="Period" value="1 to 15 Jan 2027" />
        <FilterChip label="Compared with" value="Same days of 2026" />
      </div>
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead className="pl-0">Department</TableHead>
            <TableHead numeric>Sales</TableHead>
            <TableHead className="w-40 max-sm:hidden">Share</TableHead>
            <TableHead numeric className="max-sm:hidden">
              2026
            </TableHead>
            <TableHead numeric className="max-sm:pr-0">
              Change
            </TableHead>
            <TableHead numeric className="max-sm:hidden">
              Gross profit
            </TableHead>
            <TableHead numeric className="max-sm:hidden">
              Margin
            </TableHead>
            <TableHead numeric className="pr-0 max-sm:hidden">
              Units
            </TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {ROWS.map(([name, now, then, share, sold]) => (
            <TableRow key={name} className="border-hairline">
              <TableCell className="pl-0">{name}</TableCell>
              <TableCell numeric className="font-medium">
                {money(now)}
              </TableCell>
              <TableCell className="max-sm:hidden">
                <span className="flex items-center gap-2 text-muted-foreground tabular-nums">
                  <span className="w-11 text-right">{percent(now / sales)}</span>
                  <span
                    className="h-1.5 bg-foreground/25"
                    style={{ width: `${(now / ROWS[0][1]) * 5}rem` }}
                  />
                </span>
              </TableCell>
              <TableCell numeric className="text-muted-foreground max-sm:hidden">
                {money(then)}
              </TableCell>
              <TableCell numeric className="max-sm:pr-0">
                {change(now, then)}
              </TableCell>
              <TableCell numeric className="max-sm:hidden">
                {money(now * share)}
              </TableCell>
              <TableCell numeric className="max-sm:hidden">
                {percent(share)}
              </TableCell>
              <TableCell numeric className="pr-0 max-sm:hidden">
                {count(sold)}
              </TableCell>
            </TableRow>
          ))}
        </TableBody>
        <TableFooter className="border-foreground/60">
          <TableRow>
            <TableCell className="pl-0">Total</TableCell>
            <TableCell numeric>{money(sales)}</TableCell>
            <TableCell className="max-sm:hidden" />
            <TableCell numeric className="max-sm:hidden">
              {money(before)}
            </TableCell>
            <TableCell numeric className="max-sm:pr-0">
              {change(sales, before)}
            </TableCell>
            <TableCell numeric className="max-sm:hidden">
              {money(profit)}
            </TableCell>
            <TableCell numeric className="max-sm:hidden">
              {percent(profit / sales)}
            </TableCell>
            <TableCell numeric className="pr-0 max-sm:hidden">
              {count(units)}
            </TableCell>
          </TableRow>
        </TableFooter>
      </Table>
      <p className="text-muted-foreground text-xs">
        Sales without VAT, less refunds. Counted on 16 January, 15:00.
      </p>
    </Page>
  )
}
