/*
 * Runs a kitchen board and a till together, and then breaks the till off in the middle of a split
 * bill. Courses fired at the till must reach the board, which is opened first and never reloaded.
 * After one half is paid, a second page in the same browser context takes over the other half. The
 * database then has to show one sale with two payments and two dishes.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, RESTAURANT, sell, signInCashier } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
  // A bar without a floor plan sends its orders without a table.
  await backend.context.db.query(
    `insert into company_options (tenant_id, branch_id, option_key, enabled)
     select customer_id, id, 'pos.tables', false from branches where name = 'Tillora Kitchen Cape Town'`,
  )
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

async function openBoard(page: Page) {
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('kitchen@demo.tillora.test')
  await page.getByLabel('Password').fill(RESTAURANT.password)
  await page.keyboard.press('Enter')
  // Leaving /auth marks the end of the sign-in. Going to the kitchen earlier could break it off.
  await page.waitForURL((address) => address.pathname !== '/auth')
  await page.goto(`${backend.url}/kitchen`)
  return page.getByRole('main')
}

test('the kitchen gets each course when it is fired, and two guests share the bill', async ({
  page,
  context,
  browser,
}) => {
  // The kitchen signs in with its own account, so it gets a context that shares no storage with
  // the till.
  const board = await openBoard(await (await browser.newContext()).newPage())
  await openTill(page, backend.url, 'cpt-t1', RESTAURANT)
  await order(page).getByRole('combobox').click()
  await page.getByRole('option', { name: 'Dine-in' }).click()
  const dialog = page.getByRole('dialog')
  const choose = (name: string) => dialog.getByRole('button', { name }).click()
  await sell(page, 'Calamari strips')
  await sell(page, 'Malva pudding')

  await order(page).getByRole('button', { name: 'Courses' }).click()
  // Moves the pudding to the second course, which leaves only the calamari in the first.
  await choose('Course 2: Malva pudding')
  await choose('Fire course 1')
  await expect(board).toContainText('1x Calamari strips')
  // Asked after the calamari has arrived, because on an empty board it would pass without proving
  // anything.
  await expect(board).not.toContainText('1x Malva pudding')
  await choose('Fire All Courses')
  await expect(board).toContainText('1x Malva pudding')
  await dialog.getByRole('button', { name: 'Close' }).first().click()

  await order(page).getByRole('button', { name: 'Split' }).click()
  await choose('Split 2 Ways')
  await choose('Cash')
  await choose('Exact')
  await choose('Complete Sale')
  await expect(dialog).toContainText('Bill 2 of 2')

  // The page breaks off, and is still there when the next has begun.
  const restarted = await context.newPage()
  await restarted.goto(`${backend.url}/pos`)
  await signInCashier(restarted, RESTAURANT)
  // While the first page is still open, the second must not take its order.
  await expect(order(restarted)).toContainText('No items in order')
  // Closes without running beforeunload handlers, so the page is not asked before it goes.
  await page.close({ runBeforeUnload: false })
  await order(restarted).getByRole('button', { name: 'Card' }).click()
  await expect(restarted.getByRole('dialog')).toContainText('Bill 2 of 2')
  await restarted.getByRole('dialog').getByRole('button', { name: 'Card' }).click()
  await restarted.getByRole('dialog').getByRole('button', { name: 'Exact' }).click()
  // The sale may reach the server after the last press, hence the poll. Two guests at 85 each make
  // 170, and a count of 2 shows that resuming the bill did not repeat the dishes.
  await expect
    .poll(async () => {
      const { rows } = await backend.context.db.query(
        `select payment_method, total_amount::float8 as total,
           (select array_agg(amount::float8 order by payment_method) from pos_payments where sale_id = sales.id) as paid,
           (select count(*)::int from order_items where sale_id = sales.id) as cooked
         from sales where payment_status = 'completed' order by created_at desc limit 1`,
      )
      return rows
    })
    .toEqual([{ payment_method: 'split', total: 170, paid: [85, 85], cooked: 2 }])
})
