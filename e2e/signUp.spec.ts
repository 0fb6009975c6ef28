/*
 * Follows a newcomer through the pages from registration to a printed receipt, with no seeded
 * account to help. What leaves the browser is caught on the way: receipts through a replaced print
 * function, e-mails and text messages through the test backend. The database is asked directly
 * just once, to see that a repeated sign-up made one company. The steps build on each other, since
 * the password, till code and product entered early are used again at the till.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, messagesTo, startTestBackend } from '../backend/testing'
import { payCash, sell } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

// An action such as a click or a fill fails after 20 seconds by itself, which names the step that
// hangs instead of using up the time of the whole test.
test.use({ viewport: { width: 1366, height: 768 }, actionTimeout: 20_000 })

const rows = async <Row>(text: string) => (await backend.context.db.query<Row>(text)).rows

test('a stranger opens a company and prints his first receipt, by the pages alone', async ({ page }) => {
  const email = 'naledi@padstal.example'
  // The form is given 082 555 0142, and messages are looked up under this international form: the
  // leading 0 gives way to +27.
  const phone = '+27825550142'
  const receipts: string[] = []
  // Playwright adds the function to the window of each frame and keeps it there across
  // navigations, so the array outside the browser collects whatever is printed.
  await page.exposeFunction('receive', (text: string) => receipts.push(text))
  await page.addInitScript(() => {
    // The init script runs in frames too. A receipt printed from a frame therefore hands over the
    // text of its own document, through the top window.
    window.print = () =>
      (window.top as never as { receive(text: string): void }).receive(document.body.textContent)
  })
  await page.goto(`${backend.url}/auth`)
  await page.getByRole('button', { name: 'Create one' }).click()
  await page.getByRole('button', { name: 'Reject All', exact: true }).click()
  await page.getByLabel('Full Name').fill('Naledi Khumalo')
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Mobile Number').fill('082 555 0142')
  await page.getByRole('textbox', { name: 'Password' }).fill('koeksister')
  await page.keyboard.press('Enter')
  await page.getByLabel('Business Name').fill('Padstal')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('radio', { name: 'Build' })).toBeChecked()
  await expect(page.getByRole('radio', { name: 'Enterprise' })).toBeHidden()
  await page.getByRole('button', { name: 'Next' }).click()
  const launch = page.getByRole('button', { name: 'Launch My Account' })
  // Checked before the boxes are ticked; the click further down then shows that the four consents
  // were what was missing.
  await expect(launch).toBeDisabled()
  for (const text of [
    /^I have read and agree to the Terms/,
    /POPIA Privacy Manual/,
    /Indemnity/,
    /Consumer Protection/,
  ]) {
    await page.getByRole('checkbox', { name: text }).click()
  }
  // Makes the first sign-up succeed on the server while the page sees a broken connection. The
  // flag is set before the first await, so the second attempt goes through untouched, as do
  // requests with another method.
  let isLost = false
  await page.route('**/functions/v1/direct-signup', async (route) => {
    if (isLost || route.request().method() !== 'POST') return route.continue()
    isLost = true
    // The request must really reach the server before the abort; aborting alone would test a
    // sign-up that never happened.
    await route.fetch()
    await route.abort()
  })
  await launch.click()
  await expect(page.getByText('Connection lost')).toBeVisible()
  await launch.click()
  await expect(page.getByRole('heading', { name: 'Welcome to Tillora, Naledi!' })).toBeVisible()
  // The query selects no columns, which PostgreSQL allows, because the number of rows is enough:
  // two clicks, one company.
  expect(await rows(`select from customers where name = 'Padstal'`)).toHaveLength(1)

  const mails = await messagesTo(backend, email)
  // The repeated request must not send a second welcome either.
  expect(mails).toHaveLength(1)
  await page.goto(/http\S+/.exec(mails[0]!.body)![0])
  await expect(page.getByLabel('Email')).toHaveValue(email)
  await page.getByLabel('Password').fill('koeksister')
  await page.keyboard.press('Enter')
  await page.getByLabel('Your till code').fill('4719')
  await page.keyboard.press('Enter')
  await page.getByText('Add a product before you open it').waitFor()
  await page.getByRole('button', { name: 'Set up' }).first().click()
  await page.getByRole('button', { name: 'Continue Anyway' }).click()
  await page.getByRole('button', { name: 'Add Product' }).first().click()
  await page.getByLabel('SKU *').fill('PIE')
  await page
    .getByLabel(/^(Product )?Name/)
    .first()
    .fill('Gemsbok pie')
  await page.getByLabel('Sell Price (Incl VAT) *').fill('45.50')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('row', { name: /Gemsbok pie/ })).toBeVisible()
  await page.getByRole('link', { name: 'Command Center' }).click()
  await page.getByRole('link', { name: 'Continue Setup' }).click()
  await page.getByRole('button', { name: 'Open the till here' }).click()
  // The code is typed at the keyboard and not into a named field, so the field has to be there
  // before the first key.
  await page.getByPlaceholder('Waiter code').waitFor()
  await page.keyboard.type('4719')
  await page.keyboard.press('Enter')
  const codeSent = page.getByText(/^Code sent to/)
  const startShift = page.getByRole('button', { name: /^Start Shift/ })
  // Either outcome may come first, and waiting for just one of them would hang on the other.
  await codeSent.or(startShift).waitFor()
  // Where the answer takes too long the till knows its people by itself, and checks no phone.
  if (await codeSent.isVisible()) {
    const messages = await messagesTo(backend, phone)
    await page.keyboard.type(/\d{6}/.exec(messages[0]!.body)![0])
    await page.keyboard.press('Enter')
  }
  await startShift.click()
  await sell(page, 'Gemsbok pie')
  await payCash(page)
  // The flag s lets the dots cross line breaks, and the array form also demands that exactly one
  // receipt was printed.
  await expect.poll(() => receipts).toEqual([expect.stringMatching(/PADSTAL.*Gemsbok pie.*R 45\.50/s)])
  // Nobody is registered for VAT on his first day.
  expect(receipts[0]).not.toMatch(/VAT|TAX/)
  // Back to what is left to set up: nobody is signed in on a till, and no other page of the office opens from it.
  await page.getByRole('button', { name: 'Back to Setup' }).click()
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill('koeksister')
  await page.keyboard.press('Enter')
  await expect(page.getByText('2/6 complete')).toBeVisible()
  // None is right as well, for a till that recognised its people without sending a code.
  expect((await messagesTo(backend, phone)).length).toBeLessThanOrEqual(1)
  expect(await messagesTo(backend, email)).toHaveLength(1)
})
