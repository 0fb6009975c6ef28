/*
 * Makes up a month of sales for the restaurant and the shop in memory, without touching the
 * database. makeHistory goes through the days and branches, and makeSale draws the products,
 * lines, discount, patron and payments of one sale; at the end one line is taken back for cash.
 * All draws come from one seeded generator, so the result repeats as long as their number and
 * order stay the same. One draw more or less changes everything after it.
 */
import { roundCents } from '../../src/shared/money'
import { vatWithin } from '../../src/shared/prices'
import { hasSerials, isSoldAt, isWeighed, priceAt, SEEDED_PRODUCTS, type SeededProduct } from './catalogue'
import { RESTAURANT, type SeededBranch, SHOP } from './company'
import { MODIFIER_GROUPS, type SeededChoice } from './modifiers'
import { ACCOUNT_HOLDER, SEEDED_PATRONS, type SeededPatron, WALLET_HOLDER } from './patrons'
import { type SeededPerson, staffOf } from './people'
import { idOf, pick, randomFrom } from './rows'
import { terminalsOf } from './terminals'

/**
 * The days run from -30 to -1, so makeHistory leaves today without sales.
 */
const DAYS = 30

/** What people order by the hour of the day; a name that stands twice is ordered twice as often. */
const MENU_OF_THE_HOUR: [until: number, groups: string[]][] = [
  [11, ['Coffee', 'Coffee', 'Coffee', 'Breakfast', 'Breakfast', 'Tea', 'Water and juice']],
  [15, ['Burgers', 'Classics', 'Salads', 'Pizza and pasta', 'Sides', 'Soft drinks', 'Soft drinks', 'Coffee']],
  [17, ['Coffee', 'Coffee', 'Desserts', 'Milkshakes', 'Tea']],
  [
    24,
    ['Grill', 'Classics', 'Pizza and pasta', 'Starters', 'Desserts', 'Beer and cider', 'Wine and spirits'],
  ],
]
/**
 * An hour that stands twice is drawn twice as often: 9 has two chances in fifteen. Each hour must
 * be below 24, or makeSale finds no entry in MENU_OF_THE_HOUR.
 */
const RESTAURANT_HOURS = [8, 9, 9, 10, 12, 12, 13, 13, 14, 16, 18, 19, 19, 20, 20]
const SHOP_HOURS = [8, 9, 10, 11, 12, 13, 14, 15, 16, 16, 17, 17, 18]

export interface SoldLine {
  id: string
  product: SeededProduct
  quantity: number
  /** With VAT and with what was chosen for it. */
  price: number
  total: number
  choices: SeededChoice[]
}

export interface Payment {
  method: string
  amount: number
  tendered?: number
  tip?: number
}

/**
 * The total includes VAT and has the discount taken off. The amounts of the payments add up to it,
 * and a tip comes on top.
 */
export interface SeededSale {
  id: string
  branch: SeededBranch
  terminalId: string
  dayOffset: number
  time: string
  staff: SeededPerson
  patron?: SeededPatron
  table?: string
  lines: SoldLine[]
  discount: number
  total: number
  tax: number
  payments: Payment[]
}

type Random = () => number

/**
 * A required group always gives a choice and uses no draw to decide it; any other group joins in
 * three cases out of ten. One choice is taken per group, even where more are allowed.
 */
function lineOf(random: Random, branch: SeededBranch, product: SeededProduct, id: string): SoldLine {
  const choices = MODIFIER_GROUPS.filter((group) => group.for.includes(product.name))
    .filter(({ required }) => required || random() < 0.3)
    .map((group) => pick(random, group.choices))
  // The choices raise the price of one unit, before the quantity: oat milk at 8 and an extra shot
  // at 9 add 17 to each cup.
  const price = roundCents(priceAt(branch, product) + choices.reduce((sum, choice) => sum + choice.price, 0))
  // Weighed goods get 0.25 to 1.75, to three decimals. Of the others, four lines in seven are for
  // one piece, two for two and one for three.
  const quantity = isWeighed(product)
    ? Number((0.25 + random() * 1.5).toFixed(3))
    : pick(random, [1, 1, 1, 1, 2, 2, 3])
  return { id, product, quantity, price, total: roundCents(price * quantity), choices }
}

/** The VAT of each line by its own rate; a discount lowers all lines alike. */
function totalsOf(lines: SoldLine[], discount: number): Pick<SeededSale, 'total' | 'tax' | 'discount'> {
  const full = roundCents(lines.reduce((sum, line) => sum + line.total, 0))
  const total = roundCents(full - discount)
  // With lines of 100 and 50 and a discount of 15, total / full is 0.9 and they count as 90 and
  // 45. Cents are rounded once, after the sum. The lines may not add up to zero, as that would
  // divide by zero.
  const tax = lines.reduce(
    (sum, line) => sum + vatWithin((line.total * total) / full, line.product.vatType),
    0,
  )
  return { total, tax: roundCents(tax), discount }
}

function payFor(random: Random, total: number, atTable: boolean, onAccount: boolean): Payment[] {
  if (onAccount) return [{ method: 'account', amount: total }]
  const chance = random()
  if (chance < 0.3) {
    // The customer hands over the next multiple of 50: 132 is paid with 150, and 150 with exactly
    // 150.
    return [{ method: 'cash', amount: total, tendered: Math.ceil(total / 50) * 50 }]
  }
  // Above 100 only, so that the card always has more than 50 to pay: 180 becomes 50 in cash and
  // 130 by card. Smaller totals fall through to the card.
  if (chance < 0.36 && total > 100) {
    return [
      { method: 'cash', amount: 50, tendered: 50 },
      { method: 'card', amount: roundCents(total - 50) },
    ]
  }
  // Tips in cash go straight into a pocket.
  const tip = atTable && random() < 0.7 ? Math.max(5, Math.round(total / 10)) : undefined
  return [{ method: 'card', amount: total, tip }]
}

