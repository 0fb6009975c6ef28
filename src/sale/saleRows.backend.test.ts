/*
 * Sells carts through the same steps as a till and writes the resulting rows to a database with
 * the backend's schema, to see that both sides agree on money, kitchen and stock. `sell` builds
 * the snapshot and rows in memory; `store` inserts them, completes the sale and reports the header
 * and what left the shelf. All tests share one database and one shop, so stock runs on from test
 * to test and is compared before and after each sale. Besides fixed examples there are records
 * from the offline queue and random carts.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { Database } from '../../backend/db/database'
import { insert, openSchema, value } from '../../backend/schema/openSchema'
import { addLine } from './cart/cart'
import type { CartLine, NewCartLine } from './cart/cartLine'
import { saleTotals } from './cart/totals'
import { offlineSaleRecord, readOfflineSale } from './offlineSale'
import { buildSaleRows, type SaleSyncPayload } from './saleRows'
import type { SaleSnapshot } from './saleSnapshot'
import { type PaymentChoice, tenderOf } from './tender'
import { tableRows } from './testRows'

let db: Database
/**
 * Set in `beforeAll`, so it is still undefined while the `describe` bodies run. Whatever needs an
 * id from it has to wait until a test runs.
 */
let shop: Awaited<ReturnType<typeof openShop>>

beforeAll(async () => {
  db = await openSchema()
  shop = await openShop()
})
afterAll(() => db.close())

/** A branch with a hundred of everything on the shelf. */
async function openShop() {
  const tenant = await insert(db, 'customers', { name: 'Karoo Deli' })
  const branch = await insert(db, 'branches', { customer_id: tenant, name: 'Main', code: 'KD' })
  // The name serves as SKU too, and `stock` uses it as its key, so two products of one name would
  // be counted as one.
  const product = async (name: string, vat_type = 'standard') => {
    const id = await insert(db, 'products', { customer_id: tenant, name, sku: name, vat_type })
    await insert(db, 'branch_stock', { branch_id: branch, product_id: id, quantity: 100 })
    return id
  }
  const shot = await product('Espresso shot')
  const group = await insert(db, 'modifier_groups', { tenant_id: tenant, name: 'Extras' })
  // The terminal is looked up, not inserted: it has to come into being with the branch. The extra
  // shot points to the espresso shot as its stock item, which is why the shot is made first.
  return {
    branch,
    terminal: (await value(db, 'select id from terminals where branch_id = $1', branch)) as string,
    cashier: await insert(db, 'profiles', { full_name: 'Sipho Dlamini' }),
    bread: await product('Brown bread', 'zero'),
    cola: await product('Cola'),
    coffee: await product('Coffee'),
    biltong: await product('Biltong'),
    phone: await product('Phone'),
    shot,
    extraShot: await insert(db, 'modifier_items', {
      group_id: group,
      name: 'Extra shot',
      stock_item_id: shot,
    }),
    lunch: await insert(db, 'combos', { tenant_id: tenant, name: 'Lunch deal', price: 65 }),
  }
}

/**
 * `discount` goes into the totals and `snapshot` over the finished snapshot; whatever else is
 * given is the payment choice.
 */
interface SaleOptions extends Partial<PaymentChoice> {
  discount?: number
  snapshot?: Partial<SaleSnapshot>
}

/**
 * Numbers the sales, so that each has a client id of its own although all share the order number
 * KD-1.
 */
let sales = 0
function sell(lines: Partial<NewCartLine>[], { discount = 0, snapshot, ...choice }: SaleOptions = {}) {
  // A line that names nothing else is a Cola at price 0. The index as key keeps the lines apart.
  const cart = lines.reduce<CartLine[]>(
    (cart, line, at) =>
      addLine(cart, { key: `${at}`, productId: shop.cola, name: 'Cola', price: 0, ...line }),
    [],
  )
  const totals = saleTotals(cart, { tipAmount: 0, loyaltyDiscount: 0, discountAmount: discount }, 15)
  // The overrides come last and the totals are worked out before them, so a cart given here would
  // not change what is due.
  const sold: SaleSnapshot = {
    clientSaleId: `pos_1_${++sales}`,
    cart,
    totals,
    discountReason: null,
    selectedTable: null,
    orderType: 'takeaway',
    selectedPatron: null,
    patronAccount: null,
    priceLevel: null,
    activeWaiter: { id: shop.cashier, full_name: 'Sipho Dlamini' },
    loyaltySettings: null,
    session: { terminal_id: shop.terminal, branch_id: shop.branch, customer_id: null },
    ...snapshot,
  }
  const rows = buildSaleRows({
    snapshot: sold,
    tender: tenderOf(totals, { paymentMethod: 'cash', ...choice }),
    userId: shop.cashier,
    orderNumber: 'KD-1',
    isSandbox: false,
  })
  return { snapshot: sold, rows }
}

