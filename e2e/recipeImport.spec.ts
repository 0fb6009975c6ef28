/*
 * Uploads workbooks to the recipe import as an owner, first two that must be turned away and then
 * a real costing, and afterwards sells the imported dishes on a till. The office and the till run
 * in separate browser contexts, so their sign-ins don't mix, and they meet in the one backend. The
 * proof is in the database: paying for the dishes has to move the stock of their ingredients, not
 * of the dishes.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { burgerBar, excelFile } from '../src/catalogue/recipe-import/fixtures'
import { openTill, order, payCash, RESTAURANT, sell } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

// Triples the time limit, as an import, a till set-up and a sale run in one test.
test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

/**
 * Signs in and stops at the Recipes tab.
 */
async function openImports(page: Page) {
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(RESTAURANT.password)
  await page.keyboard.press('Enter')
  // The click waits for a button that comes after sign-in, so the goto below can't cut the sign-in
  // short.
  await page.getByRole('button', { name: 'Continue Anyway' }).click()
  await page.goto(`${backend.url}/dashboard?tab=import-module`)
  await page.getByRole('tab', { name: 'Recipes' }).click()
}

/**
 * Lists the three ingredients as "name quantity", sorted by name so that the comparison doesn't
 * hang on row order. Rows at zero are left out, so a product whose stock hasn't moved from nothing
 * doesn't appear.
 */
const onHand = async () => {
  const { rows } = await backend.context.db.query<{ name: string; quantity: number }>(
    `select p.name, s.quantity::float from branch_stock s join products p on p.id = s.product_id
     where p.name in ('Beef', 'Bun', 'Cola 330ml') and s.quantity <> 0 order by p.name`,
  )
  return rows.map(({ name, quantity }) => `${name} ${quantity}`)
}

test('an owner imports the costing that he keeps in Excel, and his tills sell by its recipes', async ({
  browser,
}) => {
  const office = await (await browser.newContext()).newPage()
  await openImports(office)
  const file = { name: 'costing.xls', mimeType: 'application/vnd.ms-excel' }
  // Each call replaces the file in the same input under the same name, so the outcomes differ by
  // content alone.
  const choose = (buffer: Uint8Array) =>
    office.getByLabel('Workbooks').setInputFiles({ ...file, buffer: Buffer.from(buffer) })
  // A hundred zero bytes have an .xls name but no workbook inside, so parsing itself has to fail.
  await choose(new Uint8Array(100))
  await expect(office.getByText('Failed to parse: This is not an Excel workbook')).toBeVisible()
  // This workbook can be read but holds no recipe, which is a different answer from a parse
  // failure and leaves the import button disabled.
  await choose(excelFile({ Prices: [['Milk', 20]] }))
  await expect(office.getByText('Nothing to import was found')).toBeVisible()
  await expect(office.getByRole('button', { name: 'Import everything' })).toBeDisabled()
  await office.getByRole('button', { name: 'Back' }).click()
  await choose(excelFile(burgerBar, 'biff8'))
  await expect(office.getByRole('row', { name: /Braai Burger R95.00 R72.50/ })).toBeVisible()
  await office.getByRole('button', { name: 'Import everything' }).click()
  await expect(office.getByRole('heading', { name: 'Import Complete' })).toBeVisible()

  const till = await (await browser.newContext()).newPage()
  await openTill(till, backend.url, 'cpt-t1', RESTAURANT)
  await sell(till, 'Braai Burger')
  await till
    .getByRole('region', { name: 'Products' })
    .getByRole('button', { name: /Braai Burger Meal/ })
    .click()
  // There is nothing to choose, which a till that was set up just now may not know yet.
  const add = till.getByRole('button', { name: /^Add to Order/ })
  // Either the dialog's button or the finished order line may come first. Both can match at once,
  // and first() keeps the locator from failing on two elements.
  await add.or(order(till).getByText('Braai Burger Meal')).first().waitFor()
  // isVisible answers at once without waiting, so it means something only after the wait above.
  if (await add.isVisible()) await add.click()
  // The two prices of the imported row add up to the order: 95.00 + 72.50 = 167.50.
  await expect(order(till)).toContainText('R167.50')
  await payCash(till)
  // Nothing was on hand, so the sale takes stock below zero: two buns for the two dishes, and one
  // cola.
  await expect.poll(onHand).toEqual(['Beef -0.3', 'Bun -2', 'Cola 330ml -1'])
})
