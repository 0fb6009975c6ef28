/*
 * Visits the public landing page on a phone under poor conditions: with no scripts, with late
 * scripts, with the line gone, and with content that shifts during a scroll. The last group opens
 * the bare address with different things stored or in the link, and expects the application
 * instead of the landing page.
 */
import { devices, expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'

/**
 * The device's browser type is taken out, so that only its screen, touch and user agent settings
 * are applied.
 */
const { defaultBrowserType: _, ...phone } = devices['Pixel 7']
test.use(phone)

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication() })
})
test.afterAll(() => backend.close())

test.describe('before any script has come', () => {
  // With scripts off, the answers and industries must open through HTML and CSS alone.
  test.use({ javaScriptEnabled: false })

  test('a visitor reads the whole page, opens answers and looks at his industry', async ({ page }) => {
    await page.goto(backend.url)
    await expect(page.getByRole('heading', { level: 1 })).toContainText('The Enterprise OS')
    await expect(page.getByText('99.9%')).toBeVisible()
    await page.getByText('Does Tillora work offline?').tap()
    await expect(page.getByText(/keep selling without internet/)).toBeVisible()
    await page.getByText('Coffee & Bakery').first().tap()
    await expect(page.getByRole('link', { name: 'Try Coffee & Bakery Setup' })).toBeVisible()
  })
})

test('what was tapped too early is done once the scripts have come, and a lost line takes nothing away', async ({
  page,
}) => {
  const problems: string[] = []
  page.on('pageerror', ({ message }) => problems.push(message))
  let arrive = () => {}
  // The promise runs its function at once, so arrive already holds the real resolve before any
  // request is routed.
  const arrived = new Promise<void>((resolve) => {
    arrive = resolve
  })
  await page.route(/\/assets\/.*\.js$/, async (route) => {
    await arrived
    await route.continue()
  })
  // Waiting for the load event would never end here, since the scripts are held back until arrive
  // is called further down.
  await page.goto(backend.url, { waitUntil: 'commit' })
  await page.getByRole('button', { name: 'Watch the demo' }).tap()
  arrive()
  // There is no second tap, so the early one must have been remembered.
  await expect(page.getByRole('dialog', { name: 'Tillora Product Demo' })).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).tap()

  await page.context().setOffline(true)
  const last = page.getByRole('button', { name: 'Book a Demo' })
  await last.scrollIntoViewIfNeeded()
  await expect(last).toBeVisible()
  await page.context().setOffline(false)
  // A tap may come before the script behind it has loaded again, so tap and check are repeated
  // together until the dialog opens.
  await expect(async () => {
    await last.tap()
    await expect(page.getByRole('dialog')).toBeVisible({ timeout: 1000 })
  }).toPass()
  expect(problems).toEqual([])
})

test('a link to a section ends there, although prices come in above it on the way', async ({ page }) => {
  await page.goto(backend.url)
  // It is the last to come.
  await page.getByRole('button', { name: 'Chat with Zippi' }).waitFor()
  await page.getByRole('button', { name: 'Open menu' }).tap()
  await page.getByRole('navigation', { name: 'Menu' }).getByRole('link', { name: 'Contact' }).tap()
  const miss = () =>
    page.locator('#contact').evaluate((section) => Math.abs(section.getBoundingClientRect().top - 64))
  await expect.poll(miss, { timeout: 15_000 }).toBeLessThan(3)
})

// Each row becomes a test of its own. In the last one the stored key means nothing, so the part
// after # has to decide alone.
for (const [who, key, address, expected] of [
  ['a person with a session', 'sb-localhost-auth-token', '/', /\/(dashboard|auth)/],
  ['a till', 'terminal_locked_credentials', '/', /\/terminal-login/],
  ['a link from an e-mail', 'nothing', '/#access_token=x&type=signup', /\/auth/],
] as const) {
  test(`${who} gets the application at the bare address`, async ({ page }) => {
    // Stored before the page's own scripts run. The key is handed over as an argument, because the
    // function runs in the browser and cannot see variables from here.
    await page.addInitScript((name) => localStorage.setItem(name, '{}'), key)
    await page.goto(backend.url + address)
    await expect(page).toHaveURL(expected)
  })
}
