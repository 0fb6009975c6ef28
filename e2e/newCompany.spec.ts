/*
 * Follows a new company from the operator's form to something that its own people can use. The
 * first test creates it by the short form, gives it a product and a cashier, and sells at its
 * first terminal; the second goes through the longer setup and ends with the administrator's mail
 * and the receipt. Both lose the first answer of the same server function and press again, and
 * there must still be one company. Both use one backend, so each test looks up its own company by
 * name.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, messagesTo, newPerson, startTestBackend } from '../backend/testing'
import { payCash, sell, signInCashier } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.use({ viewport: { width: 1366, height: 768 } })

/**
 * Runs any statement, also an update whose empty result nobody reads. The row type is the caller's
 * word and isn't checked.
 */
const rows = async <Row>(text: string) => (await backend.context.db.query<Row>(text)).rows

async function signInOperator(page: Page) {
  // Set before the first page loads, so that the permissions dialog doesn't lie over the pages
  // that follow.
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('operator@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
}

async function loseFirstAnswer(page: Page) {
  let isLost = false
  await page.route('**/functions/v1/create-customer', async (route) => {
    // Only a POST is lost. A request of another kind to the same address, such as a preflight,
    // passes and doesn't use up the one loss.
    if (isLost || route.request().method() !== 'POST') return route.continue()
    // Noted before the waiting starts, so a second POST that arrives meanwhile goes through.
    isLost = true
    // The server does its work in full before the connection breaks, so the company already exists
    // when the page reports the loss.
    await route.fetch()
    await route.abort()
  })
}

test('the operator takes a new company to its first sale, and a lost answer makes no second one', async ({
  page,
}) => {
  await signInOperator(page)

  await page.goto(`${backend.url}/dashboard?tab=customers`)
  await page.getByRole('button', { name: 'Add Customer' }).click()
  await page.getByLabel('Client Name').fill('Kalahari Pies')
  await page.getByLabel('Contact Email').fill('office@kalahari.example')
  await loseFirstAnswer(page)
  await page.getByRole('button', { name: 'Create Client' }).click()
  await expect(page.getByText('Connection lost')).toBeVisible()
  await page.getByRole('button', { name: 'Create Client' }).click()
  await expect(page.getByText('Customer created successfully')).toBeVisible()
  // The second press must lead to the company that the first one made, not to another of the same
  // name.
  await expect(page.getByRole('row', { name: /Kalahari Pies/ })).toHaveCount(1)

  await page.getByRole('button', { name: /switch portal/ }).click()
  await page.getByRole('button', { name: 'Switch to customer portal: Kalahari Pies' }).click()
  await page.goto(`${backend.url}/dashboard?tab=products`)
  await page.getByRole('button', { name: 'Add Product' }).first().click()
  await page.getByLabel('SKU *').fill('PIE')
  // The label may read Name or Product Name; the pattern takes either, but not a label with the
  // word further on.
  await page
    .getByLabel(/^(Product )?Name/)
    .first()
    .fill('Gemsbok pie')
  await page.getByLabel('Sell Price (Incl VAT) *').fill('45.50')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('row', { name: /Gemsbok pie/ })).toBeVisible()

  // The test never adds a branch: it comes with the company, as do Main Branch and Terminal 1,
  // which are opened further down. The cashier needs both ids to belong there.
  const [branch] = await rows<{ id: string; customer_id: string }>(
    `select b.id, customer_id from branches b join customers c on c.id = customer_id where c.name = 'Kalahari Pies'`,
  )
  const { id } = await newPerson(backend, 'cashier', {
    tenantId: branch!.customer_id,
    branchId: branch!.id,
    waiterCode: '4719',
  })
  // Sets the phone as verified in the database, since the test has no step in which the cashier
  // would do it.
  await rows(`update profiles set phone = '+27821234567', phone_mfa_verified_at = now() where id = '${id}'`)
  await page.getByRole('button', { name: /switch portal/ }).click()
  await page.getByRole('button', { name: /^Kalahari Pies/ }).click()
  await page.getByRole('button', { name: /^Main Branch/ }).click()
  await page.getByRole('button', { name: 'Launch terminal: Terminal 1' }).click()
  // The code is the one given to the cashier above, by which the till knows who is at work.
  await signInCashier(page, { manager: '', password: '', code: '4719' })
  await page.getByRole('button', { name: /^Start Shift/ }).click()
  await sell(page, 'Gemsbok pie')
  await payCash(page)
  // Asked repeatedly, as the sale may be stored a little after the till has finished. The list
  // must match as a whole, so a second sale in this branch would fail it too.
  await expect
    .poll(() => rows(`select total_amount::float, order_status from sales where branch_id = '${branch!.id}'`))
    .toEqual([{ total_amount: 45.5, order_status: 'completed' }])
})

