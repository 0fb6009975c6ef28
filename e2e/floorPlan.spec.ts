/*
 * Drives the dashboard's floor plan designer by touch while a till works on the same backend. One
 * test moves a table, adds two, saves, reloads and compares positions, then tries to delete a
 * table before and after its bill is paid. The manager's page stays open throughout, and the till
 * joins only for the last part. The order on Table 5 comes with the test backend, since nothing
 * here creates it.
 */
import { expect, type Locator, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, payCash, RESTAURANT } from './support/cashier'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()

// Managers draw on the tablet that they carry through the room.
test.use({ viewport: { width: 1024, height: 768 }, hasTouch: true, isMobile: true })

async function openDesigner(page: Page) {
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(RESTAURANT.manager)
  await page.getByLabel('Password').fill(RESTAURANT.password)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Continue Anyway' }).click()
  await page.goto(`${backend.url}/dashboard?tab=table-layout`)
}

/** By finger, as far as the screen's pixels say. */
async function drag(page: Page, item: Locator, [dx, dy]: [number, number]) {
  // Playwright gives null for an element that is not visible, so the item must be on screen before
  // the drag.
  const { x, y, width, height } = (await item.boundingBox())!
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part = 0) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints:
        type === 'touchEnd' ? [] : [{ x: x + width / 2 + dx * part, y: y + height / 2 + dy * part }],
    })
  await touch('touchStart')
  // Awaiting each move keeps them in order: for a drag of 60 pixels the finger stands at 12, 24,
  // 36, 48 and 60.
  for (const part of [0.2, 0.4, 0.6, 0.8, 1]) await touch('touchMove', part)
  await touch('touchEnd')
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('a manager redraws the floor by finger while guests eat, and loses neither their bill nor his work', async ({
  page,
  browser,
}) => {
  await openDesigner(page)
  const five = button(page, 'Table 5')
  const before = (await five.boundingBox())!
  await drag(page, five, [60, 0])
  // Nothing is tapped in between, so the drag itself must leave Table 5 selected.
  await page.getByLabel('Capacity').fill('6')
  // A new table comes at once, and what was moved still waits.
  const add = async (number: string) => {
    await button(page, 'Round').tap()
    await page.getByLabel('Table Number').fill(number)
    await page.getByRole('dialog').getByRole('button', { name: 'Add Table' }).tap()
    await expect(button(page, `Table ${number}`)).toHaveAttribute('aria-pressed', 'true')
  }
  await add('12')
  await expect(page.getByText('Unsaved changes')).toBeVisible()
  // The next one lands in the same place, and the finger takes that and not the one before.
  await add('11')
  const [twelve, eleven] = [button(page, 'Table 12'), button(page, 'Table 11')]
  // Measured once both tables stand, so that any shift of Table 12 during the next drag shows.
  const middle = await twelve.boundingBox()
  await drag(page, eleven, [0, 90])
  await expect.poll(async () => (await eleven.boundingBox())!.y - middle!.y).toBeGreaterThan(60)
  expect(await twelve.boundingBox()).toEqual(middle)
  await button(page, 'Save Layout').tap()
  await expect(page.getByText('Layout saved and verified')).toBeVisible()
  await page.reload()
  await expect(five).toContainText('6')
  // Of the 60 pixels dragged, more than 40 must survive saving and reloading.
  expect((await five.boundingBox())!.x - before.x).toBeGreaterThan(40)

  // The same taps serve both outcomes: refused while the order is open, done once it is paid.
  const remove = async (confirmed: string) => {
    await five.tap()
    await button(page, 'Delete').tap()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).tap()
    await expect(page.getByText(confirmed)).toBeVisible()
  }
  await remove('Table 5 has an open order')

  // A context of its own keeps the cashier's session apart from the manager's.
  const till = await (await browser.newContext({ viewport: { width: 1366, height: 768 } })).newPage()
  await openTill(till, backend.url, 'cpt-t1', RESTAURANT)
  await order(till).getByRole('button', { name: 'Tables' }).click()
  await expect(button(till, 'Table 12')).toBeVisible()
  await button(till, 'Table 5').click()
  await expect(order(till).getByText('Classic beef burger')).toBeVisible()
  await payCash(till)
  await remove('Table deleted')
})
