/*
 * Compares the branch's tables, the printed slips and the tills' queues with what the waiters
 * noted, and gives a line of text for each mismatch, so an empty list means none was found.
 * faultsOf reads the rows once and hands them to plain functions that judge each dish, each order
 * and the takings as a whole. Dishes are matched by their mark, a # with digits, and money is
 * reckoned in cents. misplacedIn runs apart: playService calls it before the day is closed, and
 * faultsOf only passes its lines on.
 */
import type { Backend } from '../backend/testing'
import { type Dish, quantityOf } from './rungUp'
import type { Service, Waiting } from './service'
import type { Shop } from './shop'

/* What must be true after a restaurant's evening, told from the tables, the paper and what the waiters did. */

interface Line {
  /**
   * Null where the text has no mark; such a line counts for no dish.
   */
  mark: string
  status: string
  quantity: number
}

interface Order {
  number: string
  status: string
  total: number
  goods: number
  paid: number
}

const money = (cents: number) => `R${(cents / 100).toFixed(2)}`
const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)
const UNDER_REVIEW = 'needs_review'

/** Gives a line for each fault. */
export async function faultsOf(backend: Backend, service: Service): Promise<string[]> {
  const read = async <Row>(text: string) =>
    (await backend.context.db.query<Row>(text, [service.shop.tenant.branchId])).rows
  const billed = await read<Line>(
    `select substring(product_name from '#\\d+') as mark, payment_status as status, sum(quantity)::float8 as quantity
     from sale_items join sales on sales.id = sale_id where branch_id = $1 group by 1, 2`,
  )
  const shown = await read<Line>(
    `select substring(item.notes from '#\\d+') as mark, sum(quantity)::float8 as quantity
     from order_items as item join sales on sales.id = sale_id where branch_id = $1 group by 1`,
  )
  // Orders without goods or payments give 0, not null. The amounts are floats and may be a hair
  // off a whole cent, so they are rounded before they are compared.
  const orders = await read<Order>(
    `select order_number as number, payment_status as status, total_amount::float8 * 100 as total,
       (select coalesce(sum(subtotal), 0)::float8 * 100 from sale_items where sale_id = sales.id) as goods,
       (select coalesce(sum(amount), 0)::float8 * 100 from pos_payments where sale_id = sales.id) as paid
     from sales where branch_id = $1`,
  )
  const forgotten = await read<{ number: string }>(
    `select table_number as number from pos_tables where branch_id = $1 and status = 'available' and exists (
       select from sales where table_id = pos_tables.id and payment_status = 'pending')`,
  )
  // Without a line two tills may be paid for one order. A person has to look at the second payment.
  const reviewed = service.waiting.filter(({ status }) => status === UNDER_REVIEW)
  // Brings queued goods into the shape of the billed lines, so that countOf takes both. Each
  // product name must have its mark, or this throws.
  const underReview = reviewed.flatMap(({ sale_items = [] }) =>
    sale_items.map(({ product_name, quantity }) => ({
      mark: /#\d+/.exec(product_name)![0],
      status: UNDER_REVIEW,
      quantity,
    })),
  )
  return [
    ...service.rungUp.dishes.flatMap((dish) => [
      ...wronglyBilled(dish, billed, underReview, service),
      ...wronglyCooked(dish, billed, underReview, shown, service),
    ]),
    ...orders.flatMap(wrongTotal),
    ...wrongTakings(orders, reviewed, service),
    ...service.misplaced,
    ...forgotten.map(({ number }) => `Table ${number} is free, and has an open order`),
    ...service.waiting
      .filter(({ status }) => status !== UNDER_REVIEW)
      .map((record) => `Still waits on a till: ${JSON.stringify(record)}`),
  ]
}

const countOf = ({ mark }: Dish, lines: readonly Line[]) =>
  sum(lines.filter((line) => line.mark === mark).map(({ quantity }) => quantity))

function wronglyBilled(dish: Dish, billed: Line[], underReview: Line[], { rungUp }: Service): string[] {
  const { least, most } = quantityOf(dish, rungUp)
  const inBooks = countOf(dish, billed)
  // What is under review helps to reach the least but doesn't count against the most: with 2 rung
  // up, 1 booked and 1 under review will do, and so will 2 and 2, but 3 booked are too many.
  if (inBooks + countOf(dish, underReview) >= least && inBooks <= Math.max(0, most)) return []
  const where = billed.filter(({ mark }) => mark === dish.mark).map(({ status }) => status)
  return [
    `${dish.mark} was rung up ${least === most ? least : `${least} to ${most}`} times, and the books have ${inBooks} (${where})`,
  ]
}

