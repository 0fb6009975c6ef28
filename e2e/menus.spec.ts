/*
 * Changes a menu in the back office while a till stands open, and then sells the changed goods at
 * that till. The till is signed in before the first change and isn't reloaded by the test, so the
 * new question and the new combo have to reach it while it runs. Prices are followed from the
 * forms through the order on the screen to the stored sale. The two work in separate browser
 * contexts, so neither shares the other's sign-in.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'
import { openTill, order, payCash, RESTAURANT } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

// Triples the time limit of the test, which walks through many forms; a single action still gives
// up after ten seconds.
test.slow()
test.use({ actionTimeout: 10_000, viewport: { width: 1366, height: 768 } })

async function openOffice(page: Page, account: string) {
  // Runs before the page's own scripts at each load, so the flags are already there when the
  // application first looks.
  await page.addInitScript(() => {
    localStorage.setItem('tillora_permissions_wizard_completed', 'true')
    // Its notice lies over the foot of the page.
    localStorage.setItem('tillora_cookie_consent', '{}')
  })
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(`${account}@demo.tillora.test`)
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
}

/**
 * Without `exact` a name also matches as part of a longer one: Add would find Add Item too.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

/** Opens a form, fills it in and waits until it has been saved. */
async function fill(page: Page, opener: string, fields: Record<string, string>, save: string) {
  await press(page, opener)
  const dialog = page.getByRole('dialog')
  for (const [label, text] of Object.entries(fields)) {
    const field = dialog.getByLabel(label)
    await field.fill(text)
    // Typing a product merely searches for it; the form has its value once an option is picked.
    if (label === 'Product') await page.getByRole('option', { name: text }).first().click()
  }
  await dialog.getByRole('button', { name: save, exact: true }).click()
  // The next call looks for a dialog again, and must not find this one while it is still closing.
  await expect(dialog).toBeHidden()
}

test('an open till asks a new question at the next dish, and sells a new combo at its price', async ({
  browser,
}) => {
  const [office, till] = await Promise.all(
    [0, 1].map(async () => (await browser.newContext({ viewport: { width: 1366, height: 768 } })).newPage()),
  )
  await openTill(till!, backend.url, 'cpt-t1', RESTAURANT)
  const page = office!
  await openOffice(page, 'owner')

  await page.goto(`${backend.url}/dashboard?tab=modifiers`)
  await press(page, 'New Group')
  const form = page.getByRole('dialog')
  await form.getByLabel('Name').fill('Sauce')
  await form.getByLabel('Required selection').click()
  // More than can be picked: no till could ever sell the dish.
  await form.getByLabel('Min Select').fill('2')
  await press(page, 'Create')
  // The maximum was left as the form brings it: 2 is refused here and 1 is accepted below, so it
  // stands at 1.
  await expect(form.getByLabel('Min Select')).toHaveAccessibleDescription(/no more than the maximum/)
  await form.getByLabel('Min Select').fill('1')
  await press(page, 'Create')
  // Picks the group while it is folded up, and opens it to get at its Add Item button.
  await page.getByRole('button', { name: /^Sauce/, expanded: false }).click()
  await fill(page, 'Add Item', { Name: 'Chilli' }, 'Add')
  await fill(page, 'Add Item', { Name: 'Blue cheese', 'Price Adjustment': '12.50' }, 'Add')
  await press(page, 'Assign: Sauce')
  await page.getByRole('tab', { name: 'Products' }).click()
  await page.getByPlaceholder('Search products').fill('boerewors pizza')
  await page.keyboard.press('Enter')
  // The 1 in the name shows that the search and Enter selected a single product.
  await press(page, 'Assign to selected (1)')
  await expect(page.getByText('Linked to 1 new product(s)')).toBeVisible()

  await page.goto(`${backend.url}/dashboard?tab=combos`)
  await fill(page, 'New Combo', { Name: 'Pizza and cola', 'Combo Price': '79.90' }, 'Save')
  const card = page.locator('[data-slot=card]').filter({ hasText: 'Pizza and cola' })
  for (const [group, product, adjustment] of [
    ['Pizza', 'Boerewors pizza', '-2'],
    ['Cold drink', 'Cola 330 ml', '5'],
  ] as const) {
    await card.getByRole('button', { name: 'Add Choice Group' }).click()
    await page.getByLabel('Group Name').fill(group)
    await press(page, 'Add Group')
    await expect(page.getByRole('dialog')).toBeHidden()
    // The fields are filled in the order in which they are written here, so the product is chosen
    // before its adjustment is entered.
    await fill(page, `Add Product: ${group}`, { Product: product, 'Price Adjustment': adjustment }, 'Add')
  }
  await expect(card.getByText('+R5.00')).toBeVisible()

  // Keeps the search for a dish among the goods, apart from buttons of the same name elsewhere on
  // the till.
  const goods = till!.getByRole('region', { name: 'Products' })
  await till!.getByPlaceholder(/^Search/).fill('boerewors pizza')
  await goods.getByRole('button', { name: 'Boerewors pizza' }).click()
  const question = till!.getByRole('dialog')
  await expect(question.getByRole('region', { name: 'Sauce' })).toContainText('Required')
  await question.getByRole('button', { name: /Blue cheese/ }).click()
  await question.getByRole('button', { name: /^Add/ }).click()
  // The blue cheese adds 12.50, which leaves 149.00 for the pizza itself.
  await expect(order(till!)).toContainText('R161.50')

  await till!.getByPlaceholder(/^Search/).fill('pizza and cola')
  await goods.getByRole('button', { name: 'Pizza and cola' }).click()
  await question.getByRole('button', { name: /Boerewors pizza/ }).click()
  await question.getByRole('button', { name: 'Next' }).click()
  await question.getByRole('button', { name: /Cola/ }).click()
  // The combo has its own price, to which the choices are added: 79.90 - 2 + 5 = 82.90. What the
  // pizza costs by itself plays no part.
  await question.getByRole('button', { name: /Add to Order — R82.90/ }).click()
  // Both lines together: 161.50 + 82.90 = 244.40.
  await expect(order(till!)).toContainText('R244.40')
  await payCash(till!)
  // Read as text, so the stored amount is compared with both its decimals and without rounding.
  // The newest sale is the one just paid.
  const { rows } = await backend.context.db.query(
    'select total_amount::text from sales order by created_at desc limit 1',
  )
  expect(rows).toEqual([{ total_amount: '244.40' }])
})
