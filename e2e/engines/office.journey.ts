/*
 * Checks two pieces of office work in a real browser and then in the database: a payment whose
 * answer is cut off, and a stocktake that is posted. Both sign in through `openOffice`, which
 * lands them on the dashboard tab they need.
 */
import { DEMO_PASSWORD } from '../../backend/seed/password'
import type { Screen } from './screen'
import { expect, test } from './test'

async function openOffice(device: Screen, site: string, email: string, address: string) {
  await device.open(`${site}/auth`)
  // Storage belongs to an origin, so the site must be open before the flag can be set.
  await device.driver.run(`localStorage.setItem('tillora_permissions_wizard_completed', 'true')`)
  await device.fill('Email', email)
  await device.fill('Password', `${DEMO_PASSWORD}\n`)
  await expect.poll(() => device.driver.run('return location.pathname')).toBe('/dashboard')
  await device.open(`${site}/dashboard?${address}`)
}

test('a client pays once although the line breaks in the middle of the answer', async ({ device, site }) => {
  const { query } = site.context.db
  const { rows } = await query<{ id: string }>(
    `select id from patron_accounts where status = 'active' limit 1`,
  )
  const payments = () =>
    query(
      `select amount::int from patron_account_transactions
       where account_id = $1 and transaction_type = 'payment'`,
      [rows[0]!.id],
    )
  await openOffice(device, site.url, 'owner@demo.tillora.test', `tab=accounts&id=${rows[0]!.id}`)
  await device.press('Record Payment')
  await device.fill('Amount', '100')
  // Set right before the request is sent, as it applies to the next matching POST and then clears
  // itself. The backend still books the payment.
  site.line.cutNextAnswerOf('record_account_payment')
  await device.type('\n')
  await device.sees('No answer came')
  await device.press('Record Payment')
  await device.sees('Payment of R100.00 recorded')
  // A payment is stored as a negative amount. One row after two submissions shows that the second
  // did not book again.
  expect((await payments()).rows).toEqual([{ amount: -100 }])
})

test('stock is counted by a sum, and posted', async ({ device, site }) => {
  await openOffice(device, site.url, 'shop@demo.tillora.test', 'tab=stocktakes')
  await device.press('New Stocktake')
  await device.press('Next')
  await device.press('Start Stocktake')
  // The field works out the sum: 90 + 6 = 96, the quantity expected in stock below.
  await device.fill('Counted AA batteries 4', '90+6\n')
  await device.press('Post to Stock')
  await device.press('Leave uncounted out')
  await device.press('Confirm & Post')
  const batteries = () =>
    site.context.db.query(
      `select quantity::int from branch_stock join products on products.id = product_id join branches on branches.id = branch_id
       where sku = 'POW-006' and branches.code = 'PTA'`,
    )
  await expect.poll(async () => (await batteries()).rows).toEqual([{ quantity: 96 }])
})
