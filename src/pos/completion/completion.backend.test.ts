/*
 * Takes payments at a till against a running test backend and checks the rows, receipts, slips and
 * toasts that come of them. `openTill` makes a fresh shop and till on one of three roads, `pay`
 * accepts and settles a sale, and `stored` reads back what the database made of it. Client, shop
 * and till are shared variables that `openTill` sets anew, so a test calls it, or a helper that
 * does, before it sells. The table of kinds runs on each road; the tests after it deal with lost
 * answers, restarts, full storage, split bills and loyalty.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { rememberWhoSetsUp } from '@/frame/onboarding/whoSetsUp'
import type { NewCartLine } from '@/sale/cart/cartLine'
import type { ReceiptData } from '@/sale/receiptData'
import type { SelectedPatron, TillAppWallet, TillPatronAccount } from '@/sale/saleSnapshot'
import { splitInto } from '@/sale/splitSale'
import type { PaymentChoice } from '@/sale/tender'
import { newDevice, signInTerminal } from '@/testing/device'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
  takeWallets,
  trustDevice,
} from '../../../backend/testing'
import { clearPatron } from '../till/selling/saleOperations'
import { testTill } from '../till/testTill'
import type { SaleSlice, Till } from '../till/till'

let client: Client
const receipts: ReceiptData[] = []
const slips: object[] = []
const toasts: string[] = []

vi.mock('../till/fullscreen', () => ({ exitTillFullscreen: async () => {} }))
vi.mock('@/core/backendClient', () => ({
  // A getter, because `vi.mock` is hoisted above the imports while `client` is assigned in
  // `beforeAll` and again by `openTill`. A plain property would read it too early, or keep the
  // client of an earlier test.
  get backendClient() {
    return client
  },
  get BACKEND_URL() {
    return backend.url
  },
  get BACKEND_ANON_KEY() {
    return backend.anonKey
  },
}))
// `notify` is called both as a function and by its methods, so one function serves as all of them.
// The list keeps the order of the texts but not whether one was an error or a success.
vi.mock('@/ui/layers/toast', () => {
  const say = (text: string) => void toasts.push(text)
  return { notify: Object.assign(say, { error: say, warning: say, success: say, info: say, dismiss() {} }) }
})
vi.mock('@/printing/receipts/printReceipt', () => ({
  printReceipt: async (receipt: ReceiptData) => void receipts.push(receipt),
}))
vi.mock('@/printing/slips/walletSlip', () => ({
  printWalletApprovalSlip: async (slip: object) => void slips.push(slip),
}))

/**
 * Tests cut the till off by setting `onLine` here. The backend keeps running meanwhile, so what is
 * checked is how the till behaves when it believes itself offline.
 */
const line = newDevice()
let backend: Backend
/**
 * `typeof import` is erased and loads nothing. The modules themselves are imported in `beforeAll`,
 * once the browser globals they may look for are in place.
 */
let acceptPayment: typeof import('./submitPayment').acceptPayment
let settleSale: typeof import('./settleSale').settleSale
let resumePayment: typeof import('./paymentUnderWay').resumePayment
let offlineStorage: typeof import('@/core/offline/offlineStorage').offlineStorage
let drainAll: typeof import('@/terminal/queue/drainAll').drainAll
let listPendingItems: typeof import('@/terminal/queue/queueRepair').listPendingItems

beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', href: 'http://till/', hostname: 'till' })
  // The shorthand `location` takes the global stubbed just before, so the two stubs can't change
  // places.
  vi.stubGlobal('window', { location, fetch, addEventListener() {}, dispatchEvent() {} })
  client = await clientFor(backend)
  ;({ acceptPayment } = await import('./submitPayment'))
  ;({ settleSale } = await import('./settleSale'))
  ;({ resumePayment } = await import('./paymentUnderWay'))
  ;({ offlineStorage } = await import('@/core/offline/offlineStorage'))
  ;({ drainAll } = await import('@/terminal/queue/drainAll'))
  ;({ listPendingItems } = await import('@/terminal/queue/queueRepair'))
})
afterAll(() => backend.close())

/**
 * Gives the first row alone and ignores others. The `!` hides that a statement without rows gives
 * undefined, which is why an update run through here needs a `returning` clause.
 */
const one = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows[0]!

/**
 * Table and column names go into the text as they are, and only the values travel as parameters.
 * The table must have an `id` column, since that is what comes back.
 */
