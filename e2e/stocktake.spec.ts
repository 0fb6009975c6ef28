/*
 * Checks two promises of a stocktake: a blind count does not give away the expected stock, and a
 * posted count stays right while sales go on around it. The second test lets one till sell online
 * and another offline, counts in between, posts, and then reconnects the second till. Helpers do
 * the repeated sales and open the page for counts. The order of sales, count and posting decides
 * the expected numbers, so moving a step changes them.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, payCash, RESTAURANT, SHOP, sell, signInCashier } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

/**
 * Expects a till with a cashier signed in and leaves it so: after each payment the cashier signs
 * in again, ready for the next sale.
 */
async function sellBatteries(till: Page, times: number) {
  for (let sold = 0; sold < times; sold++) {
    await sell(till, 'AA batteries')
    await payCash(till)
    await signInCashier(till)
  }
}

/**
 * Signs in as the manager of the given company, by default the shop, and goes on to the list of
 * stocktakes.
 */
async function openCounts(office: Page, { manager, password } = SHOP) {
  await office.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await office.goto(`${backend.url}/auth`)
  await office.getByLabel('Email').fill(manager)
  await office.getByLabel('Password').fill(password)
  await office.keyboard.press('Enter')
  await office.waitForURL(/dashboard/)
  await office.goto(`${backend.url}/dashboard?tab=stocktakes`)
}

test('a blind count keeps to itself how much there should be until it is completed', async ({ page }) => {
  await openCounts(page, RESTAURANT)
  await page.getByRole('button', { name: 'New Stocktake' }).click()
  await page.getByRole('button', { name: 'Next' }).click()
  await page
    .getByText(/^Blind count/)
    .first()
    .click()
  await page.getByRole('button', { name: 'Start Stocktake' }).click()
  const count = page.getByLabel(/^Counted /).first()
  // A number far from any likely stock, so that there is surely a variance to hide now and to show
  // later.
  await count.fill('12345')
  await count.press('Enter')
  await expect(page.getByText('1% counted')).toBeVisible()
  await expect(page.getByRole('main').getByText(/variance|system qty|export csv/i)).toHaveCount(0)
  await page.getByLabel('Show', { exact: true }).click()
  // Seeing this option first proves that the list is open; otherwise the missing variance option
  // would prove nothing.
  await expect(page.getByRole('option', { name: /^Zero counted/ })).toBeVisible()
  await expect(page.getByRole('option', { name: /^Variance/ })).toHaveCount(0)
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Complete' }).click()
  // Completing the count lifts the secrecy, and the variance may be seen.
  await expect(page.getByText('With Variance')).toBeVisible()
})

test('a count comes out right while one till sells and another one has no line', async ({ browser }) => {
  const { query } = backend.context.db
  // Used as a condition on the stock and on its movements alike, since both tables have these two
  // columns.
  const ofBatteries = `product_id = (select id from products where sku = 'POW-006')
    and branch_id = (select branch_id from terminals where username = 'pta-t1')`
  const stock = async () =>
    (await query<{ quantity: number }>(`select quantity from branch_stock where ${ofBatteries}`)).rows[0]!
      .quantity
  await query(`update branch_stock set quantity = 100 where ${ofBatteries}`)
  // Each page gets its own context, so going offline below cuts off one till and leaves the others
  // connected.
  const open = async () => (await browser.newContext()).newPage()
  const [office, till, remote] = [await open(), await open(), await open()]
  await openTill(till, backend.url, 'pta-t1')
  // This till has to load and sign in while it is still connected.
  await openTill(remote, backend.url, 'pta-t2')
  await remote.context().setOffline(true)
  await sellBatteries(remote, 2)
  await sellBatteries(till, 2)
  // From 100, only the two sales of the connected till have been booked; the two made offline are
  // known to nobody else.
  await expect.poll(stock).toBe(98)

  await openCounts(office, SHOP)
  await office.getByRole('button', { name: 'New Stocktake' }).click()
  await office.getByRole('button', { name: 'Next' }).click()
  await office.getByRole('button', { name: 'Start Stocktake' }).click()
  const count = office.getByLabel('Counted AA batteries 4')
  // The field takes a sum, as when goods lie in two places, and Enter turns it into 96. That is
  // the true number on the shelf: 100 less two sales on each till.
  await count.fill('90+6')
  await count.press('Enter')
  await expect(count).toHaveValue('96')
  // Sold after the count and before posting: 98 less 4 gives 94.
  await sellBatteries(till, 4)
  await expect.poll(stock).toBe(94)

  await office.getByRole('button', { name: 'Post to Stock' }).click()
  // The office is warned by name about the till that has not reported.
  await expect(office.getByRole('dialog').getByText(/PTA-T2 — last/i)).toBeVisible()
  await office.getByText('Leave uncounted out').click()
  await office.getByRole('button', { name: 'Confirm & Post' }).click()
  // Posting does not simply set 96. The four sold since the count are taken off, which leaves 92.
  await expect.poll(stock).toBe(92)

  await remote.context().setOffline(false)
  const arrived = async () =>
    (
      await query<{ sales: number; balance: number }>(
        `select count(*) filter (where reference_type = 'sale' and created_at > now() - interval '1 hour')::int as sales,
           sum(quantity)::int as balance
         from stock_movements where ${ofBatteries}`,
      )
    ).rows[0]
  // All sales have arrived: two and four from the first till and two from the second. The wait is
  // long because the second till has to notice the connection and send them by itself.
  await expect.poll(arrived, { timeout: 90_000 }).toMatchObject({ sales: 8 })
  // The late sales were made before the count, so the goods were already missing from the 96.
  // Taking them off again would wrongly give 90.
  expect(await stock()).toBe(92)
})