test('who is set up as a client finds his company as it was agreed, by the mail that he gets', async ({
  page,
  browser,
}) => {
  await signInOperator(page)
  await page.goto(`${backend.url}/dashboard?tab=onboard-client`)
  await page.getByLabel('Company Name').fill('Namib Bakery')
  await page.getByLabel('VAT Number').fill('4123456789')
  // Name and VAT number are in, but the contact's address is missing, and without it the first
  // step can't be left.
  await expect(page.getByRole('button', { name: 'Next' })).toBeDisabled()
  await page.getByLabel('Contact Email').fill('office@namib.example')
  // Enter takes each step on to the next, so the fields that follow exist only if the step before
  // was accepted.
  await page.keyboard.press('Enter')
  await page.getByLabel('Receipt Header Text').fill('Vars gebak!')
  await page.keyboard.press('Enter')
  await page.getByLabel('Store Name').fill('Namib Long Street')
  await page.getByLabel('Store Code').fill('NAM001')
  await page.keyboard.press('Enter')
  await page.getByLabel('Admin Email').fill('naledi@namib.example')
  await page.getByLabel('Full Name').fill('Naledi Khumalo')
  await page.keyboard.press('Enter')
  await page.getByLabel('Currency').fill('Rand')
  await page.keyboard.press('Enter')
  // Rand is not a currency code, so Enter must leave the form on this step. With ZAR it goes on.
  await expect(page.getByRole('heading', { name: 'Accounting' })).toBeVisible()
  await page.getByLabel('Currency').fill('ZAR')
  await page.keyboard.press('Enter')
  await loseFirstAnswer(page)
  await page.getByRole('button', { name: 'Complete Setup' }).click()
  await expect(page.getByText('Connection lost')).toBeVisible()
  await page.getByRole('button', { name: 'Complete Setup' }).click()
  await expect(page.getByText('Client onboarded successfully!')).toBeVisible()
  await expect(page.getByRole('row', { name: /Namib Bakery/ })).toHaveCount(1)

  const mails = await messagesTo(backend, 'naledi@namib.example')
  // Setup was pressed twice, but the administrator is invited once.
  expect(mails).toHaveLength(1)
  // A page made by the browser has a context of its own, so the operator's sign-in doesn't come
  // along.
  const hers = await browser.newPage()
  await hers.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  // Takes the first link in the mail, from http up to the next white space.
  await hers.goto(/http\S+/.exec(mails[0]!.body)![0])
  // Without `exact` this label would match Confirm Password as well.
  await hers.getByLabel('Password', { exact: true }).fill('biltong-and-rooibos')
  await hers.getByLabel('Confirm Password').fill('biltong-and-rooibos')
  await hers.keyboard.press('Enter')
  await expect(hers.getByRole('button', { name: 'Send verification code' })).toBeVisible()
  await hers.close()

  await page.getByRole('button', { name: /switch portal/ }).click()
  await page.getByRole('button', { name: /^Namib Bakery/ }).click()
  await page.getByRole('button', { name: 'Switch to branch portal: Namib Long Street' }).click()
  await page.goto(`${backend.url}/dashboard?tab=receipt-designer`)
  await page.getByRole('tab', { name: 'Preview' }).click()
  // The preview is a picture, and its alternative text is where the printed words can be read. The
  // VAT number and the header typed into the setup have to turn up there.
  const slip = page.getByRole('region', { name: 'Receipt Preview' }).getByRole('img')
  await expect(slip).toHaveAttribute('alt', /4123456789/)
  await expect(slip).toHaveAttribute('alt', /Vars gebak!/)
})