async function insert(table: string, row: Record<string, unknown>): Promise<string> {
  const columns = Object.keys(row)
  // Placeholders count from 1: two columns give `$1,$2`, as an array in a template string is
  // joined by commas. `Object.values` has the same order as `Object.keys`, so each value meets its
  // own column.
  const places = columns.map((_, at) => `$${at + 1}`)
  const { id } = await one<{ id: string }>(
    `insert into ${table} (${columns}) values (${places}) returning id`,
    ...Object.values(row),
  )
  return id
}

interface Shop {
  tenant: Tenant
  bread: string
  cola: string
  phone: string
  unit: string
  extraShot: string
  lunch: string
  patron: SelectedPatron
  account: TillPatronAccount
  wallet: TillAppWallet
}

/** A hundred of everything, and a member with R500 to spend on account and R400 in his app. */
async function openShop(): Promise<Shop> {
  // Every shop is a new tenant in the one database, so order numbers, stock and balances start
  // afresh without anything being deleted between tests.
  const tenant = await newTenant(backend)
  const { id: customer_id, branchId: branch_id } = tenant
  const product = async (name: string, vat_type = 'standard') => {
    const product_id = await insert('products', { customer_id, name, sku: name, vat_type })
    // The 100 is the mark `stored` measures from: it reports quantity less 100 and leaves out
    // products still at 100. Change one and the other must follow.
    await insert('branch_stock', { branch_id, product_id, quantity: 100 })
    return product_id
  }
  const phone = await product('Phone')
  const group_id = await insert('modifier_groups', { tenant_id: customer_id, name: 'Extras' })
  // The digits are drawn at random because the shops of earlier tests remain in the same database.
  const member = { name: 'Lerato Mokoena', phone_number: `+2782${Math.random().toString().slice(2, 9)}` }
  await insert('loyalty_settings', { customer_id })
  const patron_id = await insert('patrons', { customer_id, ...member })
  // The balance of an account is what the member owes. With 500 owed and a limit of 1000 he can
  // spend 500 more, and a purchase of 120 brings the balance to 620.
  const account = await insert('patron_accounts', {
    customer_id,
    patron_id,
    balance: 500,
    credit_limit: 1000,
  })
  await takeWallets(backend, tenant)
  // The wallet hangs on the app profile, not on the patron: `patron_id` of `patron_wallets` takes
  // the profile's id, whereas the account above takes the patron's own.
  const profile = await insert('patron_app_profiles', { customer_id, patron_id, full_name: member.name })
  const wallet = await insert('patron_wallets', { customer_id, patron_id: profile })
  // The wallet row is inserted without a balance; the R400 comes from this top-up.
  await insert('patron_wallet_transactions', { wallet_id: wallet, amount: 400, transaction_type: 'topup' })
  return {
    tenant,
    bread: await product('Brown bread', 'zero'),
    cola: await product('Cola'),
    phone,
    unit: await insert('stock_units', { tenant_id: customer_id, product_id: phone, serial_number: 'SN-1' }),
    extraShot: await insert('modifier_items', { group_id, name: 'Extra shot' }),
    lunch: await insert('combos', { tenant_id: customer_id, name: 'Lunch deal', price: 65 }),
    patron: { id: patron_id, loyalty_points: 10, ...member },
    account: {
      id: account,
      account_number: '1',
      balance: 500,
      credit_limit: 1000,
      status: 'active',
      patronName: member.name,
    },
    wallet: { id: wallet, status: 'active', balance: 400, memberName: member.name, memberPhone: null },
  }
}

let shop: Shop
let till: Till

/** How the till stands with the backend. */
const ROADS = ['nobody signed in', 'a manager signed in', 'offline, then uploaded'] as const

/**
 * Leaves the till signed in, staffed and with an empty cart, on the road asked for. The shop comes
 * first because the client, the device's trust and the session are all made from its tenant.
 */
async function openTill(road: (typeof ROADS)[number]): Promise<void> {
  shop = await openShop()
  // Device storage outlives a test, so notes left by an earlier one are cleared before the new
  // till opens; otherwise `resumePayment` could find a payment that belongs to another shop.
  await offlineStorage.clear('till_notes')
  const { tenant } = shop
  localStorage.clear()
  client = await clientFor(backend, road === ROADS[1] ? tenant.people.branch_manager : undefined)
  const identity = await trustDevice(backend, tenant)
  signInTerminal(identity)
  // Without the device's trust the till has nothing but the manager's own sign-in to show the
  // backend, so this road really tests that way in. It must come after `signInTerminal`.
  if (road === ROADS[1]) localStorage.removeItem('terminal_device_trust')
  till = testTill({
    session: {
      terminal_id: tenant.terminalId,
      terminal_code: 'KD-T2',
      branch_id: tenant.branchId,
      customer_id: tenant.id,
    },
    branchData: { code: 'KD', name: 'Karoo Deli' } as never,
    loyaltySettings: { program_type: 'points_per_rand', points_per_dollar: 1 } as never,
    userId: road === ROADS[1] ? tenant.people.branch_manager.id : null,
  })
  const { id, fullName } = tenant.people.cashier
  till.change('staff', { activeWaiter: { id, full_name: fullName } })
  // Set on each opening, because the device object is shared and a test that stops halfway may
  // leave it offline.
  line.onLine = road !== ROADS[2]
}

