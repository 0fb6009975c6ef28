/*
 * Checks that a payment and a stamp are each booked once, though the first answer never reaches
 * the page and the button is pressed again. Both tests sign in as the owner against one shared
 * backend, drop the answer of a single call, wait for the dialog to say so, and repeat it from the
 * same dialog. What counts is then read from the page, and for the payment also from the journal
 * in the database.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { RESTAURANT, SHOP } from '../backend/seed/company'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({
    site: () => builtApplication(),
    settings: { TURNSTILE_BYPASS: 'true' },
  })
})
test.afterAll(() => backend.close())

async function signIn(page: Page) {
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Continue Anyway' }).click()
}

/** The first answer gets lost, though all was done. */
const loseAnswer = (page: Page, procedure: string) =>
  page.route(
    `**/rpc/${procedure}`,
    async (route) => {
      // The order matters: the server gets the request and finishes its work first, and then the
      // page sees a broken connection. Aborting at once would test a request that never arrived.
      // After one call the route is used up, so the second press goes through untouched.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )

test('a member pays his house account once, in the books of the store where he paid', async ({ page }) => {
  const { db } = backend.context
  const { rows } = await db.query<{ id: string }>(
    `insert into accounting_books (customer_id, name) values ($1, 'Restaurant') returning id`,
    [RESTAURANT.tenantId],
  )
  // The restaurant gets a book of its own before anything is paid. The count of journal entries
  // below looks in this book, so a payment posted to another one would not be found.
  await db.query('select seed_default_coa($1)', [rows[0]!.id])
  await db.query('update branches set book_id = $1 where id = $2', [rows[0]!.id, RESTAURANT.id])
  await signIn(page)
  await page.goto(`${backend.url}/dashboard?tab=accounts`)
  await page.getByPlaceholder('Search').last().fill('coetzee')
  // Once the search is in the address it has been taken up, and the row is looked for after that.
  await expect(page).toHaveURL(/q=coetzee/)
  await page.getByRole('row', { name: 'Marius Coetzee' }).click()
  await expect(page.getByRole('heading', { name: 'Account: ACC-0001' })).toBeVisible()

  await page.getByRole('button', { name: 'Record Payment' }).click()
  const dialog = page.getByRole('dialog')
  // The button that opens the dialog has the same name, so this one is looked for inside the
  // dialog.
  const record = dialog.getByRole('button', { name: 'Record Payment' })
  await dialog.getByLabel('Amount').fill('100')
  // An amount alone is not enough: the store decides whose books the payment goes to.
  await expect(record).toBeDisabled()
  await dialog.getByLabel('Store that was paid').click()
  await page.getByRole('option', { name: RESTAURANT.name }).click()
  await loseAnswer(page, 'record_account_payment')
  await record.click()
  await expect(dialog.getByText('No answer came')).toBeVisible()
  await record.click()
  await expect(page.getByText('Payment of R100.00 recorded')).toBeVisible()
  // Pressed twice, listed once. A retry that was taken for a new payment would give two rows here.
  await expect(page.getByRole('row', { name: 'Payment received — cash' })).toHaveCount(1)
  // PostgreSQL allows a select without columns. The rows come back empty, which is enough to count
  // them.
  const posted = await db.query(
    `select from journal_entries where source_module = 'patron_account' and book_id = $1`,
    [rows[0]!.id],
  )
  expect(posted.rows).toHaveLength(1)

  await page.getByRole('button', { name: 'Statement' }).click()
  // The locator is looked up afresh at each use, so `dialog` now means the statement. The label's
  // parent holds the sum too: R100.00, where a double booking would give R200.00.
  await expect(dialog.getByText('Total Payments').locator('..')).toContainText('R100.00')
})

test('a company that changes to stamps sees and corrects them at every store', async ({ page }) => {
  await signIn(page)
  await page.getByRole('button', { name: 'Head office: switch store' }).click()
  await page.getByRole('menuitemradio', { name: SHOP.name }).click()
  await expect(page.getByRole('heading', { name: 'Store Command Center' })).toBeVisible()
  // Changes the tab within the present address and keeps its other parameters, so that the page
  // stays at the store just chosen.
  const address = new URL(page.url())
  address.searchParams.set('tab', 'loyalty')
  await page.goto(address.href)
  await page.getByRole('tab', { name: 'Loyalty Settings' }).click()
  await page.getByRole('radio', { name: 'Stamp Card' }).click()
  await page.getByRole('button', { name: 'Save Settings' }).click()
  await page.getByRole('button', { name: 'Save globally' }).click()
  await expect(page.getByText('Loyalty settings saved successfully!')).toBeVisible()

  await page.getByRole('tab', { name: 'Patrons' }).click()
  const member = page.getByRole('row', { name: 'Zinhle Radebe' })
  // The starting point for the check at the end: one stamp more makes 1/10, whereas two presses
  // booked separately would make 2/10.
  await expect(member).toContainText('0/10')
  await member.getByRole('button', { name: 'Adjust Stamps' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('button', { name: '1 more' }).click()
  await dialog.getByLabel('Reason for Adjustment').fill('Forgot his card')
  await loseAnswer(page, 'add_loyalty_points')
  const apply = dialog.getByRole('button', { name: 'Apply Adjustment' })
  await apply.click()
  await expect(dialog.getByText('No answer came')).toBeVisible()
  await apply.click()
  await expect(dialog).toBeHidden()
  await expect(member).toContainText('1/10')
})
