/*
 * Tests what a kiosk may ask of the backend: ordering, greeting a member and checking a price.
 * Requests go through a client with a trusted device identity, and rows are written or aged
 * directly in the database where no action would do it. One backend serves all tests, while each
 * test gets a new shop and kiosk. The kiosk's requests go through atKiosk, and shop.ask plays the
 * till that sees and recalls its orders.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { ActionFields } from '../../../../src/device/terminalProxy'
import { type Backend, clientFor, newTenant, startTestBackend, trustDevice } from '../../../testing'
import { asker, openShop, type Shop } from '../fixtures'

let backend: Backend
let shop: Shop
/**
 * Asks under the kiosk's identity, as shop.ask does for the shop's till.
 */
let atKiosk: Shop['ask']

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// A new shop for each test keeps held orders, options and products of one test out of the lists
// that another compares whole.
beforeEach(async () => {
  shop = await openShop(backend)
  const [kiosk] = await rowsOf<{ id: string }>(
    `insert into terminals (branch_id, terminal_code, kind) values ($1, 'KIOSK-1', 'kiosk') returning id`,
    [shop.tenant.branchId],
  )
  // The identity is bound to the terminal row made above, whose kind is 'kiosk'; the actions are
  // then called as that device.
  const identity = await trustDevice(backend, { ...shop.tenant, terminalId: kiosk!.id })
  atKiosk = asker(shop.client, { terminalAuth: identity })
})

const rowsOf = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Adds a product and puts it on sale in the shop's branch. With a branchPrice of null the branch
 * row is still written, and the product sells at its retail_incl: the flat white starts from 42,
 * while the muffin costs 27 instead of 25. The given columns come last and may replace the
 * defaults.
 */
async function addProduct(name: string, columns: Record<string, unknown>, branchPrice: number | null = null) {
  const row = { customer_id: shop.tenant.id, name, sku: name, ...columns }
  // Keys and values of the row come in the same order, so the placeholders fit: four columns give
  // $1 to $4. The column names go into the SQL as they are and have to be real ones.
  const places = Object.keys(row).map((_, at) => `$${at + 1}`)
  const [product] = await rowsOf<{ id: string }>(
    `insert into products (${Object.keys(row)}) values (${places}) returning id`,
    Object.values(row),
  )
  await rowsOf('insert into branch_products (branch_id, product_id, price) values ($1, $2, $3)', [
    shop.tenant.branchId,
    product!.id,
    branchPrice,
  ])
  return product!.id
}

