import { Link } from 'react-router'
import { Figure, FigureRow } from '@/ui/Figure'
import { Page } from '@/ui/gallery/reference/Frame'
import { change, count, money, sum } from '@/ui/gallery/reference/figures'
import { HourChart } from '@/ui/gallery/reference/HourChart'
import { PageHeader } from '@/ui/PageHeader'
import { Section } from '@/ui/Section'
import { State } from '@/ui/State'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/Table'

const NOW = [2184.5, 4920.2, 6310.8, 7642.35, 8215.9, 9384.6, 7120.15]
const BEFORE = [2410, 4380, 5905, 7120, 8460, 8890, 6240, 5310, 4890, 5620, 4175]
const HOURS = BEFORE.map((before, place) => ({ hour: 8 + place, before, now: NOW[place] ?? null }))
const sales = sum(NOW)
const salesBefore = sum(BEFORE.slice(0, NOW.length))

const NEEDS = [
  { needs: 'now', title: 'Till 2 is offline', detail: '14 sales wait on it, since 11:52' },
  { needs: 'now', title: 'Refund of R1 240.00 to approve', detail: 'Lerato Khumalo, till 1, 13:58' },
  { needs: 'soon', title: '6 products are out of stock', detail: 'Brown bread 700 g sold 41 yesterday' },
  { needs: 'soon', title: 'GRV 4127 is 4 units short', detail: 'Overberg Meat, lamb loin chops' },
  { needs: 'soon', title: 'Riaan van Wyk has not clocked in', detail: 'Shift from 13:00' },
] as const

const SALES = [
  ['14:58', '10 482', 'Till 1', 'Lerato Khumalo', 7, 'Card', 412.35],
  ['14:55', '10 481', 'Till 3', 'Fatima Davids', 2, 'Cash', 58.98],
  ['14:51', '10 480', 'Till 1', 'Lerato Khumalo', 18, 'Card', 1286.4],
  ['14:49', '10 479', 'Till 3', 'Fatima Davids', 4, 'Card', 196.5],
  ['14:46', '10 478', 'Till 1', 'Lerato Khumalo', 1, 'Cash', 34],
  ['14:44', '10 477', 'Till 3', 'Fatima Davids', 11, 'Account', 874.2],
  ['14:40', '10 476', 'Till 1', 'Lerato Khumalo', 5, 'Card', 243.75],
] as const

function NeedsSomebody() {
  return (
    <Section title="Needs somebody" className="max-xl:order-first">
      <ul className="divide-y divide-hairline border-t">
        {NEEDS.map(({ needs, title, detail }) => (
          <li key={title}>
            <Link to="/" className="focus-ring -mx-3 block px-3 py-2 hover:bg-muted">
              <State needs={needs}>
                <span className="font-medium text-foreground">{title}</span>
              </State>
              <p className="pl-3 text-muted-foreground text-xs">{detail}</p>
            </Link>
          </li>
        ))}
      </ul>
    </Section>
  )
}

function RecentSales() {
  return (
    <Section
      title="Recent sales"
      action={
        <Link to="/reports" className="text-muted-foreground hover:text-foreground">
          All 417
        </Link>
      }
    >
      <Table className="border-t">
        <TableHeader className="sr-only">
          <TableRow>
            {['Time', 'Receipt', 'Till', 'Cashier', 'Items', 'Paid by', 'Amount'].map((name) => (
              <TableHead key={name}>{name}</TableHead>
            ))}
          </TableRow>
        </TableHeader>
        <TableBody>
          {SALES.map(([time, receipt, till, cashier, items, paid, amount]) => (
            <TableRow key={receipt} className="border-hairline">
              <TableCell className="w-16 pl-0 text-muted-foreground tabular-nums">{time}</TableCell>
              <TableCell className="tabular-nums">{receipt}</TableCell>
              <TableCell className="max-sm:hidden">{till}</TableCell>
              <TableCell className="max-sm:hidden">{cashier}</TableCell>
              <TableCell numeric className="max-sm:hidden">
                {items} items
              </TableCell>
              <TableCell>{paid}</TableCell>
              <TableCell numeric className="pr-0">
                {money(amount)}
              </TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </Section>
  )
}

export function BranchDay() {
  return (
    <Page className="gap-4 lg:gap-6">
      <PageHeader title="Saturday 16 January" subtitle="until 15:00" />
      <FigureRow>
        <Figure label="Sales" value={money(sales)} note={`${change(sales, salesBefore)} on last Saturday`} />
        <Figure
          label="Receipts"
          value={count(417)}
          note={`${money(sales / 417)} each, ${change(sales / 417, salesBefore / 402)}`}
        />
        <Figure
          label="Gross profit"
          value={money((sales / 1.15) * 0.284)}
          note="28.4%, 27.9% last Saturday"
        />
        <Figure label="Cash in the tills" value={money(11_840)} note="3 tills, last drop 12:30" />
      </FigureRow>
      <div className="grid grid-cols-1 gap-x-12 gap-y-6 xl:grid-cols-[minmax(0,1fr)_20rem]">
        <Section
          title="Sales by hour"
          action={
            <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
              <span aria-hidden className="size-2 bg-muted-foreground" /> Today
              <span aria-hidden className="ml-2 size-2 bg-foreground/12" /> Last Saturday
            </p>
          }
        >
          <HourChart hours={HOURS} />
        </Section>
        <NeedsSomebody />
      </div>
      <RecentSales />
    </Page>
  )
}
