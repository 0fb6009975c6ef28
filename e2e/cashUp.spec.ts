/*
 * Takes a till in the browser through a cash sale, a count broken off by a reload, a second count
 * and the step to a new shift, then checks in the database what was closed. The steps build on
 * each other: the sale gives the drawer its expected cash, and the figures typed in the last count
 * are the ones that must be stored.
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

// Triples the time limit, as the whole course is one test.
test.slow()
test.use({ viewport: { width: 1024, height: 768 } })

test('a drawer is counted over a power cut, counted again, and closes its shift once', async ({ page }) => {
  await openTill(page, backend.url, 'pta-t1')
  await sell(page, 'Brown bread')
  await payCash(page)
  await signInCashier(page)
  await order(page).getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('button', { name: 'Cash Up', exact: true }).click()
  const count = page.getByRole('dialog', { name: 'Cash-Up Count' })
  await expect(count.getByText('Expected Cash in Drawer')).toBeVisible()
  // Typed without choosing a field, and expected to land on the R200 notes.
  await page.keyboard.type('1')
  await expect(count.getByRole('button', { name: 'R200: 1' })).toBeVisible()

  // Stands for the power cut: nothing was submitted yet, so the count of 1 must come back from
  // what the till had saved.
  await page.reload()
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Cash Up' }).click()
  await expect(count.getByRole('button', { name: 'R200: 1' })).toBeVisible()
  await count.getByRole('button', { name: 'Submit Cash Count' }).click()
  await page.getByRole('button', { name: 'Count Again' }).click()
  // Chooses the R200 notes again. The 2 replaces the earlier 1, which gives 2 × 200 = 400 below.
  await count.getByRole('button', { name: 'R200: 1' }).click()
  await page.keyboard.type('2')
  await count.getByRole('button', { name: 'Submit Cash Count' }).click()
  await page.getByRole('button', { name: 'Open New Shift' }).click()
  await expect(page.getByText('Registered to this device')).toBeVisible()

  // The join gives a row for each closure and sale of a recent shift, so a second closure would
  // show as a second row. The newly opened shift has no closure and does not appear.
  const { rows } = await backend.context.db.query(
    `select z.cash_counted::float as counted, z.cash_expected = s.total_amount as "isExpected", shift.status
     from terminal_shift_closures as z join cash_register_sessions as shift on shift.id = cash_session_id
     join sales as s on s.terminal_id = z.terminal_id and s.created_at > shift.opened_at
     where shift.opened_at > now() - interval '1 hour'`,
  )
  expect(rows).toEqual([{ counted: 400, isExpected: true, status: 'closed' }])
})