beforeEach(() => {
  for (const method of ['info', 'warn', 'error'] as const) vi.spyOn(console, method).mockReturnValue()
  // The mocks hold on to these very arrays, so they are emptied in place and not replaced.
  for (const list of [receipts, slips, toasts]) list.length = 0
})

/**
 * Plays a payment that completes the sale, through to the backend, and returns the client sale id.
 * For a bill that leaves others open `acceptPayment` gives null, so those tests call it directly.
 */
async function pay(choice: PaymentChoice) {
  const accepted = await acceptPayment(till, choice)
  // Checked before `settleSale`: the till has to be free for the next customer while the sale is
  // still on its way.
  expect(till.cart.readCart().lines).toEqual([])
  await settleSale(till, accepted!)
  // A sale made offline is only queued so far. The line comes back and the queue is emptied here,
  // so that `stored` finds the sale on this road as on the others. Exactly one sale may go up.
  if (!line.onLine) {
    line.onLine = true
    expect(await drainAll()).toMatchObject({ sales: { synced: 1, failed: 0, needsReview: 0 }, problems: [] })
  }
  return accepted!.snapshot.clientSaleId
}

/** All that the backend made of a sale. */
const stored = (clientSaleId: string) =>
  one(
    `select order_status as status, payment_method as method, subtotal::float8 as net, tax_amount::float8 as vat,
       total_amount::float8 as total, discount_amount::float8 as discount, tip_amount::float8 as tip,
       (select jsonb_agg(jsonb_build_array(product_name, quantity, subtotal) order by subtotal desc, product_name)
        from sale_items where sale_id = s.id) as items,
       (select jsonb_agg(jsonb_build_array(payment_method, amount, tendered) order by payment_method)
        from pos_payments where sale_id = s.id) as paid,
       (select jsonb_agg(reason) from order_discounts where sale_id = s.id and reason = s.discount_reason) as reasons,
       (select jsonb_agg(m.name) from sale_modifiers m join sale_items i on i.id = sale_item_id
        where i.sale_id = s.id) as modifiers,
       (select jsonb_agg(jsonb_build_array(tip_type, tip_amount)) from waiter_tips where sale_id = s.id) as tips,
       (select jsonb_object_agg(p.name, b.quantity - 100) from branch_stock b join products p on p.id = product_id
        where b.branch_id = s.branch_id and b.quantity <> 100) as stock
     from sales s where client_sale_id = $1`,
    clientSaleId,
  )

interface Kind {
  name: string
  /**
   * A function, because the table is built while tests are collected, when no shop exists yet. It
   * is called after `openTill`, and so finds the ids of the current shop.
   */
  lines: () => Partial<NewCartLine>[]
  sale?: () => Partial<SaleSlice>
  discount?: number
  pay: PaymentChoice
  expected: Record<string, unknown>
  /** What it did beside the sale's own rows. */
  also?: (clientSaleId: string) => Promise<void>
  /**
   * Set for a payment the till refuses without a connection; the kind is then left out of the
   * offline road.
   */
  needsLine?: boolean
}

/**
 * `expected` names only the fields a kind is about, since it is compared by `toMatchObject`.
 * Fields not named go unchecked, so a new effect of a sale needs its own entry here.
 */
