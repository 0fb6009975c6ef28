/*
 * Plays one sale on a till page while a second page, in a browser context of its own, shows the
 * customer's side, and checks that side at each stage. Both talk to one backend that lives from
 * `beforeAll` to `afterAll`. The display is opened with a pairing code first, then closed and
 * opened without one while the order is under way.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, RESTAURANT, sell } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test('a customer reads on a tablet what he buys, what he owes and what he gets back', async ({
  page,
  browser,
}) => {
  const tablet = await browser.newContext({ viewport: { width: 1280, height: 800 } })
  let display = await tablet.newPage()
  await display.goto(`${backend.url}/customer-display?pair=display-cpt-t2`)
  await openTill(page, backend.url, 'cpt-t2', RESTAURANT)
  await expect(display.getByText("We're ready when you are")).toBeVisible()
  await sell(page, 'Malva pudding')
  await expect(display.getByText('Added to your order')).toBeVisible()
  await display.close()

  // Started from its icon, it has no code in its address.
  display = await tablet.newPage()
  // Both display pages belong to the same context and share its cookies and storage; a fresh
  // context would bring nothing over from the first visit.
  await display.goto(`${backend.url}/customer-display`)
  await expect(display.getByRole('listitem')).toHaveText(/Malva pudding.*R\s72\.00/)

  await order(page).getByRole('button', { name: 'Cash' }).click()
  const payment = page.getByRole('dialog')
  await payment.getByRole('button', { name: 'Cash' }).click()
  await payment.getByLabel('Cash Tendered').fill('80')
  // The array demands exactly three values in this order: 72.00 due, 80.00 tendered and 80 − 72 =
  // 8.00 back.
  await expect(display.getByRole('definition')).toHaveText([/72\.00/, /80\.00/, /8\.00/])
  await payment.getByRole('button', { name: 'Complete Sale' }).click()
  await payment.getByRole('button', { name: /^Add as Tip/ }).click()
  await expect(display.getByText('Thank you')).toBeVisible()
  // The 8.00 became a tip, so nothing is left to hand back.
  await expect(display.getByText('Change')).toBeHidden()
})