/** Writes the rows as every road does, and answers what the backend made of them. */
async function store(rows: SaleSyncPayload) {
  const before = await stock()
  const saleId = await insert(db, 'sales', rows.sale)
  // The sale goes in first because the other rows need its id. They follow one at a time, in the
  // order that `tableRows` gives.
  for (const [table, tableRowsOfSale] of Object.entries(tableRows(saleId, rows))) {
    for (const row of tableRowsOfSale) await insert(db, table, row)
  }
  // Writing the rows must not move stock yet. The change of status below does that, so a sale that
  // is half written has taken nothing.
  expect(await stock()).toEqual(before)
  await db.query("update sales set order_status = 'completed' where id = $1", [saleId])
  const after = await stock()
  // Products whose stock stayed the same are left out, so comparing with `toEqual` also proves
  // that nothing else moved. Rounding to six places clears the binary remainder of, say, 100 -
  // 0.235.
  const moved = Object.entries(after).flatMap(([name, quantity]) => {
    const change = Number((quantity - before[name]!).toFixed(6))
    return change === 0 ? [] : [[name, change]]
  })
  // Read after completion, so that it shows whatever the backend has made of the header by then.
  const header = await db.query('select * from sales where id = $1', [saleId])
  return { saleId, header: header.rows[0]!, moved: Object.fromEntries(moved) }
}

async function stock(): Promise<Record<string, number>> {
  const { rows } = await db.query<{ name: string; quantity: number }>(
    'select name, quantity from branch_stock join products on products.id = product_id order by name',
  )
  return Object.fromEntries(rows.map(({ name, quantity }) => [name, Number(quantity)]))
}

/**
 * Cuts the rows down to short tuples. A kind may leave out a whole list, but a list that it names
 * must match in length too: one item too many fails.
 */
const shown = (rows: SaleSyncPayload) => ({
  items: rows.sale_items.map((item) => [item.product_name, item.quantity, item.unit_price, item.subtotal]),
  kitchen: rows.order_items.map((item) => [item.quantity, item.notes]),
  paid: rows.pos_payments.map((part) => [part.payment_method, part.amount, part.tendered]),
})

/**
 * `lines` is a function because the table of kinds is built before `shop` exists.
 */
interface Kind {
  name: string
  lines: () => Partial<NewCartLine>[]
  options?: () => SaleOptions
  header: Record<string, unknown>
  shown: Partial<ReturnType<typeof shown>>
  moved: Record<string, number>
}

