/*
 * Draws the summary, product and staff tabs from one SalesReport that the caller has already read.
 * Nothing is fetched, sorted or added up here: rows keep the report's order, and averages and
 * discount texts come from the helpers in reportKinds. The two tables share `Ranking`, which draws
 * the headings around rows built by each tab.
 */
import type { ReactNode } from 'react'
import { formatQuantity } from '@/printing/escpos/lines'
import { spaced } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { EmptyState } from '@/ui/page/EmptyState'
import { Facts } from '@/ui/page/Facts'
import { averageSale, breakdownOf, discountText, methodLabel } from './reportKinds'
import type { SalesReport } from './salesReport'

interface TabProps {
  report: SalesReport
}

export function SalesSummary({ report }: TabProps) {
  const { totals, methods } = report
  // The average divides by orders, not by the transactions shown beside it. With a total of 300, a
  // count of 4 and 3 orders it is 100, not 75. A period without sales gives 0 instead of a
  // division by zero.
  const figures = [
    ['Transactions', totals.count],
    ['Total Sales', money(totals.total)],
    ['VAT', money(totals.vat)],
    ['Avg Basket', money(averageSale(totals))],
  ]
  return (
    <div className="grid gap-6 pt-2">
      <dl className="grid grid-cols-2 gap-x-8 gap-y-3 lg:grid-cols-4">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="text-muted-foreground">{label}</dt>
            <dd className="font-semibold text-3xl tabular-nums tracking-tight">{value}</dd>
          </div>
        ))}
      </dl>
      <div className="grid gap-x-12 gap-y-6 lg:grid-cols-2">
        <Section title="Financial Breakdown">
          <Facts
            facts={[
              ...breakdownOf(report).map(([label, value]) => ({ label, value: spaced(value) })),
              { label: 'TOTAL', value: <strong>{money(totals.total)}</strong> },
            ]}
          />
        </Section>
        <Section title="By Payment Method">
          <Facts
            facts={methods.map((method) => ({
              label: methodLabel(method),
              value: money(method.total),
            }))}
          />
        </Section>
      </div>
    </div>
  )
}

/**
 * The label gives the section an accessible name, so screen readers can announce it as a region.
 */
const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title}>
    <h3 className="border-b pb-2 font-semibold">{title}</h3>
    {children}
  </section>
)

const Nothing = () => <EmptyState title="No data for this period" />

export function ProductsReport({ report: { products } }: TabProps) {
  if (products.length === 0) return <Nothing />
  // The rank is the row's position plus one, so it is right only if the report comes sorted. A
  // product without an id is keyed by its name. An empty category becomes a dash just as a missing
  // one does.
  return (
    <Ranking words={['#', 'Product', 'Category']} figures={['Qty', 'Revenue']}>
      {products.map(({ id, name, category, quantity, revenue }, at) => (
        <TableRow key={id ?? name}>
          <TableCell>{at + 1}</TableCell>
          <TableCell>{name ?? 'Unknown'}</TableCell>
          <TableCell>{category || '—'}</TableCell>
          <TableCell numeric>{formatQuantity(quantity)}</TableCell>
          <TableCell numeric>{money(revenue)}</TableCell>
        </TableRow>
      ))}
    </Ranking>
  )
}

export function StaffReport({ report: { staff } }: TabProps) {
  if (staff.length === 0) return <Nothing />
  // Total divided by Tx need not give Avg Basket, since receipts that only give money back count
  // in Tx but not in orders: 200 over 5 receipts and 4 orders shows 50.
  return (
    <Ranking words={['Rank', 'Staff']} figures={['Tx', 'Total', 'Avg Basket', 'Discounts']}>
      {staff.map(({ id, name, count, orders, total, discount }, at) => (
        <TableRow key={id}>
          <TableCell>{at + 1}</TableCell>
          <TableCell>{name ?? 'Unknown'}</TableCell>
          <TableCell numeric>{count}</TableCell>
          <TableCell numeric>{money(total)}</TableCell>
          <TableCell numeric>{money(averageSale({ total, count, orders }))}</TableCell>
          <TableCell numeric>{spaced(discountText(discount))}</TableCell>
        </TableRow>
      ))}
    </Ranking>
  )
}

interface RankingProps {
  /**
   * Text columns come first and numeric ones after them. Each row in `children` must have its
   * cells in that same order and number, as nothing checks it. The headings are also React keys,
   * so none may repeat within its list.
   */
  words: string[]
  figures: string[]
  children: ReactNode
}

const Ranking = ({ words, figures, children }: RankingProps) => (
  <Table>
    <TableHeader>
      <TableRow>
        {words.map((name) => (
          <TableHead key={name}>{name}</TableHead>
        ))}
        {figures.map((name) => (
          <TableHead key={name} numeric>
            {name}
          </TableHead>
        ))}
      </TableRow>
    </TableHeader>
    <TableBody>{children}</TableBody>
  </Table>
)
