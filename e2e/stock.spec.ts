/*
 * Watches one product from two sides, a till that sells it and an office page that shows and edits
 * its stock. The till's sales must reach the open page without a reload, but not overwrite a
 * number that is being typed. The database is polled between the steps, so that a sale is known to
 * be booked before the field is looked at.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, payCash, SHOP, sell, signInCashier } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

test('the stock page follows a till, and leaves a half-typed quantity alone', async ({ page, browser }) => {
  await openTill(page, backend.url, 'pta-t1')
  // Gives the office its own storage, so that its sign-in and that of the till do not disturb each
  // other.
  const laptop = await browser.newContext()
  const office = await laptop.newPage()
  await office.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await office.goto(`${backend.url}/auth`)
  await office.getByLabel('Email').fill(SHOP.manager)
  await office.getByLabel('Password').fill(SHOP.password)
  await office.keyboard.press('Enter')
  await office.waitForURL(/dashboard/)
  await office.goto(`${backend.url}/dashboard?tab=stock`)
  const stock = office.getByLabel(/^Current Stock of AA batteries/)
  const before = Number(await stock.inputValue())

  await sell(page, 'AA batteries')
  await payCash(page)
  await expect(stock).toHaveValue(String(before - 1))

  await stock.click()
  // The first key replaces the old number instead of joining it; the field is expected to hold
  // just 2.
  await office.keyboard.type('2')
  await signInCashier(page)
  await sell(page, 'AA batteries')
  await payCash(page)
  // Reads the batteries in the branch that the till belongs to, found through the name of the
  // terminal.
  const onHand = async () => {
    const { rows } = await backend.context.db.query<{ quantity: number }>(
      `select stock.quantity from branch_stock stock join products on products.id = product_id
       join terminals on terminals.branch_id = stock.branch_id where sku = 'POW-006' and username = 'pta-t1'`,
    )
    return rows[0]!.quantity
  }
  // The second sale is booked now, while the field still shows the unfinished 2.
  await expect.poll(onHand).toBe(before - 2)
  await expect(stock).toHaveValue('2')
  // The 5 joins the 2 already there. Leaving the field with Tab saves 25 as the new stock,
  // whatever the sales had made of it.
  await office.keyboard.type('5')
  await office.keyboard.press('Tab')
  await expect.poll(onHand).toBe(25)
  await laptop.close()
})