describe('a sale that the backend accepts, with its goods off the shelf once it is complete', () => {
  const kinds: Kind[] = [
    {
      name: 'with and without VAT, change given',
      // 2 × 18 without VAT and 11.50 with it: the tax is 11.50 × 15 / 115 = 1.50, and 47.50 - 1.50
      // leaves 46. The payment is 47.50; the 50 is kept beside it as tendered.
      lines: () => [
        { productId: shop.bread, name: 'Brown bread', price: 18, vatType: 'zero', quantity: 2 },
        { price: 11.5 },
      ],
      options: () => ({ cashTendered: 50 }),
      header: { subtotal: 46, tax_amount: 1.5, total_amount: 47.5, payment_method: 'cash' },
      shown: { paid: [['cash', 47.5, 50]] },
      moved: { 'Brown bread': -2, Cola: -1 },
    },
    {
      name: 'discounted, with a tip on the card',
      lines: () => [{ price: 100 }],
      // VAT is taken from the 90 left after the discount: 90 × 15 / 115 = 11.74. The tip is in
      // neither the total nor the card's part.
      options: () => ({ discount: 10, paymentMethod: 'card', tipAmount: 10 }),
      header: { subtotal: 78.26, tax_amount: 11.74, total_amount: 90, tip_amount: 10, discount_amount: 10 },
      shown: { paid: [['card', 90, null]] },
      moved: { Cola: -1 },
    },
    {
      name: 'paid in cash and by card',
      lines: () => [{ price: 100 }],
      // The 50 tendered belongs to the cash part of 40; the card part has none.
      options: () => ({ splitCash: 40, splitCard: 60, cashTendered: 50 }),
      header: { total_amount: 100, payment_method: 'split' },
      shown: {
        paid: [
          ['cash', 40, 50],
          ['card', 60, null],
        ],
      },
      moved: { Cola: -1 },
    },
    {
      name: 'of packs, counted in single units',
      // Two packs of six become 12 units at 60 / 6 = 10, so the amount stays 120. The kitchen
      // still reads 2, as it was rung up.
      lines: () => [{ name: 'Cola (6 Pack)', price: 60, quantity: 2, stockMultiplier: 6 }],
      header: { total_amount: 120 },
      shown: { items: [['Cola (6 Pack)', 12, 10, 120]], kitchen: [[2, null]] },
      moved: { Cola: -12 },
    },
    {
      name: 'as the customer wants it',
      // The price of 42 already holds the 7 for the extra shot: the line comes to 84, not 98. The
      // modifier still takes its own stock item off the shelf, one for each coffee.
      lines: () => [
        {
          productId: shop.coffee,
          name: 'Coffee',
          price: 42,
          quantity: 2,
          modifiers: [{ modifierItemId: shop.extraShot, name: 'Extra shot', priceAdjustment: 7 }],
          removedIngredients: ['Milk'],
          specialNote: 'Very hot',
        },
      ],
      header: { total_amount: 84 },
      shown: { items: [['Coffee', 2, 42, 84]], kitchen: [[2, '+ Extra shot\nNO Milk\nVery hot']] },
      moved: { Coffee: -2, 'Espresso shot': -2 },
    },
    {
      name: 'of a combo and a quoted text, which are no products',
      // The combo's row carries all the money, and its parts follow at price 0, so that they leave
      // the shelf without being charged twice: 3 × 70 + 150 = 360. For the kitchen the combo stays
      // one row with its parts in the note.
      lines: () => [
        {
          productId: shop.lunch,
          comboId: shop.lunch,
          name: 'Lunch deal',
          price: 70,
          quantity: 3,
          comboSelections: [
            { productId: shop.cola, productName: 'Cola', groupName: 'Drink' },
            { productId: shop.bread, productName: 'Brown bread', groupName: 'Side' },
          ],
        },
        { productId: 'quote-1', quoteId: 'quote', name: 'Delivery to Graaff-Reinet', price: 150 },
      ],
      header: { total_amount: 360 },
      shown: {
        items: [
          ['Lunch deal', 3, 70, 210],
          ['Cola', 3, 0, 0],
          ['Brown bread', 3, 0, 0],
          ['Delivery to Graaff-Reinet', 1, 150, 150],
        ],
        kitchen: [
          [3, 'Lunch deal\n+ Cola\n+ Brown bread'],
          [1, 'Delivery to Graaff-Reinet'],
        ],
      },
      moved: { Cola: -3, 'Brown bread': -3 },
    },
    {
      name: 'by weight',
      // 389.90 × 0.235 = 91.6265, rounded to 91.63 before VAT is taken from it.
      lines: () => [{ productId: shop.biltong, name: 'Biltong', price: 389.9, quantity: 0.235 }],
      header: { total_amount: 91.63, subtotal: 79.68, tax_amount: 11.95 },
      shown: { items: [['Biltong', 0.235, 389.9, 91.63]] },
      moved: { Biltong: -0.235 },
    },
    {
      name: 'in exchange for goods that the refund has taken back',
      // The negative line lowers what is due, 50 - 35 = 15, and its VAT with it. It must neither
      // reach the kitchen nor move coffee, which the refund has already dealt with.
      lines: () => [
        { price: 50 },
        { productId: shop.coffee, name: '↩ REFUND: Coffee', price: -35, refundRef: 'KD-7 → RF-1' },
      ],
      header: { total_amount: 15, subtotal: 13.04, tax_amount: 1.96 },
      shown: { kitchen: [[1, null]] },
      moved: { Cola: -1 },
    },
    {
      name: 'of which the kitchen knows a part',
      // The kitchen gets the 3 - 2 = 1 that it hasn't heard of, while all three are paid for and
      // leave the shelf.
      lines: () => [{ price: 20, quantity: 3, sentQuantity: 2 }],
      header: { total_amount: 60 },
      shown: { kitchen: [[1, null]] },
      moved: { Cola: -3 },
    },
  ]
  it.each(kinds)('$name', async ({ lines, options, header, shown: expected, moved }) => {
    const { rows } = sell(lines(), options?.())
    expect(shown(rows)).toMatchObject(expected)
    const stored = await store(rows)
    expect(stored.header).toMatchObject({ ...header, order_status: 'completed', is_sandbox: false })
    expect(stored.moved).toEqual(moved)
  })
})