describe('an order at a kiosk', () => {
  let flatWhite: string
  let muffin: string
  let oat: string
  let nuts: string

  // Sets up a coffee that needs exactly one milk and a muffin that has no modifiers. Both choices
  // exist so that the tests can break the rule from either side, with too few or too many.
  beforeEach(async () => {
    flatWhite = await addProduct('Flat white', { retail_incl: 42, removable_ingredients: ['Foam'] })
    muffin = await addProduct('Muffin', { retail_incl: 25 }, 27)
    const [milk] = await rowsOf<{ id: string }>(
      `insert into modifier_groups (tenant_id, name, is_required, min_select, max_select)
       values ($1, 'Milk', true, 1, 1) returning id`,
      [shop.tenant.id],
    )
    const items = await rowsOf<{ id: string }>(
      `insert into modifier_items (group_id, name, price_adjustment) values ($1, 'Oat', 5), ($1, 'Nut', 9) returning id`,
      [milk!.id],
    )
    oat = items[0]!.id
    nuts = items[1]!.id
    await rowsOf('insert into product_modifier_groups (product_id, modifier_group_id) values ($1, $2)', [
      flatWhite,
      milk!.id,
    ])
    // This branch asks more for it than head office does.
    await rowsOf(
      'insert into branch_modifier_items (branch_id, modifier_item_id, price_adjustment_override) values ($1, $2, 8)',
      [shop.tenant.branchId, oat],
    )
  })

  // Taken from the action's own field type, so that a changed request shape fails in type checking
  // here too.
  type Goods = ActionFields<'order_at_kiosk'>['goods'][number]
  const goods = (productId: string, more: Partial<Goods> = {}): Goods => ({
    productId,
    quantity: 1,
    modifiers: [],
    removedIngredients: [],
    ...more,
  })
  // A coffee that is valid as it stands, with one oat milk. Passing modifiers replaces the oat
  // instead of adding to it.
  const coffee = (more: Partial<Goods> = {}) =>
    goods(flatWhite, { modifiers: [{ id: oat, quantity: 1 }], ...more })
  // Each call makes a new id unless more carries one; giving the same id twice is how a repeated
  // request is played.
  const order = (lines: Goods[], more = {}) =>
    atKiosk('order_at_kiosk', {
      id: randomUUID(),
      customerName: 'Thandi',
      orderType: 'takeaway',
      goods: lines,
      ...more,
    })
  // What the till gets to see, not the raw table, so the filter on old vouchers is tested along
  // with it.
  const onTill = async () => (await shop.ask('fetch_tenant_table', { table: 'held_orders' })).rows

  it("is billed at the branch's prices, whatever the kiosk says, and one voucher however often it asks", async () => {
    const id = randomUUID()
    // The price and the name are not part of a line's type. They are sent to show that neither
    // reaches the voucher.
    const lines = [
      { ...coffee({ removedIngredients: ['Foam'], note: 'No nuts' }), price: 1, name: 'Water' },
      goods(muffin, { quantity: 2 }),
    ]
    const first = await order(lines, { id })
    // The coffee costs 42 plus the branch's 8 for oat, so 50; head office's 5 would give 47. The
    // muffin's price of 27 is for one piece, although two are ordered. The code's pattern leaves
    // out I, O, 0 and 1.
    expect(first.voucher).toMatchObject({
      id,
      code: expect.stringMatching(/^[A-HJ-NP-Z2-9]{8}$/),
      lines: [
        {
          name: 'Flat white',
          price: 50,
          modifiers: [{ name: 'Oat', groupName: 'Milk', priceAdjustment: 8 }],
          removedIngredients: ['Foam'],
          specialNote: 'No nuts',
        },
        { name: 'Muffin', price: 27, quantity: 2 },
      ],
    })
    // Other goods under the same id still give the first voucher, because the stored order is
    // looked up before anything is priced.
    expect(await order([goods(muffin)], { id })).toEqual(first)
    const { voucher } = first
    expect(await onTill()).toMatchObject([
      { id, customer_name: 'Thandi', source: 'kiosk', voucher_code: voucher.code, cart_data: voucher.lines },
    ])
  })

  it('takes only what stands on its menu, as it is offered there', async () => {
    const mince = await addProduct('Mince', { retail_incl: 120, sold_unit: 'kg' })
    const phone = await addProduct('Phone', { retail_incl: 900, tracking_mode: 'serial' })
    const hidden = await addProduct('Staff meal', { retail_incl: 10 })
    await rowsOf('update branch_products set is_kiosk_visible = false where product_id = $1', [hidden])
    const [cooking] = await rowsOf<{ id: string }>(
      `insert into department_groups (tenant_id, name, show_on_pos) values ($1, 'Ingredients', false) returning id`,
      [shop.tenant.id],
    )
    const patty = await addProduct('Raw patty', { retail_incl: 10, department_group_id: cooking!.id })
    const foreign = await newTenant(backend)
    const [strange] = await rowsOf<{ id: string }>(
      `insert into products (customer_id, name, sku) values ($1, 'Strange', 'S') returning id`,
      [foreign.id],
    )
    // Each key names what is wrong with its line and is passed to expect, so a failure says which
    // case it was.
    const refused: Record<string, Goods> = {
      'weighed goods': goods(mince),
      'numbered goods': goods(phone),
      'a hidden product': goods(hidden),
      'what the kitchen cooks with': goods(patty),
      "another company's product": goods(strange!.id),
      'a coffee without its milk': goods(flatWhite),
      'two kinds of milk': coffee({
        modifiers: [
          { id: oat, quantity: 1 },
          { id: nuts, quantity: 1 },
        ],
      }),
      'the same milk twice': coffee({
        modifiers: [
          { id: oat, quantity: 1 },
          { id: oat, quantity: 1 },
        ],
      }),
      'a muffin with milk': goods(muffin, { modifiers: [{ id: oat, quantity: 1 }] }),
      'a coffee without what it never had': coffee({ removedIngredients: ['Nuts'] }),
    }
    // The lines are sent one at a time, so that each has to be refused for itself and not because
    // of a neighbour.
    for (const [what, line] of Object.entries(refused)) {
      expect(await order([line]), what).toMatchObject({ ok: false, code: 'CHANGED' })
    }
    expect(await onTill()).toEqual([])

    // The menu must agree with the refusals above: what can't be ordered isn't listed either. The
    // milk rules concern the choice, so the flat white stays on it.
    const menu = await atKiosk('fetch_pos_catalog', {})
    expect(menu.products.map(({ name }) => name).sort()).toEqual(['Flat white', 'Muffin'])
    await rowsOf('update department_groups set show_on_pos = true where id = $1', [cooking!.id])
    // Only the group was changed, not the patty, and yet the known version is out of date. Though
    // onlyChanges is asked for, the reply holds all three products.
    const later = await atKiosk('fetch_pos_catalog', { knownVersion: menu.version, onlyChanges: true })
    expect(later.products.map(({ name }) => name).sort()).toEqual(['Flat white', 'Muffin', 'Raw patty'])
  })

  it('lasts a quarter of an hour, can be paid until its night is over, and leaves the list by itself', async () => {
    const { voucher } = await order([goods(muffin)])
    const recall = (at: string) => shop.ask('recall_held_order', { id: voucher.id, recalledAt: at })
    const [stored] = await rowsOf<{ lasts: string }>(
      'select (voucher_expires_at - held_at)::text as lasts from held_orders where id = $1',
      [voucher.id],
    )
    expect(stored!.lasts).toBe('00:15:00')
    // Puts the voucher's end one second into the past and moves held_at back by whole days, so the
    // two limits can be tested apart.
    const age = (days: number) =>
      rowsOf(
        "update held_orders set voucher_expires_at = now() - interval '1 second', held_at = now() - $2 * interval '1 day' where id = $1",
        [voucher.id, days],
      )
    // The quarter of an hour is over but the order is from now, so the till still lists it.
    await age(0)
    expect(await onTill()).toEqual([expect.objectContaining({ id: voucher.id })])
    // Held a day ago, it is off the list and can't be recalled, though no row was deleted here.
    await age(1)
    expect(await onTill()).toEqual([])
    expect(await recall('2026-12-01T08:00:00.000001Z')).toMatchObject({ code: 'NOT_HELD' })

    // The first order is too old by now, so taking needs a new one. The two times differ by one
    // microsecond, which a JavaScript Date can't hold; the second recall has to be seen as another
    // one and is told TAKEN.
    const next = await order([goods(muffin)])
    const take = (at: string) => shop.ask('recall_held_order', { id: next.voucher.id, recalledAt: at })
    expect(await take('2026-12-01T08:00:00.000001Z')).toMatchObject({ ok: true })
    expect(await take('2026-12-01T08:00:00.000002Z')).toMatchObject({ code: 'TAKEN' })
  })
})

