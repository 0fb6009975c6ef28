/*
 * Changes prices and loyalty settings directly in the database while tills stand open, and checks
 * that they follow without a reload. The first test keeps a till in each of two branches and rings
 * up the same pie before and after a price change. The second removes the loyalty programme, opens
 * a till without it and puts the same row back.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, payCash, RESTAURANT, SHOP, sell } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

const sql = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)

/** A till of each branch, with a pie that both sell at R50. */
async function openTills(pages: Page[]) {
  // One product is inserted, for the customer that branch PTA belongs to, and then a price row for
  // each of the two branches. The join on `customer_id` finds both because they share that
  // customer.
  await sql(`
    with pie as (
      insert into products (customer_id, name, sku, retail_incl)
      select customer_id, 'Springbok pie', 'PIE', 50 from branches where code = 'PTA' returning id, customer_id)
    insert into branch_products (branch_id, product_id, price)
    select b.id, pie.id, 50 from pie join branches b using (customer_id) where b.code in ('PTA', 'CPT')`)
  await openTill(pages[0]!, backend.url, 'pta-t1', SHOP)
  await openTill(pages[1]!, backend.url, 'cpt-t1', RESTAURANT)
}

test('open tills ask a new price within seconds, and what was rung up keeps its own', async ({ browser }) => {
  // A context for each till, so that they share neither session nor storage.
  const pages = await Promise.all([0, 1].map(async () => (await browser.newContext()).newPage()))
  await openTills(pages)
  for (const page of pages) await sell(page, 'Springbok pie')
  // The pie already stands in both orders at R50. This statement touches the product's row alone,
  // yet both tills must show 55.
  await sql(`update products set retail_incl = 55 where sku = 'PIE'`)
  for (const page of pages) {
    const tile = page.getByRole('region', { name: 'Products' }).getByRole('button', { name: 'Springbok pie' })
    await expect(tile.getByText('55.00')).toBeVisible({ timeout: 5000 })
    await tile.click()
    await expect(order(page).getByText('R50.00 ea')).toBeVisible()
    await expect(order(page).getByText('R55.00 ea')).toBeVisible()
    // The line from before the change and the one after it: 50 + 55 = 105.
    await expect(order(page)).toContainText('R105.00')
  }
})

test('a member earns points at an open till as soon as the office has begun its programme', async ({
  page,
}) => {
  // The deleted row is kept, so that the very same settings can be inserted again later.
  const {
    rows: [programme],
  } = await sql(`delete from loyalty_settings using branches
    where branches.customer_id = loyalty_settings.customer_id and branches.code = 'PTA' returning loyalty_settings.*`)
  await openTill(page, backend.url, 'pta-t2', SHOP)
  await page.getByRole('button', { name: 'Link loyalty member' }).click()
  await page.getByPlaceholder(/client code/).fill('Zinhle')
  await page.keyboard.press('Enter')
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /Zinhle Radebe/ })
    .click()
  // No sign of it stands on the till before somebody pays.
  const isTold = page.waitForResponse((reply) => reply.url().endsWith('/terminal-bootstrap-data'))
  await sql(
    'insert into loyalty_settings select * from jsonb_populate_record(null::loyalty_settings, $1)',
    programme,
  )
  await isTold
  await sell(page, 'Sourdough loaf')
  await payCash(page)
  await expect(page.getByText(/loyalty points earned/)).toBeVisible()
})
