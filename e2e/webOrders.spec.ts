import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { linkShop } from '../backend/storefront/fixtures'
import { type StandInShop, startStandInShop } from '../backend/storefront/standIn'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, RESTAURANT } from './support/cashier'

let backend: Backend
let web: StandInShop

test.beforeAll(async () => {
  const settings = { TURNSTILE_BYPASS: 'true', WEB_SHOPS_ANYWHERE: 'true' }
  backend = await startTestBackend({ site: () => builtApplication(), settings })
  web = await startStandInShop()
  const { rows } = await backend.context.db.query<{ id: string; branchId: string }>(
    `select customer_id as id, branch_id as "branchId" from terminals join branches on branches.id = branch_id
     where username = 'cpt-t1'`,
  )
  await linkShop(backend, web, rows[0]!)
})
test.afterAll(async () => {
  await web.close()
  await backend.close()
})

// Two tills are set up for it.
test.setTimeout(60_000)

test.use({ viewport: { width: 1366, height: 768 } })

async function load(page: Page) {
  await page.getByRole('button', { name: /pending online order/ }).click()
  await page.getByRole('button', { name: /Load to POS/ }).click()
}

test('an order that was paid in the web shop is taken over by another till, and sold once', async ({
  page,
  browser,
}) => {
  await openTill(page, backend.url, 'cpt-t1', RESTAURANT)
  const bar = await (await browser.newContext({ viewport: { width: 1366, height: 768 } })).newPage()
  await openTill(bar, backend.url, 'cpt-t2', RESTAURANT)
  await web.order({ items: [{ name: 'Beef burger', quantity: 2, total: 170 }], delivery: 35 })
  await load(page)
  await expect(order(page).getByText('Beef burger')).toBeVisible()
  await load(bar)
  await bar.getByRole('button', { name: 'Take over' }).click()
  await expect(order(bar).getByText('Beef burger')).toBeVisible()
  for (const till of [bar, page]) {
    await order(till).getByRole('button', { name: 'Cash' }).click()
    await till.getByRole('dialog').getByRole('button', { name: 'Complete Sale' }).click()
  }
  await expect(page.getByText('Nothing was sold')).toBeVisible()
  const { rows } = await backend.context.db.query(
    `select total_amount::float as total from sales where payment_method = 'paid_online' and created_at > now() - interval '5 minutes'`,
  )
  expect(rows).toEqual([{ total: 205 }])
})