/**
 * The \D after the mark keeps #1 from matching "2 x Soup #12", and [^\n]* keeps quantity and mark
 * on one line of the slip.
 */
const onSlips = ({ mark }: Dish, slips: readonly string[]): number =>
  sum(
    slips.flatMap((slip) =>
      [...slip.matchAll(new RegExp(`(\\d+) x [^\\n]*${mark}\\D`, 'g'))].map(([, quantity]) =>
        Number(quantity),
      ),
    ),
  )

function wronglyCooked(
  dish: Dish,
  billed: Line[],
  underReview: Line[],
  shown: Line[],
  { paper }: Service,
): string[] {
  // What was taken off isn't subtracted, as the kitchen may have heard of it before: 3 added and 1
  // taken off still allow 3 on slips.
  const ordered = sum(dish.changes.map(({ by }) => Math.max(by, 0)))
  const paid = countOf(
    dish,
    billed.filter(({ status }) => status === 'completed'),
  )
  const originals = onSlips(
    dish,
    paper.filter((slip) => !/copy/i.test(slip)),
  )
  const onScreens = countOf(dish, shown)
  // A till that was paid for it a second time has told the kitchen too.
  const mayBeTwice = dish.toldBlindly + countOf(dish, underReview)
  // Only slips get the allowance: with 2 ordered and 1 told blindly, 3 on slips pass and 4 don't,
  // while a third on the screens is already a fault.
  const isDouble = originals > ordered + mayBeTwice || onScreens > ordered
  // The power can go between the order and its slip, and the till forget both. The kitchen's screens have it.
  const isForgotten = dish.isCutOff || dish.changes.some((change) => change.isForgotten)
  // Copies count here, unlike in originals, since any slip lets the kitchen cook. With 2 paid, 1
  // on slips and 2 on screens, the dish is lost unless its till may have forgotten it.
  const isLost = Math.max(onSlips(dish, paper), isForgotten ? onScreens : 0) < paid
  return isDouble || isLost
    ? [`${dish.mark}: ${ordered} ordered, ${paid} paid, ${originals} on slips, ${onScreens} on screens`]
    : []
}

/** What has become of orders and tables while the floor was redrawn. */
export async function misplacedIn(backend: Backend, { tenant }: Shop): Promise<string[]> {
  const { rows } = await backend.context.db.query<{ fault: string }>(
    `select 'Order ' || order_number || ' stands at table ' || table_number || ', which has gone' as fault from sales
     where branch_id = $1 and payment_status = 'pending' and table_id is null and table_number is not null
     union all
     select 'Guests came to table ' || place.table_number || ' and find the bill ' || order_number
     from pos_tables as place join sales on table_id = place.id and payment_status = 'pending'
     where place.branch_id = $1 and seated_at > sales.created_at + interval '1 second'`,
    [tenant.branchId],
  )
  return rows.map(({ fault }) => fault)
}

function wrongTotal({ number, status, total, goods, paid }: Order): string[] {
  // This comes first, so an order whose total is wrong gets one line and its payments aren't
  // looked at.
  if (Math.round(total) !== Math.round(goods)) {
    return [`Order ${number} (${status}) says ${money(total)}, and its goods cost ${money(goods)}`]
  }
  return status === 'completed' && Math.round(paid) !== Math.round(total)
    ? [`Order ${number} cost ${money(total)}, and ${money(paid)} was paid`]
    : []
}

/**
 * Unsure takings only widen the range: with 5000 cents sure and 2000 unsure, anything from 5000 to
 * 7000 may be booked. Payments under review count as booked, and their totals have to be turned
 * into cents first.
 */
function wrongTakings(orders: Order[], reviewed: Waiting[], { takings }: Service): string[] {
  const amounts = (isUnsure: boolean) =>
    sum(takings.filter((taking) => taking.isUnsure === isUnsure).map(({ amount }) => amount))
  const inReview = sum(reviewed.map(({ sale }) => (sale?.total_amount ?? 0) * 100))
  const booked = Math.round(sum(orders.map(({ paid }) => paid)) + inReview)
  const [least, perhaps] = [amounts(false), amounts(true)]
  return booked < least || booked > least + perhaps
    ? [`The tills took ${money(least)}, perhaps ${money(perhaps)} more, and ${money(booked)} is booked`]
    : []
}
