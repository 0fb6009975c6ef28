import type { Day } from './calendar'
import { GOODS, type GoodsName, goodsNames, type StoreName, storeNames } from './goods'

/*
 * What a careful shopkeeper writes down beside the system, in cents and in thousandths of a unit. He knows the rules of his
 * trade and the chart of accounts, and nothing of how the system works out the same.
 */

export type Tender = 'cash' | 'card' | 'eft' | 'account' | 'wallet' | 'voucher'
export type Tenders = Partial<Record<Tender, number>>

export interface Line {
  name: GoodsName
  /** In thousandths: grams, millilitres, or thousandths of a piece. */
  amount: number
  price: number
}

/** What has left the shelf for a line. */
interface Part {
  name: GoodsName
  amount: number
  worth: number
}

/** A slip that a customer was given. */
export interface Receipt {
  store: StoreName
  /** Of its takings. */
  day: Day
  cashierId: string
  /** Below zero it gives money back, and its lines have come back. */
  total: number
  vat: number
  discount: number
  tip: number
  tenders: Tenders
  lines: (Line & { total: number; cost: number; parts: Part[]; back: number })[]
  isVoid?: true
  isLunch?: true
}

/** As somebody has counted it in the evening. */
export interface Drawer {
  store: StoreName
  day: Day
  float: number
  expected: number
  counted: number
  /** On its card machine. */
  card: number
}

interface Shelf {
  amount: number
  /** In cents, with all its decimals. */
  worth: number
}

const ACCOUNT_OF: Record<Tender, string> = {
  cash: '1010',
  card: '1110',
  eft: '1150',
  voucher: '1160',
  account: '1300',
  wallet: '2320',
}

/** Half a cent goes up. */
export const lineTotal = ({ price, amount }: Line) => Math.floor((price * amount + 500) / 1000)

/** Also beside cash: the tip is typed with the card. */
export const isByCard = (tenders: Tenders) => (tenders.card ?? 0) > 0

const sumOf = <Item>(items: readonly Item[], of: (item: Item) => number) =>
  items.reduce((sum, item) => sum + of(item), 0)

const parts = (name: GoodsName, amount: number): [GoodsName, number][] =>
  GOODS[name].recipe?.map(([ingredient, quantity, unit]) => [
    ingredient,
    (amount * quantity * (unit === 'each' ? 1000 : 1)) / 1000,
  ]) ?? [[name, amount]]

export type MonthBooks = ReturnType<typeof openBooks>

