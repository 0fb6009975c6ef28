import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, messagesTo, startTestBackend } from '../backend/testing'
import { payCash, sell } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.use({ viewport: { width: 1366, height: 768 }, actionTimeout: 20_000 })

const rows = async <Row>(text: string) => (await backend.context.db.query<Row>(text)).rows

const shot = (page: Page, name: string) => page.screenshot({ path: `/work/out/shots/signup-${name}.png` })

test('a stranger opens a company and prints his first receipt, by the pages alone', async ({ page }) => {
  const email = 'naledi@padstal.example'
  const phone = '+27825550142'
  const receipts: string[] = []
  await page.exposeFunction('receive', (text: string) => receipts.push(text))
  await page.addInitScript(() => {
    window.print = () =>
      (window.top as never as { receive(text: string): void }).receive(document.body.innerText)
  })
  await page.goto(`${backend.url}/auth`)
  await shot(page, '00-auth')
  await page.getByRole('button', { name: 'Create one' }).click()
  await page.getByRole('button', { name: 'Reject All', exact: true }).click()
  await page.getByLabel('Full Name').fill('Naledi Khumalo')
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Mobile Number').fill('082 555 0142')
  await page.getByLabel('Password', { exact: false }).first().fill('koeksister')
  await shot(page, '01-details')
  await page.keyboard.press('Enter')
  await page.getByLabel('Business Name').fill('Padstal')
  await shot(page, '02-business')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('radio', { name: 'Build' })).toBeChecked()
  await expect(page.getByRole('radio', { name: 'Enterprise' })).toBeHidden()
  await shot(page, '03-plan')
  await page.getByRole('button', { name: 'Next' }).click()
  const launch = page.getByRole('button', { name: 'Launch My Account' })
  await expect(launch).toBeDisabled()
  for (const text of [
    /^I have read and agree to the Terms/,
    /POPIA Privacy Manual/,
    /Indemnity/,
    /Consumer Protection/,
  ]) {
    await page.getByRole('checkbox', { name: text }).click()
  }
  await shot(page, '04-launch')
  let isLost = false
  await page.route('**/functions/v1/direct-signup', async (route) => {
    if (isLost || route.request().method() !== 'POST') return route.continue()
    isLost = true
    await route.fetch()
    await route.abort()
  })
  await launch.click()
  await expect(page.getByText('Connection lost')).toBeVisible()
  await shot(page, '05-lost')
  await launch.click()
  await expect(page.getByRole('heading', { name: 'Welcome to Tillora, Naledi!' })).toBeVisible()
  await shot(page, '06-welcome')
  expect(await rows(`select from customers where name = 'Padstal'`)).toHaveLength(1)

  const mails = await messagesTo(backend, email)
  expect(mails).toHaveLength(1)
  await page.goto(/http\S+/.exec(mails[0]!.body)![0])
  await expect(page.getByLabel('Email')).toHaveValue(email)
  await shot(page, '07-confirmed')
  await page.getByLabel('Password').fill('koeksister')
  await page.keyboard.press('Enter')
  await page.getByLabel('Your till code').fill('4719')
  await shot(page, '08-onboarding')
  await page.keyboard.press('Enter')
  await page.getByText('Add a product before you open it').waitFor()
  await shot(page, '09-coded')
  await page.getByRole('button', { name: 'Set up' }).first().click()
  await page.getByRole('button', { name: 'Continue Anyway' }).click()
  await shot(page, '10-products')
  await page.getByRole('button', { name: 'Add Product' }).first().click()
  await page.getByLabel('SKU *').fill('PIE')
  await page
    .getByLabel(/^(Product )?Name/)
    .first()
    .fill('Gemsbok pie')
  await page.getByLabel('Sell Price (Incl VAT) *').fill('45.50')
  await shot(page, '11-product')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('row', { name: /Gemsbok pie/ })).toBeVisible()
  await page.getByRole('link', { name: 'Command Center' }).click()
  await page.getByRole('link', { name: 'Continue Setup' }).click()
  await page.waitForTimeout(1000)
  await shot(page, '12-onboarding')
  await page.getByRole('button', { name: 'Open the till here' }).click()
  await page.getByPlaceholder('Waiter code').waitFor()
  await shot(page, '13-till')
  await page.keyboard.type('4719')
  await page.keyboard.press('Enter')
  await page.getByText(/^Code sent to/).waitFor()
  const messages = await messagesTo(backend, phone)
  await shot(page, '14-phone')
  await page.keyboard.type(/\d{6}/.exec(messages[0]!.body)![0])
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: /^Start Shift/ }).waitFor()
  await shot(page, '15-shift')
  await page.getByRole('button', { name: /^Start Shift/ }).click()
  await sell(page, 'Gemsbok pie')
  await shot(page, '16-sell')
  await payCash(page)
  await page.waitForTimeout(500)
  await shot(page, '17-paid')
  await expect.poll(() => receipts.length).toBe(1)
  console.log(receipts)
  await page.getByText("Let's get your business up").waitFor()
  await shot(page, '18-back')
  expect(await messagesTo(backend, phone)).toHaveLength(1)
  expect(await messagesTo(backend, email)).toHaveLength(1)
})