const KINDS: Kind[] = [
  {
    name: 'bread without VAT and a cola with it, discounted, with change',
    // The discount is spread over both lines before VAT. Goods come to 37.98 + 14.50 = 52.48, less
    // 5 is 47.48. The cola bears 5 × 14.50 / 52.48 = 1.38 of it, which leaves 13.12, and the 15%
    // VAT contained in that is 13.12 × 15 / 115 = 1.71. The bread is zero-rated and adds none.
    lines: () => [
      { productId: shop.bread, name: 'Brown bread', price: 18.99, vatType: 'zero', quantity: 2 },
      { name: 'Cola', price: 14.5 },
    ],
    discount: 5,
    pay: { paymentMethod: 'cash', cashTendered: 50 },
    expected: {
      ...{ method: 'cash', net: 45.77, vat: 1.71, total: 47.48, discount: 5, tip: 0 },
      paid: [['cash', 47.48, 50]],
      reasons: ['Damaged item'],
      stock: { 'Brown bread': -2, Cola: -1 },
    },
  },
  {
    name: 'on a card with a tip',
    // The tip stays out of the total and of the card's payment row: 92.5 is the sale, and the 7.5
    // stands beside it as a tip of its own.
    lines: () => [{ price: 92.5 }],
    pay: { paymentMethod: 'card', tipAmount: 7.5 },
    expected: { method: 'card', total: 92.5, tip: 7.5, paid: [['card', 92.5, null]], tips: [['card', 7.5]] },
  },
  {
    name: 'split between cash and card',
    lines: () => [{ price: 100.01 }],
    pay: { paymentMethod: 'cash', splitCash: 30, splitCard: 70.01 },
    expected: {
      method: 'split',
      total: 100.01,
      paid: [
        ['card', 70.01, null],
        ['cash', 30, 30],
      ],
    },
  },
  {
    name: 'with a voucher for a part of it',
    // The voucher takes 50 of 80, which leaves 30 in cash. The customer hands over 50, so the row
    // keeps 30 as the amount and 50 as tendered, and the change is 20.
    lines: () => [{ price: 80 }],
    pay: { paymentMethod: 'cash', cashTendered: 50, voucherAmount: 50 },
    expected: {
      method: 'split',
      paid: [
        ['cash', 30, 50],
        ['voucher', 50, null],
      ],
    },
  },
  {
    name: 'with a voucher for all of it',
    lines: () => [{ price: 80 }],
    pay: { paymentMethod: 'voucher', voucherAmount: 80 },
    expected: { method: 'voucher', paid: [['voucher', 80, null]] },
  },
  {
    name: 'on account',
    lines: () => [{ price: 120 }],
    sale: () => ({ selectedPatron: shop.patron, patronAccount: shop.account }),
    pay: { paymentMethod: 'account' },
    expected: { method: 'account', total: 120, paid: [['account', 120, null]] },
    also: async () => {
      const { balance } = await one('select balance from patron_accounts where id = $1', shop.account.id)
      expect(balance).toBe(620)
    },
  },
  {
    name: 'from the app wallet',
    lines: () => [{ price: 150 }],
    sale: () => ({ selectedPatron: shop.patron, patronWallet: shop.wallet }),
    pay: { paymentMethod: 'wallet' },
    expected: { method: 'wallet', total: 150, paid: [['wallet', 150, null]] },
    needsLine: true,
    also: async () => {
      expect(slips).toMatchObject([
        { copy: 'CUSTOMER COPY', amount: 150, balanceAfter: 250 },
        { copy: 'MERCHANT COPY' },
      ])
    },
  },
  {
    name: 'of packs, variants and a dish as the customer wants it',
    // Packs are stored in single units: 2 packs of 6 make quantity 12 at 120, and with the large
    // cola 13 leave the stock. The modifier's 7 is not added to the toast's 25, so the total is
    // 120 + 18.5 + 25 = 163.5. VAT is on the colas alone: 138.5 × 15 / 115 = 18.07.
    lines: () => [
      { name: 'Cola (6 Pack)', price: 60, quantity: 2, stockMultiplier: 6, unitId: 'pack' },
      { name: 'Cola Large', variantId: 'large', variantName: 'Large', variantAdjustment: 4, price: 18.5 },
      {
        productId: shop.bread,
        name: 'Toast',
        vatType: 'zero',
        price: 25,
        modifiers: [{ modifierItemId: shop.extraShot, name: 'Extra shot', priceAdjustment: 7 }],
      },
    ],
    pay: { paymentMethod: 'card' },
    expected: {
      total: 163.5,
      vat: 18.07,
      items: [
        ['Cola (6 Pack)', 12, 120],
        ['Toast', 1, 25],
        ['Cola Large', 1, 18.5],
      ],
      modifiers: ['Extra shot'],
      stock: { 'Brown bread': -1, Cola: -13 },
    },
  },
  {
    name: 'of a combo and a serialised phone, for a member who earns points',
    // The chosen cola is stored as a line of its own at 0, so that it leaves the stock while the
    // deal's 65 is charged once.
    lines: () => [
      {
        productId: shop.lunch,
        comboId: shop.lunch,
        name: 'Lunch deal',
        price: 65,
        comboSelections: [{ productId: shop.cola, productName: 'Cola' }],
      },
      {
        productId: shop.phone,
        name: 'Phone',
        price: 4999.99,
        trackingMode: 'serial',
        selectedUnitIds: [shop.unit],
        selectedUnitLabels: ['SN-1'],
      },
    ],
    sale: () => ({ selectedPatron: shop.patron }),
    pay: { paymentMethod: 'card' },
    expected: {
      total: 5064.99,
      items: [
        ['Phone', 1, 4999.99],
        ['Lunch deal', 1, 65],
        ['Cola', 1, 0],
      ],
      stock: { Cola: -1, Phone: -1 },
    },
    // One point per rand, cents dropped: 5064.99 earns 5064. The till's copy of the member says 10
    // points, but they don't show up in the sum, so the backend counts from its own figure. The
    // loyalty entry must also name the order number that was printed.
    also: async (clientSaleId) => {
      expect(
        await one(
          `select u.status, p.loyalty_points as points, t.description like '%ale ' || $2 || '%' as named
           from stock_units u join sales s on s.id = u.sale_id join patrons p on p.id = s.patron_id
           join loyalty_transactions t on t.sale_id = s.id where client_sale_id = $1`,
          clientSaleId,
          receipts[0]!.orderNumber,
        ),
      ).toEqual({ status: 'sold', points: 5064, named: true })
    },
  },
  {
    name: 'at the price level of the client',
    // The level's price of 9.99 replaces the 14.5 on the line: 3 × 9.99 = 29.97.
    lines: () => [{ name: 'Cola', price: 14.5, quantity: 3 }],
    sale: () => ({
      priceLevel: { id: 'staff', name: 'Staff', default_discount_percent: 0, prices: { [shop.cola]: 9.99 } },
    }),
    pay: { paymentMethod: 'card' },
    expected: { total: 29.97, vat: 3.91, items: [['Cola', 3, 29.97]] },
  },
]

