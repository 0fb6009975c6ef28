/*
 * Exercises the products page of the office: adding by keyboard and scanner, changing prices with
 * the branches' consent, deactivating what was sold, and selling a pack by its own barcode.
 * Helpers sign in, open a product's card and save it, while `sql` prepares rows and reads back
 * what was stored. The tests share one database, so each works with products of its own. The last
 * one also keeps a till open, to follow a new unit from the office to the sale and back into the
 * stock history.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, payCash } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.use({ viewport: { width: 1366, height: 768 } })

const sql = async (text: string) => (await backend.context.db.query<Record<string, unknown>>(text)).rows

async function openProducts(page: Page, account: string) {
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(`${account}@demo.tillora.test`)
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
  await page.goto(`${backend.url}/dashboard?tab=products`)
  // The fourth row is visible only once products have been loaded, as a heading alone would make a
  // single row.
  await expect(page.getByRole('row').nth(3)).toBeVisible()
}

async function openCard(page: Page, name: string) {
  await page.getByRole('searchbox').fill(name)
  await page.getByRole('row', { name: new RegExp(name) }).click()
  await expect(page.getByRole('dialog', { name: new RegExp(name) })).toBeVisible()
}

/**
 * The closed dialog is the sign that the card was saved. A card with a fault or an open question
 * would stay.
 */
