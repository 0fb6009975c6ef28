/*
 * Follows one cashier from invitation to dismissal, with the owner's office and her till open side
 * by side in separate contexts. The office creates her, the till proves that her code works, and
 * the office then grants a right and deletes her. The login code read from the form ties the two
 * together: it opens the till at first and is refused at the end. Queries check what the screens
 * cannot show, namely the text message, the sale and the stored right.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, payCash, SHOP, sell } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.slow()

const rowAction = async (office: Page, name: string, action: string) => {
  await office.getByRole('button', { name: `More for ${name}` }).click()
  await office.getByRole('menuitem', { name: action }).click()
}

/**
 * Gives an empty string while no message with six digits is there, so that a poll can go on
 * asking. The number is typed in local form with a leading 0 and looked up here with +27 in its
 * place.
 */
async function textedCode(): Promise<string> {
  const { rows } = await backend.context.db.query<{ body: string }>(
    `select body from internal.outbox where kind = 'sms' and recipient = '+27825550199'`,
  )
  return /\d{6}/.exec(rows[0]?.body ?? '')?.[0] ?? ''
}

test('an owner hires a cashier who sells at once, gives her one right at one store, and dismisses her', async ({
  browser,
}) => {
  // A service worker would ask past the route below.
  const office = await (await browser.newContext({ serviceWorkers: 'block' })).newPage()
  await office.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await office.goto(`${backend.url}/auth`)
  await office.getByLabel('Email').fill('owner@demo.tillora.test')
  await office.getByLabel('Password').fill(DEMO_PASSWORD)
  await office.keyboard.press('Enter')
  await expect(office.getByRole('heading', { name: 'Franchise Command Center' })).toBeVisible()
  await office.goto(`${backend.url}/dashboard?tab=users`)

  // Her request arrives and its answer is lost: the second press finds her and hires nobody else.
  let isLost = false
  await office.route(/functions\/v1\/invite-staff/, async (route) => {
    if (isLost || route.request().method() !== 'POST') return route.continue()
    // Set before the request is sent on, so only the first POST loses its answer and every later
    // one goes through.
    isLost = true
    await route.fetch()
    await route.abort()
  })
  await office.getByRole('button', { name: 'Invite Staff' }).click()
  const form = office.getByRole('dialog')
  await form.getByLabel('Role').click()
  await office.getByRole('option', { name: 'Cashier' }).click()
  await form.getByLabel('Full Name').fill('Zodwa Nene')
  await form.getByLabel('Phone (optional)').fill('082 555 0199')
  await form.getByLabel('Assign to Branch').click()
  await office.getByRole('option', { name: /Pretoria/ }).click()
  await form.getByRole('button', { name: 'Create Staff' }).click()
  await expect(office.getByText('Could not create user')).toBeVisible()
  // Read after the failed attempt. The second press must end with this same code, or she would
  // hold one that does not work.
  const code = await form.getByLabel('Login Code / PIN').inputValue()
  await form.getByRole('button', { name: 'Create Staff' }).click()
  await expect(form.getByRole('heading', { name: 'Staff Member Created' })).toBeVisible()
  await expect(form.getByText(code, { exact: true })).toBeVisible()
  await form.getByRole('button', { name: 'Done' }).click()
  // Exactly one row shows that the two requests made one person.
  await expect(office.getByRole('row', { name: /Zodwa Nene/ })).toHaveCount(1)

  const till = await (await browser.newContext()).newPage()
  // Not awaited yet, because the till opens only after the security check that is answered below.
  // Her code replaces the one in SHOP, since it comes later in the object.
  const isOpen = openTill(till, backend.url, 'pta-t1', { ...SHOP, code })
  const check = till.getByRole('alertdialog', { name: /Daily security check, Zodwa/ })
  // Until then a device is set up and its till signed in.
  await check.getByRole('button', { name: 'Verify & clock in' }).waitFor()
  // The message may be written a little after the check appears, so the code is polled for before
  // it is typed.
  await expect.poll(textedCode).toMatch(/^\d{6}$/)
  await till.keyboard.type(await textedCode())
  await check.getByRole('button', { name: 'Verify & clock in' }).click()
  await isOpen
  await sell(till, 'Brown bread')
  await payCash(till)
  const { db } = backend.context
  // Kept as a function because the same question is asked again after she is dismissed.
  const sales = async () => {
    const { rows } = await db.query(
      `select order_status, full_name from sales join profiles on profiles.id = waiter_id
       where full_name = 'Zodwa Nene'`,
    )
    return rows
  }
  const sold = [{ order_status: 'completed', full_name: 'Zodwa Nene' }]
  await expect.poll(sales).toEqual(sold)

  await rowAction(office, 'Zodwa Nene', 'Permissions')
  // The right applies to all branches until this is switched off, and only then is one branch
  // chosen.
  await office.getByRole('switch', { name: 'Apply to all branches' }).click()
  await office.getByRole('combobox', { name: 'Branch' }).click()
  await office.getByRole('option', { name: /Pretoria/ }).click()
  await office.getByRole('checkbox', { name: 'Return Item' }).click()
  await office.getByRole('button', { name: 'Save Permissions' }).click()
  await expect(office.getByText('Permissions saved successfully')).toBeVisible()
  // The left join keeps a right without a branch in the result. It would come back with a null
  // name and fail the comparison, where an inner join would hide it.
  const { rows: grants } = await db.query(
    `select permission, branches.name from user_permissions p join profiles on profiles.id = user_id
       left join branches on branches.id = p.branch_id where full_name = 'Zodwa Nene'`,
  )
  expect(grants).toEqual([{ permission: 'return_item', name: 'Tillora Market Pretoria' }])

  await office.getByRole('main').getByRole('link', { name: 'Users' }).click()
  await rowAction(office, 'Zodwa Nene', 'Delete')
  await office.getByRole('button', { name: 'Delete' }).click()
  await expect(office.getByText('Earlier sales keep the name.')).toBeVisible()
  await expect(office.getByRole('row', { name: /Zodwa Nene/ })).toHaveCount(0)
  await till.getByPlaceholder('Waiter code').waitFor()
  await till.keyboard.type(code)
  await till.keyboard.press('Enter')
  await expect(till.getByText('Invalid waiter code')).toBeVisible()
  // The name is joined from profiles, so her profile must outlive the dismissal for this to stay
  // equal.
  expect(await sales()).toEqual(sold)
})
