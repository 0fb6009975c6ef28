/*
 * Follows one table through two tills that share a backend. The first till seats the guests and
 * saves an order, the second adds to it, and the first moves the guests to another table and takes
 * the money. Each step waits for what the one before shows on screen, because the tills know of
 * each other's work only through what was saved. A query at the end checks the sale that is left.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, payCash, RESTAURANT, sell } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

// Two tills are set up for it.
test.slow()

test.use({ viewport: { width: 1024, height: 768 } })

/**
 * Exact, or "Table 6" would also match names that merely contain it, such as "Table 60".
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()

async function openFloor(page: Page) {
  await order(page).getByRole('button', { name: 'Tables' }).click()
  await expect(page.getByRole('dialog', { name: 'Floor Plan' })).toBeVisible()
}

/** To the order of a table that has one. */
async function openTable(page: Page, number: string) {
  // Waits for the plan to open and then to close, so that what follows acts on the order and not
  // on the dialog above it.
  await openFloor(page)
  await press(page, `Table ${number}`)
  await expect(page.getByRole('dialog')).toBeHidden()
}

test('guests are seated, served from two tills, moved, and pay once', async ({ page, browser }) => {
  await openTill(page, backend.url, 'cpt-t1', RESTAURANT)
  // A context of its own keeps the second till's sign-in apart from the first's.
  const bar = await (await browser.newContext({ viewport: { width: 1366, height: 768 } })).newPage()
  await openTill(bar, backend.url, 'cpt-t2', RESTAURANT)

  await openFloor(page)
  await press(page, 'Table 6')
  // One press makes the party three, which the next button's name confirms and the sale has to
  // repeat as its guest count.
  await press(page, 'One guest more')
  await press(page, 'Seat 3 Guests')
  await expect(order(page).getByText('Table 6')).toBeVisible()
  await sell(page, 'Ginger beer 330 ml')
  await order(page).getByRole('button', { name: 'Save' }).click()
  // The order empties once it is saved; the other till must not look for it sooner.
  await expect(order(page).getByText('No items in order')).toBeVisible()

  await openTable(bar, '6')
  await expect(order(bar).getByText('Ginger beer 330 ml')).toBeVisible()
  await sell(bar, 'Tonic water 200 ml')
  await order(bar).getByRole('button', { name: 'Save' }).click()
  await expect(order(bar).getByText('No items in order')).toBeVisible()

  await openFloor(page)
  await press(page, 'Move Table')
  await press(page, 'Table 6')
  await press(page, 'Table 9')
  await expect(page.getByText('Transferred Table 6 → Table 9')).toBeVisible()
  // The plan is still open after the move, so the table is pressed without opening it again.
  await press(page, 'Table 9')
  await expect(order(page).getByText('Tonic water 200 ml')).toBeVisible()
  await payCash(page)

  // One row is expected for both table numbers together: a second payment, or a sale left at table
  // 6, would add another. Its two lines are one from each till, and the till is the one that took
  // the money.
  const { rows } = await backend.context.db.query(
    `select s.payment_status as status, s.table_number as table, s.guest_count as guests, t.username as till,
       (select count(*)::int from sale_items where sale_id = s.id) as lines,
       (select count(*)::int from pos_tables where branch_id = s.branch_id and status <> 'available') as taken
     from sales s join terminals t on t.id = s.terminal_id
     where s.table_number in ('6', '9') and s.created_at > now() - interval '1 hour'`,
  )
  // The demonstration company's own two tables are still eating.
  expect(rows).toEqual([{ status: 'completed', table: '9', guests: 3, till: 'cpt-t1', lines: 2, taken: 2 }])
})