it('waits offline with the very rows that the direct road may have begun to write', () => {
  const { snapshot, rows } = sell(
    [
      {
        productId: shop.phone,
        name: 'Phone',
        price: 4999,
        selectedUnitIds: ['unit'],
        trackingMode: 'serial',
      },
    ],
    {
      snapshot: {
        selectedPatron: { id: 'patron', name: 'Lerato Mokoena' },
        loyaltySettings: { program_type: 'points_per_rand', points_per_dollar: 0.1 } as never,
      },
    },
  )
  const queuedAt = new Date('2027-01-01T08:00:00Z')
  const record = offlineSaleRecord(rows, snapshot, { orderNumber: 'KD-OFF001', queuedAt })
  // The sale keeps its rows except for the order number and the time of queueing. Points are cut
  // to whole ones: 4999 × 0.1 = 499.9 gives 499.
  expect(record).toMatchObject({
    ...rows,
    sale: { ...rows.sale, order_number: 'KD-OFF001', created_at: queuedAt.toISOString() },
    stock_unit_ids: ['unit'],
    loyalty: { patron_id: 'patron', points_to_award: 499, description: 'Offline sale KD-OFF001' },
    kitchen_ticket: { saleId: snapshot.clientSaleId, items: [{ productName: 'Phone' }] },
  })
  // Through JSON and back, as a stored record would be. `toBe` asks for the same object: a record
  // of the present form is handed back as it is, not rebuilt.
  const stored = JSON.parse(JSON.stringify({ ...record, status: 'queued' }))
  expect(readOfflineSale(stored)).toBe(stored)

  // The settings above don't mention `is_enabled` and still earn points; an explicit false stops
  // them.
  const isOff = { ...snapshot, loyaltySettings: { ...snapshot.loyaltySettings!, is_enabled: false } }
  expect(offlineSaleRecord(rows, isOff, { orderNumber: 'KD-OFF002', queuedAt }).loyalty).toBeNull()
})

it('reads a sale that an older till left in the queue', async () => {
  // This form has no product names on its items and no payment rows. The receipt holds two names
  // for three items, as the Cola inside the combo isn't on it.
  const old = {
    id: 'pos_1_old',
    client_sale_id: 'pos_1_old',
    attempts: 5,
    sale: {
      branch_id: shop.branch,
      client_sale_id: 'pos_1_old',
      payment_method: 'card',
      total_amount: 220,
      order_status: 'completed',
    },
    sale_items: [
      { product_id: shop.lunch, combo_id: shop.lunch, quantity: 1, unit_price: 70, subtotal: 70 },
      { product_id: shop.cola, combo_id: shop.lunch, quantity: 1, unit_price: 0, subtotal: 0 },
      { product_id: 'quote-1', combo_id: null, quantity: 1, unit_price: 150, subtotal: 150, modifiers: [] },
    ],
    receipt_items: [{ name: 'Lunch deal' }, { name: 'Delivery' }],
    order_items: [{ product_id: 'quote-1', quantity: 1, unit_price: 150, subtotal: 150, status: 'pending' }],
    discount: null,
    tip: null,
  }
  // The status has to go back to pending, or stock would not wait for the completion in `store`.
  const record = readOfflineSale(old)
  expect(record).toMatchObject({ id: 'pos_1_old', attempts: 5, sale: { order_status: 'pending' } })
  const { saleId, moved } = await store(record)
  expect(moved).toEqual({ Cola: -1 })
  const { rows } = await db.query(
    'select product_name from sale_items where sale_id = $1 order by created_at',
    [saleId],
  )
  // Delivery must land on the third item, not on the combo's Cola, although it is second on the
  // receipt.
  expect(rows.map((row) => row.product_name)).toEqual(['Lunch deal', 'Cola', 'Delivery'])
  expect(await value(db, 'select amount from pos_payments where sale_id = $1', saleId)).toBe(220)
})