export function openBooks() {
  /** Debits above zero. */
  const accounts = new Map<string, number>()
  const receipts: Receipt[] = []
  const shelves = Object.fromEntries(
    storeNames.map((store) => [
      store,
      Object.fromEntries(goodsNames.map((name) => [name, { amount: 0, worth: 0 }])),
    ]),
  ) as Record<StoreName, Record<GoodsName, Shelf>>
  const statement: { day: Day; text: string; amount: number }[] = []
  /** On invoices, and at no till. */
  const supplied = { total: 0, vat: 0 }
  /** Each rounds what goods are worth to a cent. */
  let goodsPostings = 0

  const post = (entry: Record<string, number>) => {
    for (const [account, amount] of Object.entries(entry)) {
      accounts.set(account, (accounts.get(account) ?? 0) + amount)
    }
  }

  const put = (store: StoreName, name: GoodsName, amount: number, worth: number) => {
    const shelf = shelves[store][name]
    shelf.amount += amount
    shelf.worth += worth
  }

  /** Goods leave at what they have cost on average. */
  const takeParts = (store: StoreName, name: GoodsName, amount: number): Part[] =>
    parts(name, amount).map(([part, quantity]) => {
      const shelf = shelves[store][part]
      const worth = (shelf.worth * quantity) / shelf.amount
      put(store, part, -quantity, -worth)
      return { name: part, amount: quantity, worth }
    })
  const take = (store: StoreName, name: GoodsName, amount: number): number =>
    sumOf(takeParts(store, name, amount), ({ worth }) => worth)

  const moveGoods = (entry: Record<string, number>) => {
    goodsPostings++
    post(entry)
  }

  /** Goods that a customer takes along. */
  const hand = (store: StoreName, line: Line): Receipt['lines'][number] => {
    const parts = takeParts(store, line.name, line.amount)
    const cost = sumOf(parts, ({ worth }) => worth)
    moveGoods({ 5100: cost, 1310: -cost })
    return { ...line, total: lineTotal(line), parts, cost, back: 0 }
  }

  /** What a receipt says, for the books and for the day. */
  const note = (receipt: Receipt) => {
    const { total, vat, tip, tenders } = receipt
    receipts.push(receipt)
    for (const [tender, amount] of Object.entries(tenders)) post({ [ACCOUNT_OF[tender as Tender]]: amount })
    post({ 4100: vat - total, 2200: -vat })
    // What a card machine takes for the waiter is owed to him; cash he has in his pocket.
    if (isByCard(tenders)) post({ 1110: tip, 2330: -tip })
    return receipt
  }

  return {
    accounts,
    receipts,
    shelves,
    supplied,
    statement,
    post,
    note,
    /** What was earned goes to earlier years, and revenue and expenses begin anew. */
    endYear() {
      const earned = [...accounts].filter(([code]) => /^[456]/.test(code))
      post({ 3200: sumOf(earned, ([, amount]) => amount) })
      for (const [code] of earned) accounts.delete(code)
    },
    goodsPostings: () => goodsPostings,
    has: (store: StoreName, lines: readonly Pick<Line, 'name' | 'amount'>[]): boolean => {
      const wanted = lines.flatMap(({ name, amount }) => parts(name, amount))
      return goodsNames.every(
        (name) =>
          shelves[store][name].amount > sumOf(wanted, ([part, amount]) => (part === name ? amount : 0)) ||
          !wanted.some(([part]) => part === name),
      )
    },
    sell(sale: Omit<Receipt, 'lines' | 'total'> & { lines: readonly Line[] }): Receipt {
      const lines = sale.lines.map((line) => hand(sale.store, line))
      return note({ ...sale, lines, total: sumOf(lines, ({ total }) => total) - sale.discount })
    },
    /**
     * The slip for goods that came back, perhaps against others. Food that was cooked can't go back to the shelf; all else is
     * worth what it was sold from.
     */
    takeBack(
      sold: Receipt,
      line: Receipt['lines'][number],
      amount: number,
      refund: Omit<Receipt, 'lines'>,
      taken: readonly Line[] = [],
    ): Receipt {
      line.back += amount
      const worth = GOODS[line.name].recipe ? 0 : (line.cost * amount) / line.amount
      if (worth > 0) {
        put(sold.store, line.name, amount, worth)
        moveGoods({ 1310: worth, 5100: -worth })
      }
      // Nobody says of a lunch that came back what it was made of.
      const back = {
        ...line,
        amount: sold.isLunch ? 0 : -amount,
        total: refund.total,
        cost: -worth,
        parts: [],
      }
      const lines = [...taken.map((each) => hand(sold.store, each)), back]
      return { ...refund, lines, total: sumOf(lines, ({ total }) => total), isLunch: sold.isLunch }
    },
    /** As if nobody had ever bought it. What the drawer held for it was counted by then, or not. */
    void(receipt: Receipt, isCounted: boolean) {
      const { store, total, vat, tip, tenders, lines } = receipt
      receipt.isVoid = true
      for (const [tender, amount] of Object.entries(tenders)) {
        post({ [isCounted && tender === 'cash' ? '6900' : ACCOUNT_OF[tender as Tender]]: -amount })
      }
      post({ 4100: total - vat, 2200: vat })
      if (isByCard(tenders)) post({ 1110: -tip, 2330: tip })
      for (const { cost, parts } of lines) {
        moveGoods({ 1310: cost, 5100: -cost })
        for (const { name, amount, worth } of parts) put(store, name, amount, worth)
      }
    },
    deliver(store: StoreName, goods: { name: GoodsName; amount: number; cost: number }[]): number {
      for (const { name, amount, cost } of goods) put(store, name, amount, (amount * cost) / 1000)
      const worth = sumOf(goods, ({ amount, cost }) => (amount * cost) / 1000)
      moveGoods({ 1310: worth, 2400: -worth })
      return worth
    },
    lose(store: StoreName, name: GoodsName, amount: number) {
      const worth = take(store, name, amount)
      moveGoods({ 5110: worth, 1310: -worth })
    },
    invoice(store: StoreName, name: GoodsName, amount: number) {
      const worth = take(store, name, amount)
      moveGoods({ 5100: worth, 1310: -worth })
      return worth
    },
    restock(store: StoreName, name: GoodsName, amount: number, worth: number) {
      put(store, name, amount, worth)
      moveGoods({ 1310: worth, 5100: -worth })
    },
    send(from: StoreName, to: StoreName, name: GoodsName, amount: number) {
      put(to, name, amount, take(from, name, amount))
    },
    /** The float stays for tomorrow. Where less than that is left, the till lacks it until somebody fills it up. */
    bank(day: Day, drawers: readonly Drawer[]) {
      const taken = sumOf(drawers, ({ expected, float }) => expected - float)
      const above = sumOf(drawers, ({ counted, float }) => counted - float)
      post({ 1100: Math.max(above, 0), 1010: Math.min(above, 0) - taken, 6900: taken - above })
      if (above > 0) statement.push({ day, text: 'Cash deposit', amount: above })
    },
  }
}

export const valid = (receipts: readonly Receipt[]) => receipts.filter(({ isVoid }) => !isVoid)

export interface Takings {
  /** Of all slips, also of those that give money back alone. */
  slips: number
  sales: number
  total: number
  vat: number
  discount: number
  tips: number
  /** What has come back, also against other goods. */
  refunds: number
  /** On slips that give money back. */
  credited: number
  tenders: Tenders
}

export function takingsOf(all: readonly Receipt[]): Takings {
  const receipts = valid(all)
  const tenders: Tenders = {}
  for (const receipt of receipts) {
    for (const [tender, amount] of Object.entries(receipt.tenders) as [Tender, number][]) {
      tenders[tender] = (tenders[tender] ?? 0) + amount
    }
  }
  return {
    slips: receipts.length,
    sales: receipts.filter(({ lines }) => lines.some(({ total }) => total > 0)).length,
    total: sumOf(receipts, ({ total }) => total),
    vat: sumOf(receipts, ({ vat }) => vat),
    discount: sumOf(receipts, ({ discount }) => discount),
    tips: sumOf(receipts, ({ tip }) => tip),
    refunds: sumOf(receipts, ({ lines }) => sumOf(lines, ({ total }) => Math.min(total, 0))),
    credited: sumOf(receipts, ({ total }) => Math.min(total, 0)),
    tenders,
  }
}
