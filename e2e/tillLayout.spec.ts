import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, RESTAURANT } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()
test.use({ viewport: { width: 1366, height: 768 } })

async function openLayout(page: Page) {
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(RESTAURANT.manager)
  await page.getByLabel('Password').fill(RESTAURANT.password)
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { level: 1 }).waitFor()
  await page.getByRole('button', { name: 'Reject All', exact: true }).click()
  await page.goto(`${backend.url}/dashboard?tab=pos-layout`)
  await page.getByRole('tab', { name: 'Button Layout' }).click()
  await page.getByRole('combobox', { name: 'Department' }).click()
  await page.keyboard.type('Coffee')
  await page.keyboard.press('Enter')
}

const tiles = (page: Page) => page.getByRole('button', { name: /incl\./ })

test('an open till shows a tile where the office has put it, and in its colour', async ({ browser }) => {
  const [till, office] = await Promise.all([0, 1].map(async () => (await browser.newContext()).newPage()))
  await openTill(till!, backend.url, 'cpt-t1', RESTAURANT)
  const start = till!.getByRole('main')
  await start.getByRole('button', { name: 'Barista', exact: true }).click()
  await start.getByRole('button', { name: 'Coffee' }).click()
  await expect(tiles(till!).first()).toHaveAccessibleName(/^Espresso/)

  await openLayout(office!)
  await tiles(office!).filter({ hasText: 'Latte' }).click()
  await office!.getByLabel('Position (sort order)').fill('1')
  await office!.keyboard.press('Enter')
  await office!.getByRole('button', { name: 'Teal' }).click()
  await expect(tiles(office!).first()).toHaveAccessibleName(/^Latte/)

  await expect(tiles(till!).first()).toHaveAccessibleName(/^Latte/, { timeout: 5000 })
  const colourOf = (page: Page) =>
    tiles(page)
      .first()
      .evaluate((tile) => getComputedStyle(tile).backgroundColor)
  await expect.poll(() => colourOf(till!)).toBe(await colourOf(office!))
})
