/*
 * Follows one client from invoice through payment to statement, with every step in the owner's
 * dashboard. The figures build on each other: an invoice of 1150 and a payment of 1400 must leave
 * a credit of 250 in both the aging report and the statement. In between, the answer to the
 * payment request is lost once, and the repeated request must not book the money again.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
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

test('a client is invoiced, pays once although the answer is lost, and gets his statement', async ({
  page,
}) => {
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Continue Anyway' }).click()
  await page.goto(`${backend.url}/dashboard?tab=debtors`)
  const tab = (name: string) => page.getByRole('tab', { name }).click()
  const chooseClient = async (name: string) => {
    await page.getByRole('dialog').getByRole('combobox').first().click()
    await page.getByRole('option', { name }).click()
  }

  await tab('Invoices')
  await page.getByRole('button', { name: 'New Invoice' }).click()
  await chooseClient('Hatfield High School')
  await page.getByPlaceholder('Type to search products, or free-text…').fill('Prize-giving')
  await page.keyboard.press('Tab')
  await page.getByRole('textbox', { name: 'Unit excl' }).fill('1000')
  await page.getByRole('button', { name: 'Create Invoice' }).click()
  // The price was entered without tax: 1000 plus 15% is 1150.
  await expect(page.getByRole('row', { name: 'INV-000001' })).toContainText('R1 150.00')

  await tab('Payments')
  await page.getByRole('button', { name: 'Record Payment' }).click()
  await chooseClient('Hatfield High School')
  await page.getByLabel('Amount (R)').fill('1400')
  await page.getByRole('button', { name: 'Auto-allocate (FIFO)' }).click()
  // Only what the invoice is short of is allocated, so 1400 − 1150 = 250 of the payment stays
  // unallocated.
  await expect(page.getByLabel('Allocate to INV-000001')).toHaveValue('1150.00')
  await page.route(
    '**/functions/v1/sales-documents',
    async (route) => {
      // `fetch` lets the backend really carry out the request; `abort` then hides the answer from
      // the page. Aborting alone would only test a payment that never arrived.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  const record = page.getByRole('dialog').getByRole('button', { name: 'Record Payment' })
  await record.click()
  await expect(page.getByText('No answer came')).toBeVisible()
  // The route was good for one request, so this second press reaches the backend and gets its
  // answer back.
  await record.click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByRole('row', { name: 'Hatfield' })).toHaveCount(1)

  await tab('Aging Report')
  // 1150 − 1400 = −250. Had the repeat been booked as well, it would be 1150 − 2800 = −1650. The
  // report puts the minus sign before the R, the statement a hyphen after it, so the two texts
  // differ.
  await expect(page.getByRole('row', { name: 'Hatfield' })).toContainText('−R250.00')
  await tab('Statements')
  await page.getByRole('button', { name: 'Statement run' }).click()
  await page.getByRole('row', { name: 'Hatfield' }).click()
  const statement = page.getByRole('dialog', { name: 'Statement of Account' })
  await expect(statement.getByRole('row', { name: 'Balance due' })).toContainText('R-250.00')
})
