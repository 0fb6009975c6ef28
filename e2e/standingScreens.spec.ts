/*
 * Fills the screens that stand in a shop or kitchen with more than they comfortably hold and
 * checks that nothing important slips out of view. Each test first writes awkward data, such as
 * long names, huge prices or many lines, then opens the screen and passes it to a shared check at
 * the stages that matter. Kitchen, price check, kiosk, customer display and an office dialog are
 * covered. The tests share one backend, so rows changed by one are still changed for those after
 * it.
 */
import { randomUUID } from 'node:crypto'
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { RESTAURANT as KITCHEN, SHOP as MARKET } from '../backend/seed/company'
import { insertRows } from '../backend/seed/rows'
import { SEEDED_TERMINALS } from '../backend/seed/terminals'
import { type Backend, startTestBackend } from '../backend/testing'
import type { CustomerDisplayMessage } from '../src/pos/customer-display/messages'
import { openTerminal, RESTAURANT, SHOP } from './support/cashier'
import { expectAllInSight } from './support/fullScreens'
import { openOffice } from './support/office'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

/**
 * Counts from zero: numbered(3) gives 0, 1, 2.
 */
const numbered = (count: number) => Array.from({ length: count }, (_, at) => at)
const touch = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()

/**
 * An entry of null stands for an order without a table. The eight orders take the seven entries in
 * turn, so orders 2 and 6 are takeaways and order 7 is at table 7 again.
 */
const TABLES = ['7', 'Terrace 12', null, 'Terrace upstairs 12', 'P2', 'The long table by the window', null]
const WISHES = ['+ Extra pepper sauce on the side', 'NO onion', 'Allergic to nuts: use the other pan'].join(
  '\n',
)

test('in a full kitchen no order lies on another, and a long one hides none', async ({ page }) => {
  const { db } = backend.context
  const sales = numbered(8).map((at) => {
    const table_number = TABLES[at % TABLES.length]!
    return {
      id: randomUUID(),
      branch_id: KITCHEN.id,
      order_number: `CPT-20270103-${1000 + at}`,
      order_type: table_number ? 'dine-in' : 'takeaway',
      ...(table_number && { table_number }),
      payment_status: 'pending',
      order_status: 'pending',
    }
  })
  await insertRows(db, 'sales', sales)
  // Takes the longest names to strain the layout. Twelve rows are needed, because the items below
  // pick by a remainder of 12 and a gap would throw.
  const dishes = await db.query<{ id: string }>(
    'select id from products where kitchen_station_id is not null order by length(name) desc limit 12',
  )
  await insertRows(
    db,
    'order_items',
    sales.flatMap(({ id }, order) =>
      numbered(order === 2 ? 12 : 1 + (order % 4)).map((line) => ({
        sale_id: id,
        product_id: dishes.rows[(order + line) % 12]!.id,
        notes: order === 2 || line === 1 ? WISHES : '',
        status: line % 3 === 1 ? 'preparing' : 'pending',
        // The first are late.
        created_at: new Date(Date.now() - (30 - order) * 60_000).toISOString(),
      })),
    ),
  )
  await openOffice(page, backend.url, 'kitchen@demo.tillora.test', 'overview')
  await page.goto(`${backend.url}/kitchen`)
  await expect(page.getByRole('article')).toHaveCount(11)
  await expectAllInSight(page, 'Kitchen')

  // Three screens further down there are other orders beside the long one, whose number is still in sight.
  await page.getByRole('main').evaluate((board) => board.scrollTo(0, 3 * board.clientHeight))
  // 1002 is 1000 + 2, the order with twelve lines. Its heading must be wholly visible although its
  // top was scrolled past long ago.
  await expect(page.getByRole('heading', { name: '1002' })).toBeInViewport({ ratio: 1 })
  const inView = await page.getByRole('article').evaluateAll(
    (cards) =>
      cards.filter((card) => {
        // A card counts as soon as part of it lies within the height of the window. More than one
        // means that the long order does not take the screen for itself.
        const { top, bottom } = card.getBoundingClientRect()
        return bottom > 0 && top < innerHeight
      }).length,
  )
  expect(inView).toBeGreaterThan(1)
})

const LONG_NAME = 'Cape Malay curry paste with apricots and toasted almonds, family size'

test('a price can be read in whole, however long it is', async ({ page }) => {
  // Renames one product that the market stocks and returns its barcode, which is typed at the
  // terminal below.
  const { rows } = await backend.context.db.query<{ barcode: string }>(
    `update products set name = $2 from branch_products l
     where l.product_id = products.id and l.branch_id = $1 and sku = 'FRU-002' returning barcode`,
    [MARKET.id, LONG_NAME],
  )
  // Finds the product by the name just given, so that name must belong to a single product or the
  // subquery fails.
  await backend.context.db.query(
    `update branch_products set price = 123456.78 where branch_id = $1
     and product_id = (select id from products where name = $2)`,
    [MARKET.id, LONG_NAME],
  )
  await openTerminal(page, backend.url, 'pta-t3', SHOP)
  await page.getByLabel('Barcode').fill(rows[0]!.barcode)
  await page.keyboard.press('Enter')
  // The pattern accepts any white space between the groups of digits, a no-break space included,
  // and expects a decimal comma.
  await expect(page.getByRole('status')).toContainText(/R\s123\s456,78/)
  await expectAllInSight(page, 'Price check', { atHand: ['Check'] })
})