describe.each(ROADS)('a sale reaches the backend to the cent: %s', (road) => {
  // Ten kinds on three roads, less the wallet offline, make 29 tests.
  const possible = KINDS.filter(({ needsLine }) => !needsLine || road !== ROADS[2])
  it.each(possible)('$name', async (kind) => {
    await openTill(road)
    for (const line of kind.lines()) {
      // The line is spread last, so a kind states only what differs from a plain cola. One that
      // forgets its price sells at 0.
      till.cart.addToCart({ productId: shop.cola, name: 'Cola', price: 0, ...line })
    }
    till.change('sale', kind.sale?.() ?? {})
    if (kind.discount) till.cart.setDiscountAmount(kind.discount, 'Damaged item')
    const clientSaleId = await pay(kind.pay)

    expect(await stored(clientSaleId)).toMatchObject({ status: 'completed', ...kind.expected })
    await kind.also?.(clientSaleId)
    expect(receipts).toHaveLength(1)
    // With an answer from the backend the receipt bears the backend's number, the first of a new
    // shop. Offline it bears the number the device gave itself, and keeps it although the sale is
    // uploaded later.
    expect(receipts[0]!.orderNumber).toMatch(road === ROADS[2] ? /^KD-OFF-T2001$/ : /-\d{8}-0001$/)
    // A second run finds nothing, so the sale left no entry in the queue that could be sent again.
    expect((await drainAll()).sales).toEqual({ synced: 0, failed: 0, needsReview: 0 })
  })
})

/** The next request for an action reaches the backend, and its answer is lost. */
function loseAnswerTo(action: string): void {
  // Only one answer is lost: the former `fetch` goes back in place before the error is thrown, so
  // a retry gets through. Other actions pass untouched until then.
  const request = globalThis.fetch
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // Awaited before anything is decided, so the backend has done its work by the time the till
    // sees a failure. Throwing earlier would test a request that never arrived, which is a
    // different case.
    const response = await request(...call)
    if (!String(call[1]?.body).includes(`"action":"${action}"`)) return response
    vi.stubGlobal('fetch', request)
    throw new TypeError('Failed to fetch')
  })
}

const cola = () => ({ productId: shop.cola, name: 'Cola', price: 14.5 })