// Anna belongs to this shop and Ben to another company, so Ben's full and correct number must find
// nobody here.
it('greets a member who says his whole number by his first name, and nobody who guesses', async () => {
  const stranger = await newTenant(backend)
  await rowsOf(
    `insert into patrons (customer_id, name, phone_number) values
       ($1, 'Anna Botha', '082 555 0101'), ($2, 'Ben Dube', '+27825550102')`,
    [shop.tenant.id, stranger.id],
  )
  const greet = (phone: string) => atKiosk('greet_member', { phone })
  // She is stored as 082 555 0101 and asked for as +27 82 555 0101: both ways of writing mean the
  // same number. The reply holds her first name and id, nothing else.
  expect((await greet('+27 82 555 0101')).member).toEqual({ id: expect.any(String), firstName: 'Anna' })
  // Ben's number, the mere end of Anna's and four near misses get the same empty answer, so it
  // doesn't tell why nobody was found.
  for (const phone of ['0825550102', '5550101', '0835550101', '0825550100', '0825550103', '0825550104']) {
    expect(await greet(phone)).toMatchObject({ ok: true, member: null })
  }
  // This is Anna's right number, but after six misses it is refused as well. The limit has to come
  // before the match, or a guesser would still learn of a hit.
  expect(await greet('0825550101')).toMatchObject({ ok: false, error: expect.stringContaining('Too many') })
})

