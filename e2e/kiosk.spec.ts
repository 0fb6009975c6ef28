/*
 * Checks two sides of a kiosk against one backend. The first test launches it from the owner's
 * office and tries to leave by Back and by address, until a manager's PIN opens the way out. The
 * second orders as a guest, takes the voucher to a till and pays there. The held order in the
 * database links the two devices: its id and code make up the scan, and its sale is compared at
 * the end.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { SEEDED_TERMINALS } from '../backend/seed/terminals'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTerminal, openTill, order, payCash, RESTAURANT } from './support/cashier'
import { openOffice } from './support/office'

const { code, username, branchId } = SEEDED_TERMINALS.find(({ kind }) => kind === 'kiosk')!

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

/**
 * The button need only be in the document, not in sight. Both conditions together show that the
 * address and the screen are the kiosk's.
 */
const isKept = async (page: Page) => {
  await expect(page).toHaveURL(/\/kiosk$/)
  await expect(page.getByRole('button', { name: 'For staff' })).toBeAttached()
}

test('a kiosk leads strangers nowhere, not even back to who has set it up, and staff out', async ({
  page,
}) => {
  await openOffice(page, backend.url, 'owner@demo.tillora.test', 'terminals')
  await page.getByRole('button', { name: `Launch ${code}` }).click()
  await isKept(page)
  const tokens = () => page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('sb-')))
  // The owner's session is kept under keys that begin with sb-. Polling allows for a sign-out that
  // ends after the kiosk has appeared.
  await expect.poll(tokens).toEqual([])

  for (let back = 0; back < 3; back++) {
    await page.goBack()
    await isKept(page)
  }
  for (const path of ['/dashboard', '/pos', '/terminal-login?force=1', '/auth', '/lookup']) {
    await page.goto(backend.url + path)
    await isKept(page)
  }

  const enter = async (pin: string) => {
    await page.keyboard.type(pin)
    await page.keyboard.press('Enter')
  }
  // Five clicks in the top left corner bring up the PIN entry, by position and not by the button's
  // name.
  for (let tap = 0; tap < 5; tap++) await page.mouse.click(10, 10)
  await expect(page.getByLabel('Manager PIN')).toBeFocused()
  await enter('3842')
  await expect(page.getByText('This PIN does not belong to an authorized manager')).toBeVisible()
  // Typed without opening the entry again, so a refused PIN must leave it ready for another try.
  await enter('7391')
  await expect(page.getByRole('button', { name: 'Sign In' })).toBeVisible()
})

test('a guest pays at the till what the kiosk has told him', async ({ page, browser }) => {
  const { db } = backend.context
  const price = (name: string, amount: number) =>
    db.query(
      `update branch_products l set price = $3 from products p where p.id = product_id and p.name = $1 and branch_id = $2`,
      [name, branchId, amount],
    )
  // Setting the prices makes the sum certain: 42 for the flat white and 2 x 27 for the tea are 96,
  // and the oat milk brings it to 104.
  await price('Flat white', 42)
  await price('Rooibos tea', 27)

  await openTerminal(page, backend.url, username, RESTAURANT)

  const touch = (name: string | RegExp) => page.getByRole('button', { name }).click()
  await touch(/TOUCH TO START/)
  await touch('Take Away')
  await touch(/^Continue as Guest/)
  await touch('Barista')
  await touch(/^Flat white R42.00/)
  await touch(/^Oat milk/)
  await touch('Add to Order')
  await touch(/^Rooibos tea R27.00/)
  await touch(/^Rooibos tea R27.00/)
  await touch(/^Review Order · 3 items R104.00/)
  await touch(/^Continue to Payment/)
  await touch(/^No thanks — Pay R104.00/)
  // Typed in small letters; the order is looked up below as Thandi, so the capital has to be added
  // on the way.
  await page.keyboard.type('thandi')
  await touch(/^Pay Cash at Counter/)
  await expect(page.getByText('R104.00')).toBeVisible()
  await expect(page.getByAltText('Voucher QR code')).toBeVisible()

  const waiting = await db.query<{ id: string; code: string }>(
    `select id, voucher_code as code from held_orders where customer_name = 'Thandi' and source = 'kiosk'`,
  )
  expect(waiting.rows).toHaveLength(1)
  const [voucher] = waiting.rows
  await expect(page.getByText(voucher!.code)).toBeVisible()
  await touch('Done')
  await expect(page.getByText('TOUCH TO START')).toBeVisible()

  const till = await (await browser.newContext()).newPage()
  await openTill(till, backend.url, 'cpt-t1', RESTAURANT)
  // The empty order shows that the till is ready, and that the R104.00 below can come only from
  // the voucher.
  await expect(order(till).getByText('No items in order')).toBeVisible()
  // Typed as text and ended with Enter, the way a keyboard scanner delivers a code.
  await till.keyboard.type(JSON.stringify({ t: 'kv', h: voucher!.id, c: voucher!.code, b: branchId }))
  await till.keyboard.press('Enter')
  await expect(order(till).getByText('R104.00')).toBeVisible()
  await payCash(till)
  const receipt = till.frameLocator('iframe').locator('body')
  await expect(receipt).toContainText(/TOTAL \(incl. VAT\):\s+R 104.00/)
  // Joining through sale_id proves that this very held order was paid, and not merely some sale of
  // the same amount.
  const { rows: sales } = await db.query(
    `select s.total_amount::float as total, s.customer_name as name
     from sales s join held_orders h on h.sale_id = s.id where h.id = $1`,
    [voucher!.id],
  )
  expect(sales).toEqual([{ total: 104, name: 'Thandi' }])
})