it('prints a number of its own when no answer comes, and the sale stands once and is found by it', async () => {
  await openTill(ROADS[0])
  till.cart.addToCart(cola())
  loseAnswerTo('sync_sale')
  const id = await pay({ paymentMethod: 'cash', cashTendered: 20 })
  expect(toasts).toEqual([
    'Change R5.50',
    'Connection dropped — sale queued and receipt will print locally',
    'Sale queued for sync',
  ])
  expect(receipts).toMatchObject([{ orderNumber: 'KD-OFF-T2001', changeGiven: 5.5 }])
  // `pay` does not empty the queue here, as the line was never down. The sale goes up a second
  // time, yet the stock falls by 1 and not by 2.
  expect((await drainAll()).sales).toMatchObject({ synced: 1 })
  expect(await stored(id)).toMatchObject({ total: 14.5, stock: { Cola: -1 } })
  const notes = await one('select notes from sales where branch_id = $1', shop.tenant.branchId)
  expect(notes).toEqual({ notes: 'Offline ref: KD-OFF-T2001' })
})

it('dates a receipt by the backend when the clock of the device has jumped to tomorrow', async () => {
  await openTill(ROADS[0])
  till.cart.addToCart(cola())
  const day = 24 * 60 * 60 * 1000
  // The clock itself is not moved; the stored error of a day makes the device reckon wrongly
  // instead. Half a day of slack below tells the backend's time, about now, from a date one day
  // ahead.
  localStorage.setItem('tillora.clockError', String(-day))
  await pay({ paymentMethod: 'cash', cashTendered: 20 })
  expect(new Date(receipts[0]!.date).getTime()).toBeLessThan(Date.now() + day / 2)
})

// The count stands in two places, local storage and the offline store. Each is made to fail in
// turn, and the number must go on from the other without a repeat.
it('calls no two guests by one number, not after a power cut either', async () => {
  await openTill(ROADS[2])
  const { nextOfflineNumber } = await import('./offlineNumber')
  const { place } = till.read()
  const next = () => nextOfflineNumber(place, null)
  expect([await next(), await next()]).toEqual(['KD-OFF-T2001', 'KD-OFF-T2002'])
  // What stood in local storage had not been written down yet.
  localStorage.clear()
  expect(await next()).toBe('KD-OFF-T2003')
  // Now the offline store can't be written, and T2004 must come from local storage alone. Once it
  // works again the count goes on at T2005, so it has not fallen back to the older figure.
  const broken = vi.spyOn(offlineStorage, 'update').mockRejectedValue(new Error('QuotaExceededError'))
  expect(await next()).toBe('KD-OFF-T2004')
  broken.mockRestore()
  expect(await next()).toBe('KD-OFF-T2005')
})

it('holds a cart whose wallet charge got no answer, through a crash too, and charges it once', async () => {
  await openTill(ROADS[0])
  const opened = till
  till.cart.addToCart(cola())
  till.change('sale', { selectedPatron: shop.patron, patronWallet: shop.wallet })
  loseAnswerTo('charge_patron_wallet')
  await expect(acceptPayment(till, { paymentMethod: 'wallet' })).rejects.toThrow()
  till.cart.addToCart(cola())
  // The second cola is turned away, since the quantity is still 1. The money may have been taken
  // for exactly this cart, so it must not change until the charge is cleared up.
  expect(till.cart.readCart()).toMatchObject({ chargedTender: 'wallet', lines: [{ quantity: 1 }] })
  // It is no sale yet: in the sync centre somebody could only do harm with it.
  expect(await listPendingItems()).toEqual([])

  // The line may be gone by the next attempt, which says nothing about the first.
  line.onLine = false
  await expect(acceptPayment(till, { paymentMethod: 'wallet' })).rejects.toThrow('requires connectivity')
  line.onLine = true
  // Taking the member off the sale does nothing while the charge is open, because the retry needs
  // the same member.
  clearPatron(till)
  expect(till.read().sale.selectedPatron).toBe(shop.patron)

  // A new till with the same place but none of the old memory plays the restart. What it knows of
  // the payment comes from the device's storage.
  till = testTill(opened.read().place)
  // In another tab it still stands on the screen.
  const locks = { request: () => Promise.reject(new Error('Aborted')) }
  Object.assign(line, { locks })
  await resumePayment(till)
  expect(till.cart.readCart().lines).toEqual([])
  Object.assign(line, { locks: undefined })
  await resumePayment(till)
  till.change('sale', { patronWallet: shop.wallet })
  const id = await pay({ paymentMethod: 'wallet' })
  expect(await stored(id)).toMatchObject({ method: 'wallet', total: 14.5 })
  // Both copies show 400 − 14.5 = 385.5. A second charge would have left 371.
  expect(slips).toMatchObject([{ balanceAfter: 385.5 }, { balanceAfter: 385.5 }])
})

