import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { type Fact, FactRow, Facts } from '@/ui/Facts'
import { Page } from '@/ui/gallery/reference/Frame'
import { count, money, sum } from '@/ui/gallery/reference/figures'
import { LookupField, type LookupOption } from '@/ui/LookupField'
import { NumberField } from '@/ui/NumberField'
import { plainText } from '@/ui/plainText'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { State } from '@/ui/State'

type Line = {
  id: string
  product: LookupOption | null
  ordered: number | null
  received: number | null
  cost: number | null
}

const GOODS: [string, string, number, number][] = [
  ['BUT-0114', 'Traditional boerewors 800 g', 48, 68.4],
  ['BUT-0121', 'Lamb loin chops 800 g', 24, 142.5],
  ['BUT-0107', 'Beef mince 1 kg', 60, 84.9],
  ['BUT-0133', 'Chicken braai pack 2 kg', 30, 96.2],
  ['BUT-0140', 'Pork rashers 500 g', 36, 47.8],
  ['BUT-0102', 'Beef potjie pieces 1 kg', 20, 79.6],
  ['BUT-0128', 'Chilli bites 250 g', 40, 58.3],
  ['BUT-0151', 'Sosaties, lamb, 6 pack', 18, 74.9],
  ['BUT-0152', 'Sosaties, chicken, 6 pack', 24, 61.5],
  ['BUT-0156', 'Sosaties, chicken, 12 pack', 0, 118],
]
const PRODUCTS = GOODS.map(([code, name, ordered, cost]) => ({
  value: code,
  label: name,
  detail: code,
  ordered,
  cost,
}))

let stored = {
  id: '4127',
  lines: PRODUCTS.slice(0, 7).map(
    ({ ordered, cost, ...product }): Line => ({
      id: product.value,
      product,
      ordered,
      received: product.value === 'BUT-0121' ? 20 : ordered,
      cost,
    }),
  ),
}

async function search(text: string) {
  await new Promise((resolve) => setTimeout(resolve, 100))
  const words = plainText(text).split(/\s+/)
  return PRODUCTS.filter((each) =>
    words.every((word) => plainText(`${each.label} ${each.value}`).includes(word)),
  )
}

const HEAD: Fact[] = [
  { label: 'Supplier', value: <span className="font-medium">Overberg Meat</span> },
  { label: 'Order', value: 'PO 2031, 14 Jan' },
  { label: 'Supplier invoice', value: 'INV 88213' },
  { label: 'Delivered', value: 'Sat 16 Jan, 07:42' },
  { label: 'Received by', value: 'Sipho Dlamini' },
  { label: 'Due', value: '15 Feb, 30 days' },
]

const schema = z.object({
  lines: z
    .array(
      z.object({
        id: z.string(),
        product: z.custom<LookupOption | null>((product) => product !== null, 'Choose a product'),
        ordered: z.nullable(z.number()),
        received: z.nullable(z.number()).check(z.refine((received) => received !== null, 'How many?')),
        cost: z.nullable(z.number()),
      }),
    )
    .check(z.minLength(1, 'Add a line')),
})

const EMPTY = { product: null, ordered: null, received: null, cost: null }

const COLUMNS: LineColumn<Line>[] = [
  {
    name: 'product',
    label: 'Product',
    field: ({ value, onValueChange, ...field }, _line, change) => (
      <LookupField
        {...field}
        shown={value?.label ?? ''}
        queryKey={['goods']}
        search={search}
        onChoose={(product) =>
          change({ product, ordered: product?.ordered ?? null, cost: product?.cost ?? null })
        }
      />
    ),
  },
  { label: 'Ordered', width: 80, numeric: true, text: ({ ordered }) => ordered },
  {
    name: 'received',
    label: 'Received',
    width: 96,
    numeric: true,
    field: (field) => <NumberField {...field} min={0} decimals={3} trimZeros />,
  },
  {
    label: 'Difference',
    width: 88,
    text: (line) => missing(line) > 0 && <State needs="soon">{missing(line)} short</State>,
  },
  {
    name: 'cost',
    label: 'Cost without VAT',
    width: 128,
    numeric: true,
    field: (field) => <NumberField {...field} min={0} />,
  },
  { label: 'Amount', width: 112, numeric: true, text: (line) => money(amountOf(line)) },
]

const missing = ({ ordered, received }: Line) => (received === null ? 0 : (ordered ?? 0) - received)
const amountOf = ({ received, cost }: Line) => (received ?? 0) * (cost ?? 0)

function Totals({ lines }: { lines: Line[] }) {
  const goods = sum(lines.map(amountOf))
  const short = sum(lines.map((line) => missing(line) * (line.cost ?? 0)))
  const label = `${lines.length} lines, ${count(sum(lines.map(({ received }) => received ?? 0)))} units`
  return (
    <div className="ml-auto w-full sm:w-80">
      <Facts
        facts={[
          { label, value: money(goods) },
          { label: 'VAT 15%', value: money(goods * 0.15) },
        ]}
      />
      <p className="flex h-12 items-center justify-between border-foreground/60 border-y font-semibold tabular-nums">
        Total
        <span className="text-xl tracking-[-0.01em]">{money(goods * 1.15)}</span>
      </p>
      {short > 0 && (
        <Facts
          facts={[{ label: 'Charged too much', value: <State needs="soon">{money(short * 1.15)}</State> }]}
        />
      )}
    </div>
  )
}

function DeliveryForm({ delivery }: { delivery: typeof stored }) {
  const form = useRecordForm({
    schema,
    record: delivery,
    async save({ values }) {
      stored = { ...stored, lines: values.lines }
      return stored
    },
  })
  return (
    <RecordForm form={form} title="GRV 4127" state={<State>Draft</State>} action={<Button>Receive</Button>}>
      <FactRow facts={HEAD} />
      <FormLines control={form.control} name="lines" empty={EMPTY} columns={COLUMNS} />
      <Totals lines={form.watch('lines')} />
    </RecordForm>
  )
}

export function Delivery() {
  return (
    <Page>
      <RecordPage
        name="delivery"
        queryKey={['deliveries']}
        read={async () => stored}
        back={{ to: '/deliveries/4127', label: 'Deliveries' }}
      >
        {(delivery) => <DeliveryForm delivery={delivery ?? stored} />}
      </RecordPage>
    </Page>
  )
}
