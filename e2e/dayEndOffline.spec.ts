/*
 * Takes a till through cash-up and day-end while the browser context is offline, and closes the
 * branch once it is online again. The sale, the cashier's second sign-in and the wait for the
 * cached start page come first, because nothing can be fetched after the line is cut. The cash is
 * counted twice with different results, and the database must show in the end which count went
 * where.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, payCash, sell, signInCashier } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

test('a day is counted and read without a line, counted anew, and closed when the line is back', async ({
  page,
  context,
}) => {
  await openTill(page, backend.url, 'pta-t1')
  await sell(page, 'Brown bread')
  await payCash(page)
  await signInCashier(page)
  // Everything that the wizard needs is on the device by then.
  await expect
    .poll(() => page.evaluate(async () => Boolean(await caches.match('/'))), { timeout: 0 })
    .toBe(true)
  await order(page).getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('button', { name: 'Cash Up', exact: true }).click()
  const count = page.getByRole('dialog', { name: 'Cash-Up Count' })
  await expect(count.getByText('Expected Cash in Drawer')).toBeVisible()
  // Goes to whatever has the focus in the count dialog; the wizard later reads this single note as
  // R200.00.
  await page.keyboard.type('1')
  // Cut before the count is submitted, so the submission and the wizard's steps up to the disabled
  // close run without the backend.
  await context.setOffline(true)
  await count.getByRole('button', { name: 'Submit Cash Count' }).click()
  await page.getByRole('button', { name: 'Proceed with Day-End' }).click()

  const wizard = page.getByRole('dialog', { name: /^Day-End Close/ })
  // By the keyboard: the steps end in one corner, where a second tap that comes as soon counts as the first.
  const press = (name: string | RegExp) => wizard.getByRole('button', { name, exact: true }).press('Enter')
  await press(/^Confirm — cash up/)
  await expect(wizard).toContainText('Total accepted: R200.00 across 1 shift')
  await press('Recount')
  // The button's name carries the present count of that note, so `R50: 0` also proves that the
  // recount starts from zero for it.
  await wizard.getByRole('button', { name: 'R50: 0' }).click()
  await page.keyboard.type('3')
  await wizard.getByLabel('Notes', { exact: true }).fill('R50 was stuck')
  await press('Submit Count')
  await press('Confirm Cash-up')
  await expect(wizard).toContainText('only what this till knows')
  await expect(wizard).toContainText('Brown bread')
  await press('Looks Good')
  await press('Skip — Continue')
  const close = wizard.getByRole('button', { name: 'Close Day', exact: true })
  await expect(wizard).toContainText('Branch day-end unavailable offline')
  // Closing is the one step here that needs the backend. The same locator is checked again after
  // the line returns, which shows that the button recovers without a reload.
  await expect(close).toBeDisabled()

  await context.setOffline(false)
  // Nothing is pressed to reconnect: the page has up to a minute to notice the line by itself.
  await expect(close).toBeEnabled({ timeout: 60_000 })
  await close.click()
  await page.getByRole('button', { name: 'Proceed with Branch Day-End' }).click()
  await expect(wizard).toContainText('has been closed and saved')
  const { rows } = await backend.context.db.query(
    `select cash_counted::float8 as counted, tills_counted::float8 as "byTills", debit::float8 as banked
     from day_end_closures as closure
     join journal_entries as entry on source_module = 'cash_banking' and entry_date = closure.trading_date
       and entry.branch_id = closure.branch_id
     join journal_lines on journal_entry_id = entry.id join accounts on accounts.id = account_id and account_code = '1100'
     where trading_date = internal.day_of(now())`,
  )
  // The recount of 3 × R50 = 150 is what the closure holds as cash and what account 1100 is
  // debited. `tills_counted` keeps the 1 × R200 = 200 of the first count.
  expect(rows).toEqual([{ counted: 150, byTills: 200, banked: 150 }])
})
