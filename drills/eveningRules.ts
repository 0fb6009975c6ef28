import type { Backend } from '../backend/testing'
import type { Guest, Wait } from './cashier'
import type { Evening } from './evening'

/*
 * What must be true after an evening, told from the tables, the paper and what was said to people. Nothing here asks the
 * application.
 */

interface SoldOrder {
  /** Under which the sale is filed. */
  day: string
  /** That of the books, and before it the one that the till gave it without a line: the guest knows no other. */
  numbers: string[]
  status: string
  total: number
  paid: number
  marks: string[]
}

interface PrintJob {
  status: string
  payload: string
}

const money = (cents: number) => `R${(cents / 100).toFixed(2)}`
/** What is called out at the counter. */
const called = (number: string) => number.split('-').at(-1)!

/** Gives a line for each fault. */
export async function faultsOf(backend: Backend, evening: Evening): Promise<string[]> {
  const { guests, shop } = evening
  const read = async <Row>(text: string) =>
    (await backend.context.db.query<Row>(text, [shop.tenant.branchId])).rows
  const sales = await read<SoldOrder>(
    `select trading_date::text as day, array_remove(array[substring(notes from 'Offline ref: ([^ |]+)'), order_number], null) as numbers,
       order_status as status, total_amount::float8 * 100 as total,
       (select coalesce(sum(amount), 0)::float8 * 100 from pos_payments where sale_id = sales.id) as paid,
       array(select name from sale_modifiers join sale_items on sale_items.id = sale_item_id
             where sale_id = sales.id order by name) as marks
     from sales where branch_id = $1 order by created_at`,
  )
  const jobs = await read<PrintJob>(
    `select status, payload #>> '{}' as payload from print_jobs where branch_id = $1`,
  )
  const salesOf = ({ marks }: Guest) =>
    sales.filter((sale) => marks.some((mark) => sale.marks.includes(mark)))
  const shifts = await read<{ day: string }>(
    'select trading_date::text as day from cash_register_sessions where branch_id = $1',
  )
  return [
    ...new Set(evening.shut),
    ...shifts.flatMap(({ day }) => (isFriday(day) ? [] : [`The cash of a till is banked with ${day}`])),
    ...guests.flatMap((guest) => salesOf(guest).flatMap((sale) => wrongDay(guest, sale))),
    ...guests.flatMap((guest) => wrongMoney(guest, salesOf(guest), evening)),
    ...guests.flatMap((guest) => wrongPlace(guest, salesOf(guest).length, evening.lists)),
    ...sameNumbers(sales),
    ...sales.flatMap((sale) => unknownToKitchen(sale, jobs, evening)),
    ...longest(evening).flatMap(tooLong),
  ]
}

const isFriday = (day: string) => new Date(day).getUTCDay() === 5

/** Tills know the time of the backend to half a minute. */
const CLOCK_TOLERANCE_MS = 35_000

/** Whatever the clock of its till says, a sale belongs to the day on which it was paid. */
function wrongDay({ marks, paidAt }: Guest, { day }: SoldOrder): string[] {
  if (!paidAt) return []
  const [first, last] = [paidAt[0] - CLOCK_TOLERANCE_MS, paidAt[1] + CLOCK_TOLERANCE_MS].map((at) =>
    dayOf(at),
  )
  return first! <= day && day <= last!
    ? []
    : [`The order of ${marks} was paid on ${last}, and is filed under ${day}`]
}

const dayOf = (time: number) => new Date(time + 2 * 60 * 60_000).toISOString().slice(0, 10)

const longest = ({ waits }: Evening): Wait[] =>
  waits
    .toSorted((one, other) => other.ms - one.ms)
    .filter((wait, at, sorted) => sorted.findIndex((other) => other.for === wait.for) === at)

const waitText = (wait: Wait) => `${wait.for} ${(wait.ms / 1000).toFixed(2)} s`

export const longestWaits = (evening: Evening): string =>
  `Longest waits of a cashier: ${longest(evening).map(waitText).join(', ')}`

/** What the queue of customers feels. */
const LONGEST_WAIT_MS = 1000

/** An order of another till can't be had without an answer of the backend, and everything else can. */
const tooLong = (wait: Wait): string[] =>
  wait.for !== 'recalling' && wait.ms > LONGEST_WAIT_MS ? [`A cashier waited: ${waitText(wait)}`] : []

function wrongMoney({ marks, total, paid }: Guest, sales: SoldOrder[], { notices }: Evening): string[] {
  const name = `The order of ${marks}`
  if (sales.length > 1) {
    // Without a line nobody knows what the others do. These cashiers never ask.
    const wasWarned = notices.some(({ text }) => text.includes(`${marks[0]} may be on another till`))
    return wasWarned ? [] : [`${name} was sold ${sales.length} times`]
  }
  const [sale] = sales
  if (!sale) return paid === 'yes' ? [`${name} was paid, and is in no book`] : []
  if (paid === 'no') return [`${name} is in the books, and was never paid`]
  // Orders that were held together are paid together.
  if (sale.status !== 'completed' || String(sale.marks) !== String(marks))
    return [`${name} is booked as ${sale.marks}, ${sale.status}`]
  if (Math.round(sale.total) === total && Math.round(sale.paid) === total) return []
  return [`${name} cost ${money(total)}, and is booked with ${money(sale.total)}, paid ${money(sale.paid)}`]
}

/** An order that isn't paid is in every till's list, and one that is paid in none. */
function wrongPlace({ marks, mayBeForgotten }: Guest, sold: number, lists: string[][][]): string[] {
  const shown = lists.map((orders) => orders.filter((order) => order.includes(marks[0]!)).length)
  const wanted = sold > 0 ? 0 : 1
  if (shown.every((times) => times === wanted)) return []
  if (mayBeForgotten && shown.every((times) => times === 0)) return []
  return [`The order of ${marks} is ${sold > 0 ? 'billed' : 'open'}, and the tills list it ${shown} times`]
}

/** With its day, for each day counts from one. */
const counted = (number: string) => number.split('-').slice(-2).join('-')

function sameNumbers(sales: SoldOrder[]): string[] {
  const numbers = new Set(sales.flatMap(({ numbers }) => numbers.map(counted)))
  return [...numbers].flatMap((number) => {
    const same = sales.filter(({ numbers }) => numbers.map(counted).includes(number))
    return same.length > 1 ? [`${same.length} guests are called by ${number}`] : []
  })
}

function unknownToKitchen({ numbers, marks }: SoldOrder, jobs: PrintJob[], { paper, notices }: Evening) {
  const isNamed = notices.some(
    ({ text, isGone, stays }) => stays && !isGone && numbers.some((each) => text.includes(called(each))),
  )
  if (isNamed) return []
  const lost = marks.filter(
    (mark) =>
      !paper.some((slip) => slip.includes(mark)) &&
      !jobs.some(({ status, payload }) => status === 'failed' && payload.includes(mark)),
  )
  const waits = jobs.some(({ status, payload }) => status !== 'failed' && payload.includes(marks[0]!))
  return lost.length > 0
    ? [`The kitchen never heard of ${lost} in order ${numbers}${waits ? ' (in the queue)' : ''}`]
    : []
}