/** A stranger is no member, and pays by cash or card. */
export function makeSale(
  random: Random,
  branch: SeededBranch,
  dayOffset: number,
  place: number,
  { isStranger = false } = {},
): SeededSale {
  const isRestaurant = branch === RESTAURANT
  const hour = pick(random, isRestaurant ? RESTAURANT_HOURS : SHOP_HOURS)
  const minute = String(Math.floor(random() * 60)).padStart(2, '0')
  const onSale = SEEDED_PRODUCTS.filter((product) => isSoldAt(branch, product) && !hasSerials(product))
  const groups = MENU_OF_THE_HOUR.find(([until]) => hour < until)![1]
  // Branch, day and place make the id, so a caller must not use the same place twice for one
  // branch and day.
  const id = idOf('sale', branch.code, String(dayOffset), String(place))

  const wanted = new Set<SeededProduct>()
  const count = 1 + Math.floor(random() * (isRestaurant ? 4 : 7))
  // A set drops a product drawn twice, and the loop draws on until it has enough different ones.
  // Each menu group therefore needs something on sale, and each part of the day at least four
  // different products.
  while (wanted.size < count) {
    const group = pick(random, groups)
    wanted.add(pick(random, isRestaurant ? onSale.filter((product) => product.group.name === group) : onSale))
  }
  const lines = [...wanted].map((product, index) => lineOf(random, branch, product, idOf(id, String(index))))
  const full = lines.reduce((sum, line) => sum + line.total, 0)
  const totals = totalsOf(lines, random() < 0.05 ? roundCents(full / 10) : 0)

  const patron = !isStranger && random() < 0.25 ? pick(random, SEEDED_PATRONS) : undefined
  const table = isRestaurant && random() < 0.7 ? String(1 + Math.floor(random() * 10)) : undefined
  // Only the account holder buys on account, and only in the restaurant. From day -17 on,
  // throughApp may still turn a patron's payment into one by wallet or app.
  const payments = payFor(random, totals.total, Boolean(table), patron === ACCOUNT_HOLDER && isRestaurant)
  return {
    id,
    branch,
    terminalId: pick(random, terminalsOf(branch)).id,
    dayOffset,
    time: `${String(hour).padStart(2, '0')}:${minute}`,
    staff: pick(random, staffOf(branch, ...(table ? ['waiter'] : ['cashier']))),
    patron,
    table,
    lines,
    ...totals,
    payments: patron && dayOffset > -18 ? throughApp(payments, patron, isRestaurant && !table) : payments,
  }
}

/** One member has a wallet, and others order in the app and pay there. */
function throughApp(payments: Payment[], patron: SeededPatron, isCollected: boolean): Payment[] {
  // Split payments and those with a tip stay as they are, so what follows replaces one payment of
  // the full amount. The wallet pays 180, but from 250 up the first method stands.
  const [{ method, amount, tip }] = payments as [Payment]
  if (payments.length > 1 || tip) return payments
  if (patron === WALLET_HOLDER) return amount < 250 ? [{ method: 'wallet', amount }] : payments
  return isCollected && method === 'card' ? [{ method: 'paid_online', amount }] : payments
}

/** The money goes out through the till as a sale below zero; the goods came back with the refund itself. */
function takeBack(sale: SeededSale, line: SoldLine): SeededSale {
  const id = idOf('refund sale', sale.id)
  // Price and total turn negative while the quantity stays positive: two at 45 come back as 2
  // times -45, which is -90. The tax turns negative with them.
  const lines = [{ ...line, id: idOf(id, '0'), price: -line.price, total: -line.total, choices: [] }]
  const totals = totalsOf(lines, 0)
  return {
    ...sale,
    ...totals,
    id,
    time: '18:45',
    patron: undefined,
    lines,
    payments: [{ method: 'cash', amount: totals.total }],
  }
}

export interface SeededHistory {
  sales: SeededSale[]
  /** Brought back for cash, and what was paid out for it. */
  returned: { sale: SeededSale; line: SoldLine }
}

export function makeHistory(): SeededHistory {
  const random = randomFrom(2027)
  const sales: SeededSale[] = []
  for (let dayOffset = -DAYS; dayOffset < 0; dayOffset += 1) {
    for (const branch of [RESTAURANT, SHOP]) {
      // Each branch makes 8 to 13 sales a day.
      const count = 8 + Math.floor(random() * 6)
      for (let place = 0; place < count; place += 1) sales.push(makeSale(random, branch, dayOffset, place))
    }
  }
  // A sale with a discount will not do, because the line's total would be more than was paid for
  // it. The result is taken as found, so after a change to the draws there must still be such a
  // sale.
  const sale = sales.find(
    (sold) =>
      sold.branch === SHOP && sold.dayOffset === -3 && !sold.discount && !isWeighed(sold.lines[0]!.product),
  )!
  const line = sale.lines[0]!
  sales.push(takeBack(sale, line))
  return { sales, returned: { sale, line } }
}