it('leaves the cart free when the wallet is refused, and when the device can keep no sale', async () => {
  await openTill(ROADS[0])
  // 40 colas cost 580, more than the R400 in the wallet. A clear refusal, unlike a lost answer,
  // means no money moved, so the cart is released.
  till.cart.addToCart({ ...cola(), quantity: 40 })
  till.change('sale', { selectedPatron: shop.patron, patronWallet: shop.wallet })
  await expect(acceptPayment(till, { paymentMethod: 'wallet' })).rejects.toThrow()
  expect(till.cart.readCart().chargedTender).toBeNull()

  const full = () => {
    throw new Error('QuotaExceededError')
  }
  // Both stores must fail, the offline one and local storage, and the line be down as well, before
  // a sale is turned away. Otherwise a paid sale would exist nowhere.
  const broken = vi.spyOn(offlineStorage, 'set').mockImplementation(async () => full())
  const { setItem } = localStorage
  localStorage.setItem = full
  line.onLine = false
  await expect(acceptPayment(till, { paymentMethod: 'cash' })).rejects.toThrow('Offline queue unavailable')
  expect(till.cart.readCart()).toMatchObject({ chargedTender: null, lines: [{ quantity: 40 }] })

  // With a line it sells all the same.
  line.onLine = true
  const id = await pay({ paymentMethod: 'cash' })
  broken.mockRestore()
  localStorage.setItem = setItem
  expect(await stored(id)).toMatchObject({ status: 'completed', total: 580 })
})

describe('a sale that several people pay', () => {
  // The amounts have to add up to the total after discount, or `beginBill` drops the split at the
  // first payment: 60 + 50 − 10 = 100 for bills of 54.55 and 45.45. The split is therefore set
  // after cart and discount.
  const split = async (amounts: number[], discount = 0) => {
    await openTill(ROADS[0])
    till.cart.addToCart({ ...cola(), price: 60 })
    till.cart.addToCart({ ...cola(), name: 'Bread', productId: shop.bread, price: 50 })
    if (discount) till.cart.setDiscountAmount(discount, 'Promotional')
    const { patron: selectedPatron, account: patronAccount } = shop
    till.change('sale', { split: splitInto(amounts), selectedPatron, patronAccount })
  }

  it('counts the first bill as taken when the power goes before the second', async () => {
    await split([54.55, 45.45], 10)
    expect(await acceptPayment(till, { paymentMethod: 'cash', cashTendered: 60 })).toBeNull()
    expect(toasts).toEqual(['Change R5.45'])
    till.cart.addToCart(cola())
    // A paid bill locks the cart, so the third line is refused. Another total would no longer fit
    // the bills.
    expect(till.cart.readCart().lines).toHaveLength(2)

    till = testTill(till.read().place)
    await resumePayment(till)
    expect(toasts.at(-1)).toBe('A payment was interrupted')
    const id = await pay({ paymentMethod: 'card', tipAmount: 5 })
    expect(await stored(id)).toMatchObject({
      status: 'completed',
      method: 'split',
      total: 100,
      tip: 5,
      paid: [
        ['card', 45.45, null],
        ['cash', 54.55, 60],
      ],
    })
    // The sale as a whole counts as `split`, but the tip came with the card's bill and is owed
    // under `card`.
    const owed =
      'select method, amount::float8 from sales, internal.owed_tips(sales) where client_sale_id = $1'
    expect(await one(owed, id)).toEqual({ method: 'card', amount: 5 })
    expect(await one('select count(*)::int from sales where branch_id = $1', shop.tenant.branchId)).toEqual({
      count: 1,
    })
  })

  it('charges the account for one of them, also when that got no answer', async () => {
    await split([55, 55])
    // Unlike the wallet's, a lost answer here doesn't make the payment throw: the bill counts as
    // paid. `beginBill` has marked the account as used before the charge, so a second bill on it
    // is refused. The balance ends at 500 + 55 = 555 and not 610.
    loseAnswerTo('charge_patron_account')
    await acceptPayment(till, { paymentMethod: 'account' })
    await expect(acceptPayment(till, { paymentMethod: 'account' })).rejects.toThrow('one bill each')
    const id = await pay({ paymentMethod: 'cash' })
    await drainAll()
    expect(await stored(id)).toMatchObject({
      total: 110,
      paid: [
        ['account', 55, null],
        ['cash', 55, null],
      ],
    })
    const owed = 'select balance::float8 from patron_accounts where id = $1'
    expect(await one(owed, shop.account.id)).toEqual({ balance: 555 })
  })

  it('asks anew when the order has changed since', async () => {
    await split([55, 55])
    // The order is now 124.5 while the bills still ask for 110, so the split is dropped instead of
    // being charged.
    till.cart.addToCart(cola())
    await expect(acceptPayment(till, { paymentMethod: 'cash' })).rejects.toThrow('split the bill again')
    expect(till.read().sale.split).toBeNull()
  })

  it('keeps the bills that were paid when the account refuses the next', async () => {
    await split([50, 60])
    await acceptPayment(till, { paymentMethod: 'card' })
    // Only the till's copy says 990; the backend still has 500. Another 60 would pass the limit of
    // 1000, so the account refuses, and the card's 50 must stand.
    till.change('sale', { patronAccount: { ...shop.account, balance: 990 } })
    await expect(acceptPayment(till, { paymentMethod: 'account' })).rejects.toThrow()
    expect(till.cart.readCart().chargedTender).toBe('bill')
    till = testTill(till.read().place)
    await resumePayment(till)
    const id = await pay({ paymentMethod: 'card' })
    expect(await stored(id)).toMatchObject({
      method: 'card',
      paid: [
        ['card', 50, null],
        ['card', 60, null],
      ],
    })
  })
})

