/*
 * Lets a guest join a loyalty programme on a phone, in a shop created for this test. The guest is
 * already stored as a patron with points, so registration has to find that record and not add
 * another. A wrong number comes first, to try Back, Forward and reload on the way. At the end the
 * same visit is measured for download size and script errors.
 */
import { devices, expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, messagesTo, newTenant, startTestBackend, type Tenant } from '../backend/testing'

const { defaultBrowserType: _, ...phone } = devices['Pixel 7']
test.use(phone)

const MOST_BYTES = 200_000

let backend: Backend
let shop: Tenant
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication() })
  shop = await newTenant(backend)
  await backend.context.db.query('insert into loyalty_settings (customer_id) values ($1)', [shop.id])
})
test.afterAll(() => backend.close())

/**
 * Ends when the code field has the focus, which shows that the request was answered and the next
 * step is open.
 */
async function askForCode(page: Page, number: string) {
  await page.getByRole('button', { name: 'Continue securely in browser' }).tap()
  await page.getByLabel('Mobile number').fill(number)
  await page.getByRole('button', { name: 'Send code' }).tap()
  await expect(page.getByLabel('6-digit code')).toBeFocused()
}

test('a guest whom the till knows joins by the code on his receipt, and stays one member with his points', async ({
  page,
}) => {
  const { query } = backend.context.db
  // Stored with spaces and a leading 0, while the message below goes to the +27 form, so both
  // spellings must lead to the same person.
  await query(
    `insert into patrons (customer_id, name, phone_number, loyalty_points) values ($1, 'Thandi', '082 123 4567', 120)`,
    [shop.id],
  )
  const problems: string[] = []
  // Listening starts before the first page load, so errors at startup count too.
  page.on('pageerror', ({ message }) => problems.push(message))
  await page.goto(`${backend.url}/join/${shop.id}/${shop.branchId}`)
  await askForCode(page, '082 000 0000')
  // He sees that it was a wrong number.
  await page.goBack()
  await expect(page.getByLabel('Mobile number')).toHaveValue('082 000 0000')
  await page.goForward()
  await expect(page.getByLabel('6-digit code')).toBeVisible()
  await page.reload()
  await askForCode(page, '082 123 4567')
  const [sms] = await messagesTo(backend, '+27821234567')
  await page.getByLabel('6-digit code').fill(/\d{6}/.exec(sms!.body)![0])
  await page.getByRole('button', { name: 'Verify' }).tap()

  await expect(page.getByLabel('Full name')).toHaveValue('Thandi')
  await page.getByLabel(/I accept/).check()
  await page.getByRole('button', { name: 'Complete registration' }).tap()
  await expect(page.getByText(/^Thandi, your membership is linked/)).toBeVisible()
  // One row with 120 points rules out both a second member and a lost balance.
  const { rows } = await query('select loyalty_points from patrons where customer_id = $1', [shop.id])
  expect(rows).toEqual([{ loyalty_points: 120 }])
  // On a slow line the whole application takes five seconds.
  const loaded = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[]).reduce(
      (sum, { encodedBodySize }) => sum + encodedBodySize,
      0,
    ),
  )
  expect(loaded).toBeLessThan(MOST_BYTES)
  expect(problems).toEqual([])
})
