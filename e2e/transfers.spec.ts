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

async function transfersOf(browser: Browser, account: string) {
  const context = await browser.newContext()
  const page = await context.newPage()
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(`${account}@demo.tillora.test`)
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
  await page.goto(`${backend.url}/dashboard?tab=transfers`)
  return page
}

test('what one branch sends another counts in, and whoever comes second is told', async ({ browser }) => {
  const source = await transfersOf(browser, 'shop')
  const dialog = source.getByRole('dialog')
  await source.getByRole('button', { name: 'New Transfer' }).click()
  for (const [end, branch] of [
    ['From Branch', /Market Pretoria/],
    ['To Branch', /Kitchen Cape Town/],
  ] as const) {
    await dialog.getByLabel(end).click()
    await source.getByRole('option', { name: branch }).click()
  }
  await dialog.getByRole('button', { name: 'Create Transfer' }).click()

  const product = dialog.getByLabel('Product (from source branch stock)')
  for (const [name, quantity] of [
    ['Ginger beer', '24'],
    ['Power bank', '2'],
  ] as const) {
    await expect(product).toBeFocused()
    await source.keyboard.type(name)
    await source.getByRole('option', { name }).click()
    await dialog.getByLabel(/^Qty \(/).fill(quantity)
    await dialog.getByRole('button', { name: 'Add', exact: true }).click()
  }
  for (const serial of ['PTA001', 'PTA002']) {
    await dialog.getByLabel('Serial number', { exact: true }).fill(serial)
    await source.getByRole('option', { name: serial }).click()
    await expect(dialog.getByRole('button', { name: new RegExp(`Remove .*${serial}`) })).toBeVisible()
  }
  await dialog.getByRole('button', { name: 'Dispatch' }).click()

  const office = await transfersOf(browser, 'owner')
  await office.getByRole('button', { name: 'Receive' }).click()
  const destination = await transfersOf(browser, 'manager')
  await destination.getByRole('button', { name: 'Receive' }).click()
  await destination.getByLabel(/^Received of Ginger beer/).fill('23')
  await destination.getByRole('checkbox', { name: /PTA002/ }).click()
  await destination.getByRole('button', { name: 'Confirm Receipt' }).click()
  await expect(destination.getByText('No active transfers.')).toBeVisible()

  await office.getByRole('button', { name: 'Confirm Receipt' }).click()
  await expect(office.getByText(/This transfer is received already/)).toBeVisible()
  const { rows } = await backend.context.db.query(
    `select serial_number, branches.code, stock_units.status from stock_units join branches on branches.id = branch_id
     where serial_number in ('POW-002-PTA001', 'POW-002-PTA002') order by 1`,
  )
  expect(rows.map(Object.values)).toEqual([
    ['POW-002-PTA001', 'CPT', 'in_stock'],
    ['POW-002-PTA002', 'PTA', 'in_stock'],
  ])
})
