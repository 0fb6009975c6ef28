/*
 * Drives a quote from the keyboard to an order and then lets two sessions try to deliver the same
 * goods. The sessions come from a helper that signs the demo manager in and opens a given
 * dashboard tab, and they meet only in the data of the one backend. The order of the last steps
 * matters: both delivery forms must be open before either is submitted.
 */
import { type Browser, expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()

async function pageOf(browser: Browser, tab: string) {
  // A context has its own cookies and storage, so two calls give two independent sign-ins, even
  // though both use the same account.
  const context = await browser.newContext()
  const page = await context.newPage()
  // Runs before the scripts of the page on each load, so the mark is there before the application
  // can look for it.
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('manager@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
  await page.goto(`${backend.url}/dashboard?tab=${tab}`)
  return page
}

test('a quote typed by keyboard becomes an order, and two people deliver it once', async ({ browser }) => {
  const page = await pageOf(browser, 'quotes')
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'New Quote' }).click()
  await dialog.getByLabel('Client').click()
  await page.getByRole('option', { name: /Hatfield/ }).click()
  await dialog.getByLabel('Description').click()
  await page.keyboard.type('ginger beer')
  // Enter picks from the list, so the option has to be there first; pressed too early, it would
  // leave plain text in the field.
  await expect(page.getByRole('option', { name: /Ginger beer/ })).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(dialog.getByLabel('Qty')).toBeFocused()
  await page.keyboard.type('10')
  // Enter passes through price and discount without typing, so what the product brought along
  // stays, and after the last field a second line opens.
  for (const field of ['Unit excl', 'Disc %']) {
    await page.keyboard.press('Enter')
    await expect(dialog.getByLabel(field)).toBeFocused()
  }
  await page.keyboard.press('Enter')
  await expect(dialog.getByLabel('Description').nth(1)).toBeFocused()
  // This text is not picked from the list: Enter has to accept it as it is and still move on to
  // the quantity.
  await page.keyboard.type('Crates by hand')
  await page.keyboard.press('Enter')
  await expect(dialog.getByLabel('Qty').nth(1)).toBeFocused()
  await expect(dialog.getByText('R300.00')).toBeVisible()
  await dialog.getByRole('button', { name: 'Create Quote' }).click()

  const quote = page.getByRole('row', { name: /Hatfield/ })
  await quote.getByRole('button', { name: 'Mark as sent' }).click()
  await quote.getByRole('button', { name: '→ Order' }).click()
  await page.getByRole('button', { name: 'Confirm', exact: true }).click()

  const colleague = await pageOf(browser, 'sales-orders')
  // Both forms are filled with 10 while nothing has been delivered, so the colleague's becomes
  // stale as soon as the other is submitted.
  for (const each of [colleague, page]) {
    await each.getByRole('button', { name: 'Deliver', exact: true }).click()
    await expect(each.getByLabel(/^Quantity of Ginger beer/)).toHaveValue('10')
  }
  await page.getByRole('button', { name: 'Create delivery note' }).click()
  await expect(page.getByText('Delivery note created')).toBeVisible()
  await colleague.getByRole('button', { name: 'Create delivery note' }).click()
  // The first note took all 10, so the server's remainder of 0 has to win over the 10 still
  // standing in this form.
  await expect(colleague.getByText(/^Only 0 of Ginger beer/)).toBeVisible()
  await expect(colleague.getByText('Nothing left to deliver on this order')).toBeVisible()
})
