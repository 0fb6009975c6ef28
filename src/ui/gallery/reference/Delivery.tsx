import { Ellipsis } from 'lucide-react'
import { Button } from '@/ui/Button'
import { type Fact, FactRow, Facts } from '@/ui/Facts'
import { FootBar } from '@/ui/FootBar'
import { Page } from '@/ui/gallery/reference/Frame'
import { count, money, sum } from '@/ui/gallery/reference/figures'
import { Input } from '@/ui/Input'
import { NumberField } from '@/ui/NumberField'
import { PageHeader } from '@/ui/PageHeader'
import { Popover, PopoverAnchor, PopoverContent } from '@/ui/Popover'
import { choiceClasses } from '@/ui/popup'
import { State } from '@/ui/State'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/Table'

type Line = { code: string; name: string; ordered: number; received: number; cost: number }

const LINES: Line[] = [
  { code: 'BUT-0114', name: 'Traditional boerewors 800 g', ordered: 48, received: 48, cost: 68.4 },
  { code: 'BUT-0121', name: 'Lamb loin chops 800 g', ordered: 24, received: 20, cost: 142.5 },
  { code: 'BUT-0107', name: 'Beef mince 1 kg', ordered: 60, received: 60, cost: 84.9 },
  { code: 'BUT-0133', name: 'Chicken braai pack 2 kg', ordered: 30, received: 30, cost: 96.2 },
  { code: 'BUT-0140', name: 'Pork rashers 500 g', ordered: 36, received: 36, cost: 47.8 },
  { code: 'BUT-0102', name: 'Beef potjie pieces 1 kg', ordered: 20, received: 20, cost: 79.6 },
  { code: 'BUT-0128', name: 'Chilli bites 250 g', ordered: 40, received: 40, cost: 58.3 },
]
const FOUND = [
  { code: 'BUT-0151', name: 'Sosaties, lamb, 6 pack', ordered: 18 },
  { code: 'BUT-0152', name: 'Sosaties, chicken, 6 pack', ordered: 24 },
  { code: 'BUT-0156', name: 'Sosaties, chicken, 12 pack', ordered: 0 },
]
const goods = sum(LINES.map(({ received, cost }) => received * cost))
const charged = sum(LINES.map(({ ordered, cost }) => ordered * cost))

const HEAD: Fact[] = [
  { label: 'Supplier', value: <span className="font-medium">Overberg Meat</span> },
  { label: 'Order', value: 'PO 2031, 14 Jan' },
  { label: 'Supplier invoice', value: 'INV 88213' },
  { label: 'Delivered', value: 'Sat 16 Jan, 07:42' },
  { label: 'Received by', value: 'Sipho Dlamini' },
  { label: 'Due', value: '15 Feb, 30 days' },
]

function Short({ ordered, received }: Line) {
  return received < ordered ? <State needs="soon">{ordered - received} short</State> : null
}

function LineRow({ line }: { line: Line }) {
  const { code, name, ordered, received, cost } = line
  return (
    <TableRow className="border-hairline">
      <TableCell className="pl-0 text-muted-foreground max-sm:hidden">{code}</TableCell>
      <TableCell className="truncate max-sm:pl-0">
        {name}
        <p className="text-muted-foreground text-xs tabular-nums sm:hidden">
          {received} at {money(cost)} <Short {...line} />
        </p>
      </TableCell>
      <TableCell numeric className="text-muted-foreground max-sm:hidden">
        {ordered}
      </TableCell>
      <TableCell numeric className="max-sm:hidden">
        {received}
      </TableCell>
      <TableCell className="max-sm:hidden">
        <Short {...line} />
      </TableCell>
      <TableCell numeric className="max-sm:hidden">
        {money(cost)}
      </TableCell>
      <TableCell numeric className="pr-0">
        {money(received * cost)}
      </TableCell>
    </TableRow>
  )
}