it('offers the way back to the set-up once, and to whom it belongs alone', async () => {
  await openTill(ROADS[1])
  // A mock, to show that the till only offers the way back and doesn't go there by itself.
  till.goTo = vi.fn()
  const { branch_manager: owner, cashier } = shop.tenant.people
  rememberWhoSetsUp(owner.id)
  // The manager is signed in throughout, so only the active waiter differs between these sales.
  // That is who the offer goes by.
  const sellAs = async ({ id, fullName }: typeof owner) => {
    till.change('staff', { activeWaiter: { id, full_name: fullName } })
    till.cart.addToCart(cola())
    await pay({ paymentMethod: 'card' })
  }
  const offers = () => toasts.filter((text) => text.startsWith('First sale'))
  await sellAs(cashier)
  expect(offers()).toEqual([])
  await sellAs(owner)
  await sellAs(owner)
  expect(offers()).toHaveLength(1)
  expect(till.goTo).not.toHaveBeenCalled()
})

describe('a member', () => {
  const sellTo = async (settings: object, quantity: number) => {
    till.change('place', { loyaltySettings: settings as never })
    till.cart.addToCart({ ...cola(), price: 100, quantity })
    till.change('sale', { selectedPatron: shop.patron })
    // Emptied first, so that the last toast can only come from this sale.
    toasts.length = 0
    await pay({ paymentMethod: 'card' })
    return toasts.at(-1)
  }

  it('gets his stamps, and a new card when one is full', async () => {
    await openTill(ROADS[0])
    const card = { customer_id: shop.tenant.id, patron_id: shop.patron.id, stamps_required: 10 }
    // 5 stamps and 3 more make 8 of 10. The next 3 fill the card with 2, and the one left over
    // starts a new card.
    await insert('loyalty_stamp_cards', { ...card, stamps_collected: 5 })
    const settings = { program_type: 'stamp_card' }
    expect(await sellTo(settings, 3)).toBe('3 stamp(s) added! (8/10)')
    expect(await sellTo(settings, 3)).toBe('Stamp card completed! Reward earned!')
    const cards =
      'select jsonb_agg(stamps_collected order by created_at) as cards from loyalty_stamp_cards where patron_id = $1'
    expect(await one(cards, shop.patron.id)).toEqual({ cards: [10, 1] })
  })

  it('is told of a new spend tier, reckoned from what the backend knows', async () => {
    await openTill(ROADS[0])
    // The till's copy of the member has no spend in it, so the result can only come from the
    // backend: 900 + 200 = 1100 passes the tier at 1000, and the next sale makes 1300. `returning
    // id` is there because `one` reads a row.
    await one('update patrons set cumulative_spend = 900 where id = $1 returning id', shop.patron.id)
    const bucket_tiers = [
      { spend: 500, discount_pct: 5 },
      { spend: 1000, discount_pct: 10 },
    ]
    const settings = { program_type: 'bucket_spend', bucket_tiers }
    expect(await sellTo(settings, 2)).toBe('New spend tier unlocked! 10% discount!')
    expect(await sellTo(settings, 2)).toBe('R200 added to spend total (R1300)')
  })
})
