import { type BrowserContext, expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, payCash, sell, signInCashier } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

// A whole working day, from the box to the second customer.
test.slow()

test.use({ viewport: { width: 1366, height: 768 } })

async function salesSince(start: Date) {
  const { rows } = await backend.context.db.query<{ total: string; status: string; lines: number }>(
    `select s.total_amount as total, s.order_status as status,
       (select count(*)::int from sale_items i where i.sale_id = s.id) as lines
     from sales s join terminals t on t.id = s.terminal_id
     where t.username = 'pta-t1' and s.created_at > $1 order by s.created_at`,
    [start],
  )
  return rows
}

const cable = (device: BrowserContext, isIn: boolean) => device.setOffline(!isIn)

test('a cashier sells with and without a line, and each sale arrives once', async ({ page, context }) => {
  const start = new Date()
  const sales = () => salesSince(start)
  await openTill(page, backend.url, 'pta-t1')

  await sell(page, 'Brown bread')
  await payCash(page)
  await expect.poll(sales).toHaveLength(1)

  await signInCashier(page)
  await sell(page, 'Brown bread')
  await cable(context, false)
  await payCash(page)
  await signInCashier(page)
  await expect(order(page).getByText('No items in order')).toBeVisible()
  expect(await sales()).toHaveLength(1)

  await cable(context, true)
  await expect.poll(sales, { timeout: 60_000 }).toHaveLength(2)
  const [first, second] = await sales()
  expect(first).toMatchObject({ status: 'completed', lines: 1 })
  expect(second).toEqual(first)
})

test('an order that a power cut interrupts is found in the held orders', async ({ page, context }) => {
  await openTill(page, backend.url, 'pta-t2')
  await sell(page, 'Brown bread')
  // No warning and no last words: the page is simply gone.
  await page.close({ runBeforeUnload: false })
  const restarted = await context.newPage()
  await restarted.goto(`${backend.url}/pos`)
  await expect(restarted.getByText('Previous unfinished sale recovered')).toBeVisible()
  const held = async () => {
    const { rows } = await backend.context.db.query(
      `select cart_data->0->>'name' as name from held_orders where customer_name like 'Recovered%'`,
    )
    return rows
  }
  await expect.poll(held).toEqual([{ name: 'Brown bread 700 g' }])
})