const save = async (page: Page) => {
  await page.getByRole('button', { name: 'Save Stock Card' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
}

test('products are added one after the other by keyboard alone, and found by a scan', async ({ page }) => {
  await openProducts(page, 'owner')
  // The only time that focus is set by hand. From here on Enter must open the form, and saving
  // must bring the focus back to this button for the next product.
  await page.getByRole('button', { name: 'Add Product' }).focus()
  for (const name of ['Rooibos rusks', 'Buttermilk rusks']) {
    await page.keyboard.press('Enter')
    await expect(page.getByLabel('SKU *')).toBeFocused()
    await page.keyboard.type(name)
    await page.keyboard.press('Tab')
    await page.keyboard.type(name)
    const price = page.getByLabel('Sell Price (Incl VAT) *')
    // Tabs forward until the price has the focus, eight times at most, so that fields may be added
    // in between without breaking the test. If the price is not reached, the typing goes elsewhere
    // and the row expected below does not appear.
    for (let tabs = 0; tabs < 8 && !(await price.evaluate((field) => field.matches(':focus'))); tabs++) {
      await page.keyboard.press('Tab')
    }
    await page.keyboard.type('45.50')
    await page.keyboard.press('Enter')
    // Without this the second round's Enter would have nothing to open.
    await expect(page.getByRole('button', { name: 'Add Product' })).toBeFocused()
    await expect(page.getByRole('row', { name: new RegExp(`${name}.*R45.50`) })).toBeVisible()
  }

  // The barcode is added behind the page's back, so the scan cannot be answered from what the page
  // had loaded before.
  await sql(`insert into product_barcodes (product_id, barcode)
    select id, '6009801234567' from products where name = 'Rooibos rusks'`)
  // A scanner types wherever the focus is.
  await page.keyboard.type('6009801234567')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog', { name: /Rooibos rusks/ })).toBeVisible()
})

test('a new price names the branches that give up their own, and a fault on another tab is shown', async ({
  page,
}) => {
  // The pie costs 50, and so it does in CPT, while PTA asks 65. Only PTA therefore has a price of
  // its own to lose.
  await sql(`with pie as (
      insert into products (customer_id, name, sku, retail_incl)
      select customer_id, 'Springbok pie', 'PIE', 50 from branches where code = 'PTA' returning id, customer_id)
    insert into branch_products (branch_id, product_id, price)
    select b.id, pie.id, case b.code when 'PTA' then 65 else 50 end
    from pie join branches b using (customer_id) where b.code in ('PTA', 'CPT')`)
  // Sorted by price, so the result does not tell which branch is which: [50, 65] means that both
  // are as they were inserted.
  const prices = async () =>
    (
      await sql(`select l.price from branch_products l join products p on p.id = l.product_id
        where p.sku = 'PIE' order by l.price`)
    ).map(({ price }) => price)
  await openProducts(page, 'owner')

  await openCard(page, 'Springbok pie')
  await page.getByLabel('Invoice Description').fill('With gravy')
  await save(page)
  // A save that leaves the price alone must not level the branches' prices.
  expect(await prices()).toEqual([50, 65])

  await openCard(page, 'Springbok pie')
  // The name is emptied on one tab before the price is changed on another, so the save meets a
  // fault that is out of sight.
  await page.getByLabel('Product Name').fill('')
  await page.getByRole('tab', { name: 'Pricing' }).click()
  await page.getByLabel('Sell Price (Incl VAT)').fill('55')
  await page.getByRole('button', { name: 'Save Stock Card' }).click()
  const question = page.getByRole('alertdialog')
  // Pretoria goes from its own 65 to 55. The question comes before the fault in the name is shown.
  await expect(question).toContainText('Tillora Market Pretoria: R65.00 becomes R55.00')
  await question.getByRole('button', { name: 'Change Prices' }).click()
  // Consent alone saves nothing while the name is missing. The card goes back to the tab with the
  // fault and puts the focus in the field, which is why the name can simply be typed below.
  await expect(page.getByLabel('Product Name')).toBeFocused()
  expect(await prices()).toEqual([50, 65])

  await page.keyboard.type('Springbok pie')
  await page.getByRole('button', { name: 'Save Stock Card' }).click()
  // The earlier consent does not carry over to the second attempt, so the question has to be
  // answered again.
  await question.getByRole('button', { name: 'Change Prices' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  // Now both branches ask the new price, the one that followed the product and the one that gave
  // up its own.
  expect(await prices()).toEqual([55, 55])
})

test('a sold product is deactivated in place of being deleted', async ({ page }) => {
  const name = 'Tomatoes'
  await openProducts(page, 'owner')
  await page.getByRole('searchbox').fill(name)
  await page.getByRole('button', { name: `More for ${name}` }).click()
  await page.getByRole('menuitem', { name: 'Delete Product' }).click()
  // Deleting is asked for first. The answer is a second dialog that offers to deactivate, because
  // the product has been sold.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Deactivate' }).click()
  await expect(page.getByRole('row', { name: new RegExp(`${name}.*Inactive`) })).toBeVisible()
})

test('six tins with a code and a price of their own are sold by a scan, and missed by the stock', async ({
  page,
  browser,
}) => {
  test.slow()
  const till = await (await browser.newContext()).newPage()
  // The till is open before the unit exists, so the scan below proves that it learns of new units
  // without a reload.
  await openTill(till, backend.url, 'pta-t1')
  await expect(till.getByPlaceholder(/^Search/)).toBeVisible()

  await openProducts(page, 'shop')
  await openCard(page, 'Baked beans 410 g')
  await page.getByRole('tab', { name: 'Sell Units' }).click()
  await page.getByRole('button', { name: 'Add Unit' }).click()
  const unit = page.getByRole('dialog', { name: 'Add Unit' })
  await unit.getByLabel('Unit Name').fill('6-Pack')
  await unit.getByLabel('Barcode').focus()
  // A scanner's Enter saves nothing: the price is still to come.
  await page.keyboard.type('6001234500006')
  await page.keyboard.press('Enter')
  await unit.getByLabel('Qty per Unit').fill('6')
  await unit.getByLabel('Sell Price').fill('84.99')
  // The dialog is still open after the scanner's Enter, or its fields could not have been filled
  // and this button not found.
  await unit.getByRole('button', { name: 'Add Unit' }).click()
  await expect(page.getByRole('row', { name: /6-Pack.*R84.99/ })).toBeVisible()

  // No field is clicked first: the till must take the scan wherever the focus happens to be.
  await till.keyboard.type('6001234500006')
  await till.keyboard.press('Enter')
  await expect(order(till)).toContainText('Baked beans 410 g (6-Pack)')
  await expect(order(till)).toContainText('R84.99')
  await payCash(till)

  await page.getByRole('tab', { name: 'Stock History' }).click()
  // The newest sale is the one just paid, and its number ties the row in the stock history to it.
  const [latest] = await sql(`select order_number from sales order by created_at desc limit 1`)
  // One pack was sold at six tins each, so the stock falls by 1 × 6. The pattern holds a true
  // minus sign and not a hyphen, as the page shows it.
  await expect(page.getByRole('row', { name: new RegExp(`Sale.*${latest!.order_number}.*−6`) })).toBeVisible()
})