/** Mulberry32: a seed gives the same carts again. */
function randomFrom(seed: number) {
  let state = seed
  return () => {
    // `| 0` and `Math.imul` keep the arithmetic within 32 bits. Plain sums and products would
    // outgrow what a number holds exactly, and the sequence would be another.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // Made unsigned and divided by 2 ** 32, the result is at least 0 and below 1, so `upTo(4)`
    // gives 0 to 3 and never runs past a list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/**
 * Zero or text that is no number counts as no seed. The seed stands in the name of the suite, so
 * that a failed run can be repeated with it.
 */
const seed = Number(process.env.SEED) || Math.floor(Math.random() * 2 ** 31)

describe(`random carts (SEED=${seed})`, () => {
  // Both tests draw from this one sequence. The second run alone gets other carts than after the
  // first, even with the same seed.
  const random = randomFrom(seed)
  const upTo = (limit: number) => Math.floor(random() * limit)

  function randomLine(): Partial<NewCartLine> {
    const price = (1 + upTo(50_000)) / 100
    const [productId, vatType] = [
      [shop.cola, 'standard'],
      [shop.coffee, null],
      [shop.bread, 'zero'],
      [shop.biltong, 'exempt'],
    ][upTo(4)]!
    // One in five lines is a refund, one a pack of 2 to 31, one a weight from 0.001 to 3; the rest
    // are plain. Prices run from 0.01 to 500.
    const kind = upTo(5)
    return {
      productId: productId!,
      vatType,
      price: kind === 0 ? -price : price,
      refundRef: kind === 0 ? 'A → B' : undefined,
      stockMultiplier: kind === 1 ? 2 + upTo(30) : undefined,
      quantity: kind === 2 ? (1 + upTo(3000)) / 1000 : 1 + upTo(9),
    }
  }

  function randomSale() {
    const lines = Array.from({ length: 1 + upTo(30) }, randomLine)
    const discount = upTo(3) === 0 ? upTo(100_000) / 100 : 0
    const paysInParts = upTo(3) === 0
    // Sold once to learn what is due, then again with the same lines, divided between cash and
    // card. Where nothing is due there is nothing to divide.
    const whole = sell(lines, { discount })
    const due = whole.rows.sale.total_amount!
    if (!paysInParts || due <= 0) return whole
    const splitCash = Number((due * random()).toFixed(2))
    return sell(lines, { discount, splitCash, splitCard: Number((due - splitCash).toFixed(2)) })
  }

  // Whole cents can be added and compared exactly, which fractions of rand can't.
  const cents = (amount: number | null | undefined) => Math.round(Number(amount) * 100)
  const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)

  it('agree in lines, discount, VAT and payments, to the cent', () => {
    for (let count = 0; count < 2000; count++) {
      const { rows, snapshot } = randomSale()
      const { sale } = rows
      const goods = sum(rows.sale_items.map((item) => cents(item.subtotal)))
      const due = goods - cents(sale.discount_amount)
      expect(cents(sale.total_amount)).toBe(due)
      expect(cents(sale.subtotal) + cents(sale.tax_amount)).toBe(due)
      expect(sum(rows.pos_payments.map((part) => cents(part.amount)))).toBe(due)
      expect(cents(rows.discount?.discount_value ?? 0)).toBe(cents(sale.discount_amount))

      // VAT again, from the law's side: 15/115 of what was paid for standard-rated goods.
      const positive = sum(rows.sale_items.map((item) => Math.max(cents(item.subtotal), 0)))
      // The discount is spread over the goods sold and leaves refunded lines whole: 10 off 100
      // keeps 0.9 of each positive line.
      const kept = positive > 0 ? 1 - cents(sale.discount_amount) / positive : 1
      // Items and cart lines share an index because random carts hold no combos, whose parts would
      // add rows.
      const taxed = snapshot.cart.map((line, at) => {
        const amount = cents(rows.sale_items[at]!.subtotal)
        return line.vatType === 'zero' || line.vatType === 'exempt' ? 0 : amount > 0 ? amount * kept : amount
      })
      // In cents, and wider with each line, as amounts are rounded line by line: 30 lines may be
      // off by less than 5.2.
      const tolerance = 1 + 0.14 * snapshot.cart.length
      expect(Math.abs(cents(sale.tax_amount) - (sum(taxed) * 15) / 115)).toBeLessThan(tolerance)
    }
  })

  it('are stored as they were sent, and take from the shelf what was sold', async () => {
    for (let count = 0; count < 15; count++) {
      const { rows, snapshot } = randomSale()
      const { header, moved } = await store(rows)
      const { subtotal, tax_amount, total_amount, discount_amount } = rows.sale
      expect(header).toMatchObject({ subtotal, tax_amount, total_amount, discount_amount })
      const sold = snapshot.cart.filter((line) => !line.refundRef)
      // Packs count in single units. The shelf isn't refilled between carts, and one line can take
      // up to 9 × 31 = 279, so stock has to be able to fall below zero for this sum to hold.
      const units = sum(sold.map((line) => line.quantity * (line.stockMultiplier ?? 1)))
      expect(sum(Object.values(moved as Record<string, number>))).toBeCloseTo(-units, 6)
    }
  })
})