test('a guest finds all goods of a large menu, and pays a long order', async ({ page }) => {
  // Long category names strain the menu. Without modifier groups the loop below can tap one tile
  // after another with no choices to answer in between.
  await backend.context.db.exec(
    `update product_categories set name = name || ', wraps, salads and toasted sandwiches';
     delete from product_modifier_groups;`,
  )
  await openTerminal(page, backend.url, 'cpt-t3', RESTAURANT)
  await expectAllInSight(page, 'Kiosk')
  await touch(page, /TOUCH TO START/)
  await touch(page, 'Take Away')
  await expectAllInSight(page, 'Kiosk: order type', { atHand: ['Continue as Guest'] })
  await touch(page, /^Continue as Guest/)
  const tiles = page.getByRole('main').getByRole('button')
  // Taps 14 different tiles, 0 to 13, which the review button then has to report as 14 items.
  for (const at of numbered(14)) await tiles.nth(at).click()
  await expectAllInSight(page, 'Kiosk: menu', { atHand: ['Review Order'] })
  await touch(page, /^Review Order · 14 items/)
  await expectAllInSight(page, 'Kiosk: order', { atHand: ['Continue to Payment'] })
  await touch(page, /^Continue to Payment/)
  await expectAllInSight(page, 'Kiosk: forgotten something', { atHand: ['No thanks'] })
  await touch(page, /^No thanks/)
  // Typed without choosing a field, so the name field must already have the focus.
  await page.keyboard.type('Nomvula')
  await expectAllInSight(page, 'Kiosk: payment', { atHand: ['Pay Cash at Counter'] })
  await touch(page, /^Pay Cash at Counter/)
  await expect(page.getByAltText('Voucher QR code')).toBeVisible()
  await expectAllInSight(page, 'Kiosk: voucher', { atHand: ['Done'] })
})

test('a customer sees what he has bought last, also below a discount', async ({ page }) => {
  const { id: terminalId } = SEEDED_TERMINALS[0]!
  await page.goto(`${backend.url}/customer-display?pair=display-cpt-t1`)
  // Twenty lines of 2 at 1234.50 make 49 380, the total sent with them below.
  const cart = numbered(20).map((at) => ({
    key: `${at}`,
    name: `${at + 1}. ${LONG_NAME}`,
    quantity: 2,
    price: 1234.5,
  }))
  // Posts from within the page, on a second channel object of the same name, since a channel does
  // not hear its own messages. Each message is a whole snapshot: the changes are spread last over
  // the defaults, so whatever a call leaves out falls back. The number rises with each new state.
  const tell = (changes: Partial<CustomerDisplayMessage>, number: number) =>
    page.evaluate((message) => new BroadcastChannel('customer-display-relay').postMessage(message), {
      type: 'snapshot',
      page: 'till',
      changedAt: number,
      number,
      ...{ terminalId, businessName: KITCHEN.name, logoUrl: null, cart, discountAmount: 0, total: 49_380 },
      ...{ tender: null, thanks: null, isWelcoming: false },
      ...changes,
    } satisfies CustomerDisplayMessage)
  const newest = page.getByRole('listitem').last()
  // It hears nothing before it is paired.
  await expect(async () => {
    await tell({}, 1)
    // The short limit makes a miss fail quickly, so the block soon sends the message again.
    await expect(newest).toBeInViewport({ ratio: 0.95, timeout: 500 })
  }).toPass()
  await tell({ discountAmount: 100 }, 2)
  await expect(page.getByText('Discount')).toBeVisible()
  // The discount takes room from the list, and the last line must not be pushed out by it.
  await expect(newest).toBeInViewport({ ratio: 0.95 })
  // The same screen turned upright, without a new message: the list has to adjust to the new size
  // by itself.
  await page.setViewportSize({ width: 768, height: 1366 })
  await expect(newest).toBeInViewport({ ratio: 0.95 })
  // The amounts agree: 1 300 000 less 1 234 567.80 leaves 65 432.20 in change.
  await tell({ tender: { method: 'cash', total: 1_234_567.8, tendered: 1_300_000, change: 65_432.2 } }, 3)
  await expectAllInSight(page, 'Customer display: payment')
})

/**
 * Pairs of width and height. The assertion as const keeps them as pairs; without it they would be
 * plain lists of numbers.
 */
const OFFICE = [
  [1366, 768],
  [1024, 768],
  [1024, 600],
] as const

test('a long order shows its goods below a long note', async ({ page }) => {
  const { db } = backend.context
  const order = randomUUID()
  await insertRows(db, 'purchase_orders', [
    {
      id: order,
      ...{ tenant_id: KITCHEN.tenantId, branch_id: KITCHEN.id, po_number: 'PO-1', status: 'approved' },
      notes: numbered(30).join('\n'),
    },
  ])
  await insertRows(
    db,
    'purchase_order_items',
    numbered(40).map((at) => ({
      purchase_order_id: order,
      description: `Crate ${at}`,
      quantity: 1,
      unit_cost: 10,
    })),
  )
  // Its question about cookies comes at some time, and over everything.
  await page.addInitScript(() => localStorage.setItem('tillora_cookie_consent', '{}'))
  // The last argument carries a second parameter behind the name of the tab, so that the order
  // opens at once.
  await openOffice(page, backend.url, 'manager@demo.tillora.test', `purchase-orders&id=${order}`)
  // Forty items and the heading row. Waiting for them ensures that the table is filled before it
  // is measured.
  await expect(page.getByRole('dialog').getByRole('row')).toHaveCount(41)
  await expectAllInSight(page, 'Dialog with a table', { atHand: ['Mark Received'], sizes: OFFICE })
})
