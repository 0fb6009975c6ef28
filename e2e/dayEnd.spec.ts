/*
 * Makes one cash sale at a till, then walks a manager through the day-end wizard in a separate
 * browser context until the branch is closed, and compares the stored closure with the sale. The
 * till is left open on purpose: it has to hold up the close until the manager marks it offline.
 * The steps depend on each other, so their order cannot change.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, payCash, SHOP, sell } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

async function openDayEnd(page: Page) {
  // An init script runs before the page's own scripts on each load, so the flag is there from the
  // first visit and survives the reload later on.
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(SHOP.manager)
  await page.getByLabel('Password').fill(SHOP.password)
  await page.keyboard.press('Enter')
  // Leaving `/auth` shows that the sign-in went through; going to the dashboard sooner could cut
  // it off.
  await page.waitForURL((address) => address.pathname !== '/auth')
  await page.goto(`${backend.url}/dashboard?tab=day-end`)
}

test('a manager closes the day without a till that nobody can count, and a reload costs him nothing', async ({
  page,
  browser,
}) => {
  await openTill(page, backend.url, 'pta-t1')
  await sell(page, 'Brown bread')
  await payCash(page)

  // A context of its own keeps the manager's session apart from the one at the till.
  const office = await (await browser.newContext()).newPage()
  await openDayEnd(office)
  const wizard = office.getByRole('main')
  const press = (name: string | RegExp) => wizard.getByRole('button', { name, exact: true }).click()
  await press(/^Confirm — cash up/)
  await expect(wizard).toContainText('1 terminal still open')
  await press('Submit Count')
  await wizard.getByLabel('Card Machine Total', { exact: true }).fill('0')
  await press('Confirm Cash-up')
  await expect(wizard).toContainText('Brown bread')
  await office.reload()
  // Pressed straight after the reload, without a new cash-up: this passes only if the wizard comes
  // back at the step where it was.
  await press('Looks Good')
  await wizard.getByRole('switch').click()
  await press('Clock Out All & Continue')
  await expect(wizard.getByRole('button', { name: 'Close Day', exact: true })).toBeDisabled()

  await press('Mark offline')
  await office.getByRole('dialog').getByRole('button', { name: 'Mark offline' }).click()
  await press('Close Day')
  await office.getByRole('button', { name: 'Close Branch for Today' }).click()
  await expect(wizard).toContainText('has been closed and saved')
  const { rows } = await backend.context.db.query(
    `select total_revenue = total_amount as "isWhole", transaction_count as sales, cash_counted::float8 as cash
     from day_end_closures as closure join sales using (branch_id, trading_date)
     where closure.status = 'closed' and closure.trading_date = internal.day_of(now())`,
  )
  // The join gives a row for each sale, so a single row with `isWhole` true means that the
  // closure's revenue is that one sale's total. Cash is 0 because the count was submitted with
  // nothing entered.
  expect(rows).toEqual([{ isWhole: true, sales: 1, cash: 0 }])
})
