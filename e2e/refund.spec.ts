/*
 * Sells two items on a till, refunds one for cash and puts the value of the other towards a new
 * purchase. The browser plays the cashier and the receipt scanner, and the sales table is polled
 * after each payment, since a row may arrive later than the screen changes. The order number and
 * total of the first sale are read from the database and typed back in as the receipt's code. Both
 * refunds go through reason, tender and manager approval, and they part ways at the last dialog,
 * where money is given back or the dialog is closed.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, payCash, sell, signInCashier } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.use({ viewport: { width: 1024, height: 768 } })

const MANAGER = '6284'

/**
 * Dialogs can lie over one another; the last in the document is the one that gets the click.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('dialog').last().getByRole('button', { name }).click()

/**
 * Waiting for the dialog comes first, because the typed digits go to whatever has the focus at
 * that moment.
 */
async function allow(page: Page) {
  await page.getByRole('dialog', { name: 'Manager Override Required' }).waitFor()
  await page.keyboard.type(MANAGER)
  await page.keyboard.press('Enter')
}

/**
 * The title is matched exactly, so another product that contains the name can't be taken instead.
 * The weight is typed as given, and '.75' without a leading zero has to count.
 */
async function weigh(page: Page, name: string, kilograms: string) {
  await page.getByPlaceholder(/^Search/).fill(name)
  await page.getByTitle(name, { exact: true }).click()
  await page.getByLabel('Weight in kg').fill(kilograms)
  await page.keyboard.press('Enter')
}

test('a customer brings goods back with his receipt, gets money for some and exchanges the rest', async ({
  page,
}) => {
  await openTill(page, backend.url, 'pta-t1')
  await weigh(page, 'Tomatoes', '.75')
  await sell(page, 'Brown bread')
  await payCash(page)
  // A finished payment is followed by a new cashier sign-in before the till is used again.
  await signInCashier(page)

  // The sales of this till within the last hour, oldest first, so that older rows stay out and the
  // lists below can be compared by position. Refunds paid out appear here too, with a negative
  // total.
  const sales = async () =>
    (
      await backend.context.db.query<{ id: string; number: string; total: number }>(
        `select s.id, order_number as number, total_amount::float as total
         from sales s join terminals t on t.id = s.terminal_id
         where t.username = 'pta-t1' and s.created_at > now() - interval '1 hour' order by s.created_at`,
      )
    ).rows
  // The sale must have reached the database before its number and total are read.
  await expect.poll(sales).toHaveLength(1)
  const [sale] = await sales()

  const scan = async () => {
    await order(page).getByRole('button', { name: 'Refund' }).click()
    await page.getByLabel('Search by order number or amount').waitFor()
    // Typed as one run of keys ending in Enter, with two decimals in the total: the first sale
    // ends in 38.98.
    await page.keyboard.type(`RECEIPT:${sale!.number}:${sale!.total.toFixed(2)}`)
    await page.keyboard.press('Enter')
    await expect(page.getByText(`Order: ${sale!.number}`)).toBeVisible()
  }
  await scan()
  await press(page, /^Tomatoes/)
  await press(page, 'Quality issue')
  await press(page, 'Next: Choose Tender →')
  await press(page, 'Cash')
  await allow(page)
  await expect(page.getByRole('dialog', { name: 'Give back R20.99' })).toBeVisible()
  await press(page, 'Cash')
  // The sale is 20.99 for tomatoes and 17.99 for bread, and the payout is a row of its own beside
  // the unchanged original.
  await expect.poll(sales).toMatchObject([{ total: 38.98 }, { total: -20.99 }])

  await signInCashier(page)
  await scan()
  // Only the bread is left, so it is chosen already.
  await press(page, 'Customer changed mind')
  await press(page, 'Next: Choose Tender →')
  await press(page, 'Cash')
  await allow(page)
  await expect(page.getByRole('dialog', { name: 'Give back R17.99' })).toBeVisible()
  // Somebody leans on the keyboard: no payment is closed by that.
  await page.keyboard.press('Escape')
  // Closing leaves the R17.99 unpaid, to be set off against what is sold next.
  await press(page, 'Close')
  await weigh(page, 'Tomatoes', '1')
  await payCash(page)
  // A kilogram of tomatoes is 27.99 (0.75 of it gave 20.99), so 27.99 − 17.99 leaves 10 to pay.
  await expect.poll(sales).toMatchObject([{ total: 38.98 }, { total: -20.99 }, { total: 10 }])
  // A refund counts as paid once it names a sale, whether that sale handed out cash or took the
  // refund as part payment.
  const { rows } = await backend.context.db.query(
    `select total_amount::float as total, paid_sale_id is not null as "isPaid"
     from refunds where original_sale_id = $1 order by created_at`,
    [sale!.id],
  )
  expect(rows).toEqual([
    { total: 20.99, isPaid: true },
    { total: 17.99, isPaid: true },
  ])
})