describe('a price check', () => {
  const check = (barcode: string) => atKiosk('check_price', { barcode })
  // With a branchId of null the option is set for the whole company, otherwise for that branch.
  const allow = (branchId: string | null, enabled: boolean) =>
    rowsOf(
      `insert into company_options (tenant_id, branch_id, option_key, enabled) values ($1, $2, 'scan.lookup_terminals', $3)`,
      [shop.tenant.id, branchId, enabled],
    )

  it('says what the till would charge and what the branch has, for its own company', async () => {
    await allow(null, true)
    const cola = await addProduct('Cola can', { retail_incl: 15, barcode: '600100' }, 16.5)
    await rowsOf('insert into branch_stock (branch_id, product_id, quantity) values ($1, $2, 7)', [
      shop.tenant.branchId,
      cola,
    ])
    await rowsOf(
      `insert into product_barcodes (product_id, barcode, pack_qty, label) values ($1, '600106', 6, 'Six-pack')`,
      [cola],
    )
    await rowsOf(
      `insert into product_variants (product_id, variant_name, sku, barcode, price_adjustment) values ($1, 'Large', 'L', '600101', 4)`,
      [cola],
    )
    await rowsOf(`insert into product_barcodes (product_id, barcode) values ($1, '600200')`, [shop.bread])
    // The branch price of 16.5 stands here, not the retail 15, and 7 is the stock of the branch.
    const found = {
      name: 'Cola can',
      sku: 'Cola can',
      price: 16.5,
      stock: 7,
      soldUnit: 'each',
      packQty: 1,
      label: null,
      imageUrl: null,
    }
    expect((await check(' 600 100 ')).product).toEqual(found)
    // A pack's barcode leads to the same product and changes only packQty and label; the price
    // remains that of a single can.
    expect((await check('600106')).product).toEqual({ ...found, packQty: 6, label: 'Six-pack' })
    // The variant's 4 is added to the branch price: 16.5 + 4 = 20.5.
    expect((await check('600101')).product).toMatchObject({ name: 'Cola can (Large)', price: 20.5 })
    // The branch has it in its store-room, and doesn't sell it.
    expect((await check('600200')).product).toMatchObject({ name: 'Brown bread', price: null, stock: 10 })
    expect((await check('600999')).product).toBeNull()

    const neighbour = await newTenant(backend)
    const theirs = asker(await clientFor(backend), { terminalAuth: await trustDevice(backend, neighbour) })
    await rowsOf(
      `insert into company_options (tenant_id, option_key, enabled) values ($1, 'scan.lookup_terminals', true)`,
      [neighbour.id],
    )
    // The neighbour has the option on, so the null product comes from the company boundary and not
    // from a disabled check.
    expect(await theirs('check_price', { barcode: '600100' })).toMatchObject({
      isEnabled: true,
      product: null,
    })
  })

  // Goes from no option at all, which means off, to on for the company, and then to off for the
  // branch, which wins over the company. An empty barcode finds nothing but still reports whether
  // the check is enabled.
  it('is there where the company or the branch wants it', async () => {
    await addProduct('Cola can', { retail_incl: 15, barcode: '600100' })
    expect(await check('600100')).toMatchObject({ isEnabled: false, product: null })
    await allow(null, true)
    expect(await check('')).toMatchObject({ isEnabled: true, product: null })
    await allow(shop.tenant.branchId, false)
    expect(await check('600100')).toMatchObject({ isEnabled: false, product: null })
  })
})