function Choices() {
  return (
    <PopoverContent
      align="start"
      onOpenAutoFocus={(event) => event.preventDefault()}
      className="w-(--radix-popover-trigger-width) min-w-72 p-1"
    >
      {FOUND.map(({ code, name, ordered }, place) => (
        <div key={code} data-highlighted={place === 0 ? '' : undefined} className={choiceClasses}>
          <span className="grow truncate">{name}</span>
          {ordered > 0 && <span className="text-muted-foreground text-xs">{ordered} ordered</span>}
          <span className="text-muted-foreground text-xs max-sm:hidden">{code}</span>
        </div>
      ))}
    </PopoverContent>
  )
}

/** The next line is always there. Enter takes the first choice and goes on to the quantity, then to the next line. */
function TypedLine() {
  const received = {
    'aria-label': 'Received',
    value: null,
    onValueChange: () => {},
    className: 'h-control-sm',
  }
  return (
    <TableRow className="h-12">
      <TableCell className="pl-0 text-muted-foreground max-sm:hidden">New line</TableCell>
      <TableCell className="max-sm:pl-0 sm:pl-0">
        <Popover open>
          <PopoverAnchor>
            <Input aria-label="Product" defaultValue="sosat" className="h-control-sm" />
          </PopoverAnchor>
          <Choices />
        </Popover>
      </TableCell>
      <TableCell className="max-sm:hidden" />
      <TableCell className="pr-0 max-sm:hidden">
        <NumberField {...received} />
      </TableCell>
      <TableCell className="max-sm:hidden" />
      <TableCell className="pr-0 max-sm:hidden">
        <NumberField aria-label="Cost" value={null} onValueChange={() => {}} className="h-control-sm" />
      </TableCell>
      <TableCell className="pr-0">
        <div className="sm:hidden">
          {/* The column is headed "Amount". */}
          <NumberField {...received} placeholder="Received" />
        </div>
      </TableCell>
    </TableRow>
  )
}

function Lines() {
  return (
    <Table className="table-fixed">
      <TableHeader>
        <TableRow>
          <TableHead className="w-24 pl-0 max-sm:hidden">Code</TableHead>
          <TableHead className="max-sm:pl-0">Product</TableHead>
          <TableHead numeric className="w-24 max-sm:hidden">
            Ordered
          </TableHead>
          <TableHead numeric className="w-28 max-sm:hidden">
            Received
          </TableHead>
          <TableHead className="w-28 max-sm:hidden" />
          <TableHead numeric className="w-36 max-sm:hidden">
            Cost without VAT
          </TableHead>
          <TableHead numeric className="w-32 pr-0 max-sm:w-28">
            Amount
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {LINES.map((line) => (
          <LineRow key={line.code} line={line} />
        ))}
        <TypedLine />
      </TableBody>
    </Table>
  )
}

function Totals() {
  const lines = `${LINES.length} lines, ${count(sum(LINES.map(({ received }) => received)))} units`
  return (
    <div className="ml-auto w-full sm:w-80">
      <Facts
        facts={[
          { label: lines, value: money(goods) },
          { label: 'VAT 15%', value: money(goods * 0.15) },
        ]}
      />
      <p className="flex h-12 items-center justify-between border-foreground/60 border-y font-semibold tabular-nums">
        Total
        <span className="text-xl tracking-[-0.01em]">{money(goods * 1.15)}</span>
      </p>
      <Facts
        facts={[
          { label: 'Supplier invoice', value: money(charged * 1.15) },
          { label: 'Charged too much', value: <State needs="soon">{money((charged - goods) * 1.15)}</State> },
        ]}
      />
    </div>
  )
}

export function Delivery() {
  return (
    <>
      <Page>
        <PageHeader
          back={{ to: '/deliveries/4127', label: 'Deliveries' }}
          title="GRV 4127"
          state={<State>Draft</State>}
          actions={
            <>
              <Button variant="outline" size="icon" aria-label="More">
                <Ellipsis />
              </Button>
              <Button className="max-sm:hidden">Receive into stock</Button>
            </>
          }
        />
        <FactRow facts={HEAD} />
        <Lines />
        <Totals />
      </Page>
      <FootBar className="sm:hidden">
        <p className="mr-auto font-semibold tabular-nums">{money(goods * 1.15)}</p>
        <Button>Receive into stock</Button>
      </FootBar>
    </>
  )
}
