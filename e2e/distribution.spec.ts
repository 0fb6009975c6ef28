/*
 * Opens a new branch as the owner, assigns it products through the per-branch picker, and then
 * sells one of them at that branch's own till. Screens do the work that is under test; the cashier
 * is put straight into the database, as a means to get there. Each stage needs the one before: the
 * picker offers the branch only once it exists, and the cashier needs its id.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, newPerson, startTestBackend } from '../backend/testing'
import { payCash, SHOP, sell, signInCashier } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

/**
 * Returns just the rows, and serves for updates too, where the result is ignored.
 */
const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

test('a new store sells what head office lists there in one go', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Franchise Command Center' })).toBeVisible()

  await page.goto(`${backend.url}/dashboard?tab=branches`)
  await page.getByRole('button', { name: 'Add Branch' }).click()
  await page.getByLabel('Branch Name').fill('Airport')
  await page.getByLabel('Branch Code').fill('AIR')
  await page.getByRole('button', { name: 'Create Branch' }).click()
  // The wait matters: loading the next address at once could break off the request that creates
  // the branch.
  await expect(page.getByText('Branch created successfully')).toBeVisible()

  await page.goto(`${backend.url}/dashboard?tab=stock-distribution`)
  await page.getByRole('tab', { name: 'Per-branch picker' }).click()
  await page.getByRole('combobox', { name: 'Branch' }).click()
  await page.getByRole('option', { name: 'Airport' }).click()
  await page.getByRole('button', { name: 'Select all (filtered)', exact: true }).click()
  await page.getByRole('button', { name: /^Save \(/ }).click()
  // The assignment must be stored before the till is launched, or the product might not be there
  // to sell.
  await expect(page.getByText(/change\(s\) applied/)).toBeVisible()

  // The branch was made through the screen, so its id and its tenant's id have to be read back by
  // the code typed above.
  const [branch] = await rows<{ id: string; customer_id: string }>(
    `select id, customer_id from branches where code = 'AIR'`,
  )
  const cashier = await newPerson(backend, 'cashier', {
    tenantId: branch!.customer_id,
    branchId: branch!.id,
    waiterCode: '5561',
  })
  // Gives the cashier a phone number that counts as verified, without going through a text
  // message.
  await rows(
    `update profiles set phone = '+27821234567', phone_mfa_verified_at = now() where id = $1`,
    cashier.id,
  )
  await page.goto(`${backend.url}/dashboard?tab=terminals`)
  await page.getByRole('button', { name: /^Launch AIR/ }).click()
  // Keeps the other values of `SHOP` and replaces only the code, which must equal the `waiterCode`
  // given to the new cashier.
  await signInCashier(page, { ...SHOP, code: '5561' })
  await page.getByRole('button', { name: /^Start Shift/ }).click()
  await sell(page, 'AA batteries 4')
  await payCash(page)
  // Polled, because the sale may reach the database after the till has finished with it. The
  // branch is new, so its only sale is this one and no filter by time is needed.
  await expect
    .poll(() => rows('select order_status from sales where branch_id = $1', branch!.id))
    .toEqual([{ order_status: 'completed' }])
})
