/*
 * Walks a till through its screens with a house full of data and has each one measured by
 * expectAllInSight. The walk is one long test because each screen is reached from the one before:
 * sign-in, opening float, floor plan, order, split, payment, pay-out and cash count. Steps that
 * open something also close it, so that the next finds the order again. The atHand lists name the
 * buttons that matter most on a screen.
 */
import { expect, type Locator, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { goBack, openTerminal, order, RESTAURANT, signInCashier } from './support/cashier'
import { FULL_TABLE, fillHouse } from './support/fullHouse'
import { expectAllInSight } from './support/fullScreens'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
  // The house is filled before any page opens, so the till loads the long lists from its first
  // request.
  await fillHouse(backend)
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

/**
 * Playwright ignores exact when the name is a regular expression, so patterns such as /^Order/
 * still match longer labels.
 */
const press = (place: Page | Locator, name: string | RegExp) =>
  place.getByRole('button', { name, exact: true }).click()

/** The finger that sells finds them without looking. */
const PAY = ['Cash', 'Card']

const HANDHELD = [
  [390, 800],
  [360, 640],
] as const

/** What is opened from the order, looked at, and closed again. */
async function lookInto(page: Page, name: string | RegExp, atHand: string[] = []) {
  await press(order(page), name)
  await expectAllInSight(page, String(name), { atHand })
  await goBack(page)
}

test('at a till with a full house nothing lies under anything else', async ({ page }) => {
  // openTerminal and signInCashier are called apart here, because the sign-in screen between them
  // is measured too.
  await openTerminal(page, backend.url, 'cpt-t1', RESTAURANT)
  await expect(page.getByText('Christoffel').first()).toBeAttached()
  await expectAllInSight(page, 'Sign-in', { atHand: ['1', '0', 'Sign In', 'Scan QR', 'More'] })
  await signInCashier(page, RESTAURANT)
  const start = page.getByRole('button', { name: /^Start Shift/ })
  await start.waitFor()
  await expectAllInSight(page, 'Opening float', { atHand: ['Start Shift'] })
  await start.click()

  await order(page).getByRole('button', { name: 'Tables' }).click()
  const plan = page.getByRole('dialog', { name: 'Floor Plan' })
  const showFloor = async (name: string) => {
    await plan.getByRole('combobox').click()
    await page.getByRole('option', { name }).click()
  }
  await showFloor('Hall')
  // Waiting for a text of the chosen floor keeps the check from measuring the floor shown before.
  await expect(plan.getByText('Beside the fireplace').first()).toBeVisible()
  await expectAllInSight(page, 'Floor plan that nobody has drawn')
  await showFloor('Terrace')
  await expect(plan.getByText('Terrace window').first()).toBeVisible()
  await expectAllInSight(page, 'Floor plan')
  await press(page, `Table ${FULL_TABLE}`)

  // Counting starts at 0, so nth(39) is the fortieth line. It need only be in the document, as a
  // long list may have to scroll.
  await expect(order(page).getByRole('listitem').nth(39)).toBeAttached()
  await expectAllInSight(page, 'Departments and an order of 40 lines', { atHand: PAY })
  await press(page, /^All Items/)
  await expectAllInSight(page, 'Products and an order of 40 lines', { atHand: PAY })
  await expectAllInSight(page, 'Products on a hand-held till', {
    atHand: PAY,
    sizes: [[844, 390], ...HANDHELD],
  })
  await press(order(page), /^Order/)
  await expectAllInSight(page, 'Order on a hand-held till', { atHand: PAY, sizes: HANDHELD })
  await press(order(page), 'Products')
  // The steps before were meant for hand-held sizes, and what follows is laid out for the till
  // again.
  await page.setViewportSize({ width: 1366, height: 768 })

  await lookInto(page, 'More', ['Reprint', 'Close Shift'])
  await lookInto(page, 'Transfer')
  await lookInto(page, /^App and web orders/)
  // Split has two tabs to look at, so it is opened and closed by hand and not through lookInto.
  await press(order(page), 'Split')
  await expectAllInSight(page, 'Split by person', { atHand: ['Split 2 Ways'] })
  await page.getByRole('tab', { name: 'By Item' }).click()
  await expectAllInSight(page, 'Split by item', { atHand: ['Split by Items'] })
  await goBack(page)

  await order(page).getByRole('button', { name: 'Cash' }).click()
  await expectAllInSight(page, 'Payment', { atHand: [...PAY, 'Split Tender'] })
  // Each way to pay is paired with the button that ends it. Back returns to the choice, where the
  // next way can be pressed.
  for (const [way, last] of [
    ['Cash', 'Complete Sale'],
    ['Card', 'Exact'],
    ['Split Tender', 'Complete Split Payment'],
  ] as const) {
    await press(page.getByRole('dialog'), way)
    await expectAllInSight(page, `Payment: ${way}`, { atHand: [last] })
    await press(page.getByRole('dialog'), 'Back')
  }
  await goBack(page)

  await press(order(page), 'More')
  await press(page, 'Pay from Drawer')
  const payout = page.getByRole('dialog')
  await payout.getByRole('combobox', { name: 'Petty cash account' }).click()
  await page.getByRole('option', { name: /^Office petty cash/ }).click()
  await payout.getByLabel('Amount (R)').fill('20')
  await payout.getByLabel('Reason').fill('Milk')
  await expectAllInSight(page, 'Pay from Drawer')
  // The second look demands the button at hand at these two sizes only; the first look names no
  // button.
  await expectAllInSight(page, 'Pay from Drawer', {
    atHand: ['Log pay-out'],
    sizes: [
      [1366, 768],
      [1024, 768],
    ],
  })
  await press(payout, 'Log pay-out')
  // The total shows that the pay-out was taken before the dialog is left, and the cash count below
  // depends on it.
  await expect(payout.getByText('Total Paid Out')).toBeVisible()
  await goBack(page)

  // Its sums are longest after a pay-out.
  await press(order(page), 'More')
  await press(page, 'Cash Up')
  await expect(page.getByText('Expected Cash in Drawer')).toBeVisible()
  await expectAllInSight(page, 'Cash count', { atHand: ['Submit Cash Count'] })
})
