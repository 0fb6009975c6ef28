/*
 * Receives one delivery from the first scan to the stock movements in the database. On the way it
 * presses Back twice with work unsaved, saves the draft, and loses the answer to the final
 * request. The screen must keep what was entered each time, and the database is asked at the end
 * because only it can tell whether the goods were booked once.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { SHOP } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()

const PACK_OF_SIX_COLAS = '6019900000014'
const POWER_BANK = '6009900003115'

test('a delivery is scanned and received once, though the line drops and somebody presses Back', async ({
  page,
}) => {
  // An init script runs before the page's own scripts, so the application finds the wizard marked
  // as completed from the start.
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(SHOP.manager)
  await page.getByLabel('Password').fill(SHOP.password)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Buy' }).click()
  await page.getByRole('link', { name: 'Receive / GRV' }).click()

  await page.getByRole('button', { name: 'Easy GRV' }).click()
  const dialog = page.getByRole('dialog', { name: /^Easy GRV/ })
  await dialog.getByRole('combobox', { name: 'Supplier' }).click()
  await page.getByRole('option', { name: 'Atlantic Beverages' }).click()
  const scanned = dialog.getByLabel(/^Scan a barcode/)
  for (const [code, name] of [
    [PACK_OF_SIX_COLAS, 'Cola 330 ml'],
    [POWER_BANK, 'Power bank'],
  ] as const) {
    await scanned.fill(code)
    await page.keyboard.press('Enter')
    // Each scan must have made its line before the same field is filled with the next code.
    await expect(dialog.getByLabel(`Quantity of ${name}`)).toBeVisible()
  }
  const keepEditing = page.getByRole('button', { name: 'Keep editing' })
  // Going back with lines entered must ask first, and after Keep editing the dialog still has to
  // create the draft from them.
  await page.goBack()
  await keepEditing.click()
  await dialog.getByRole('button', { name: 'Create draft GRV' }).click()

  const day = page.getByLabel('GRV Date')
  // Read before saving and compared afterwards, so a save that shifts the date by a day would
  // fail.
  const chosen = await day.inputValue()
  await page.getByLabel('Notes').fill('Two boxes')
  // Paper would say what was saved, and not what stands on the screen.
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await expect(page.getByRole('menuitem', { name: 'Print' })).toBeDisabled()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await expect(page.getByText('GRV updated')).toBeVisible()
  await expect(day).toHaveValue(chosen)

  const received = page.getByRole('button', { name: 'Mark Received' })
  await page.getByPlaceholder('Search or select product...').fill('Brown bread')
  await page.getByRole('option', { name: 'Brown bread' }).click()
  // The bread is chosen but not yet added as a line, and receiving now would leave it out.
  await expect(received).toBeDisabled()
  const entry = page.getByRole('group', { name: 'Add Line Item' })
  await entry.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByRole('button', { name: 'Save Changes' }).click()

  await page.getByLabel('Power bank 20 000 mAh').fill('PB-1')
  await page.keyboard.press('Enter')
  await page.goBack()
  await keepEditing.click()
  await page.route('**/sync-terminal-data', async (route) => {
    if (!route.request().postData()?.includes('receive_goods')) return route.continue()
    // The server carries out the request, and only then is the page cut off from the answer. All
    // other requests pass untouched, so just the receiving is in doubt.
    await route.fetch()
    await route.abort()
  })
  await received.click()
  await expect(page.getByText(/^No answer came/)).toBeVisible()
  await expect(page.getByRole('button', { name: 'Post' })).toBeVisible()
  const { rows } = await backend.context.db.query(
    `select sku, quantity::float from stock_movements join products on products.id = product_id
     where reference_type = 'grv' and moved_at > now() - interval '5 minutes' order by sku`,
  )
  // One scan of the pack counts six colas, while the bread and the power bank count one each.
  // Goods booked twice would add rows or change these quantities.
  expect(rows).toEqual([
    { sku: 'BRE-001', quantity: 1 },
    { sku: 'POW-002', quantity: 1 },
    { sku: 'SOF-001', quantity: 6 },
  ])
})
