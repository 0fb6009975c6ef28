/*
 * Builds a recipe on the production page, follows its cost through editing and into a second dish,
 * then sells the dish and checks the ingredient's stock. The products are put straight into the
 * database, and the recipe is made through the screen. One set of figures runs through the whole
 * test: the line cost, the quantity in kilograms and the stock left at the end all come from the
 * same 160 and 5 per cent. The recipe must be stored before the till sells, or there would be
 * nothing to deduct.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, payCash, SHOP, sell } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

/**
 * Its row type fits the stock query at the end; the insert below ignores the result.
 */
const sql = (text: string) => backend.context.db.query<{ quantity: number }>(text)

test('a dish costs what its ingredients do, and each one sold takes them from the shelf', async ({
  page,
  browser,
}) => {
  // One statement makes three products, lists them at the PTA branch and stocks the mince. Later
  // parts read the new products through "returning", because in Postgres the parts of a statement
  // can't see each other's changes in the tables. The part named listed runs although nothing
  // selects from it. A retail price of 0 marks the ingredient, so the mince alone gets 10 kg on
  // the shelf.
  await sql(`
    with made as (
      insert into products (customer_id, name, sku, sold_unit, cost_excl, retail_incl)
      select customer_id, dish.* from branches, (values
        ('Springbok mince', 'MINCE', 'kg', 95, 0), ('Springbok burger', 'DISH', 'each', 0, 85),
        ('Bushveld platter', 'PLATTER', 'each', 0, 180)
      ) dish where code = 'PTA' returning id, retail_incl)
    , listed as (
      insert into branch_products (branch_id, product_id, price)
      select b.id, made.id, retail_incl from made, branches b where code = 'PTA')
    insert into branch_stock (branch_id, product_id, quantity)
    select b.id, made.id, 10 from made, branches b where code = 'PTA' and retail_incl = 0`)
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
  await page.goto(`${backend.url}/dashboard?tab=production`)
  await page.getByLabel('Search products...').fill('springbok burger')
  await page.keyboard.press('Enter')
  // Exact matching keeps out other buttons whose names merely contain "Add".
  await page.getByRole('button', { name: 'Add', exact: true }).click()

  const dialog = page.getByRole('dialog')
  await dialog.getByLabel(/^Search by name/).fill('mince')
  await dialog.getByRole('option', { name: 'Springbok mince' }).click()
  await dialog.getByLabel('Quantity').fill('160')
  await dialog.getByLabel('Waste Factor %').fill('5')
  // 160 g and 5% waste make 0.160 × 1.05 = 0.168 kg, and at R95 a kilogram that is R15.96.
  await expect(dialog.getByRole('region', { name: 'Estimated line cost' })).toContainText('R15.96')
  await dialog.getByRole('button', { name: 'Add Component' }).click()
  const line = page.getByRole('row', { name: /Springbok mince/ })
  await expect(line).toContainText('0.168 kg')

  // The cost follows each key, and what was typed isn't lost by a wrong step.
  await line.getByRole('button', { name: /^Edit/ }).click()
  // The keys go to whatever has the focus, so Edit has to put it in the quantity field with the
  // old value ready to be replaced. Then 0.200 × 1.05 × 95 gives R19.95; digits added to 160 would
  // give another cost.
  await page.keyboard.type('200')
  await expect(page.getByRole('row', { name: 'Total Recipe Cost' })).toContainText('R19.95')
  // Going back with an unsaved edit must raise a question instead of leaving. Keeping the edit and
  // then cancelling it brings back the stored cost.
  await page.goBack()
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByRole('row', { name: 'Total Recipe Cost' })).toContainText('R15.96')

  // What the kitchen makes has no cost of its own, and nobody has to remember that.
  await page.getByLabel('Search products...').fill('platter')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await dialog.getByLabel(/^Search by name/).fill('springbok burger')
  await dialog.getByRole('option', { name: 'Springbok burger' }).click()
  // The burger was inserted with a cost of 0, so R15.96 can come only from its recipe.
  await expect(dialog.getByRole('region', { name: 'Estimated line cost' })).toContainText('R15.96')
  // Escape doesn't drop the half-made component silently: the dialog asks, and Discard leaves the
  // platter without it.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Discard' }).click()

  const till = await (await browser.newContext()).newPage()
  await openTill(till, backend.url, 'pta-t1', SHOP)
  await sell(till, 'Springbok burger')
  await payCash(till)
  // Reads the mince afresh for every poll, and gives undefined if there is no stock row.
  const left = async () => {
    const { rows } = await sql(
      `select quantity::float8 from branch_stock join products p on p.id = product_id where sku = 'MINCE'`,
    )
    return rows[0]?.quantity
  }
  // One burger takes the wasted part too: 10 − 0.168 = 9.832, not 9.84.
  await expect.poll(left).toBe(9.832)
})
