import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, payCash, SHOP, sell, signInCashier } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

async function sellBatteries(till: Page, times: number) {
  for (let sold = 0; sold < times; sold++) {
    await sell(till, 'AA batteries')
    await payCash(till)
    await signInCashier(till)
  }
}

test('a count comes out right while one till sells and another one has no line', async ({ browser }) => {
  const { query } = backend.context.db
  const ofBatteries = `product_id = (select id from products where sku = 'POW-006')
    and branch_id = (select branch_id from terminals where username = 'pta-t1')`
  const stock = async () =>
    (await query<{ quantity: number }>(`select quantity from branch_stock where ${ofBatteries}`)).rows[0]!
      .quantity
  await query(`update branch_stock set quantity = 100 where ${ofBatteries}`)
  const open = async () => (await browser.newContext()).newPage()
  const [office, till, remote] = [await open(), await open(), await open()]
  await openTill(till, backend.url, 'pta-t1')
  await openTill(remote, backend.url, 'pta-t2')
  await remote.context().setOffline(true)
  await sellBatteries(remote, 2)
  await sellBatteries(till, 2)
  await expect.poll(stock).toBe(98)

  await office.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await office.goto(`${backend.url}/auth`)
  await office.getByLabel('Email').fill(SHOP.manager)
  await office.getByLabel('Password').fill(SHOP.password)
  await office.keyboard.press('Enter')
  await office.waitForURL(/dashboard/)
  await office.goto(`${backend.url}/dashboard?tab=stocktakes`)
  await office.getByRole('button', { name: 'New Stocktake' }).click()
  await office.getByRole('button', { name: 'Next' }).click()
  await office.getByRole('button', { name: 'Start Stocktake' }).click()
  const count = office.getByLabel('Counted AA batteries 4')
  await count.fill('90+6')
  await count.press('Enter')
  await expect(count).toHaveValue('96')
  await sellBatteries(till, 4)
  await expect.poll(stock).toBe(94)

  await office.getByRole('button', { name: 'Post to Stock' }).click()
  await expect(office.getByRole('dialog').getByText(/PTA-T2 — last/i)).toBeVisible()
  await office.getByText('Leave uncounted out').click()
  await office.getByRole('button', { name: 'Confirm & Post' }).click()
  await expect.poll(stock).toBe(92)

  await remote.context().setOffline(false)
  const arrived = async () =>
    (
      await query<{ sales: number; balance: number }>(
        `select count(*) filter (where reference_type = 'sale' and created_at > now() - interval '1 hour')::int as sales,
           sum(quantity)::int as balance
         from stock_movements where ${ofBatteries}`,
      )
    ).rows[0]
  await expect.poll(arrived, { timeout: 90_000 }).toMatchObject({ sales: 8 })
  expect(await stock()).toBe(92)
})
