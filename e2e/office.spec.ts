/*
 * Walks through the back office as owner, manager, franchisee and operator, and checks what it
 * tells each of them when something is missing, changed or taken away. Most tests sign in by the
 * form, and some then alter the requests or the database beneath the open page to see how it
 * reacts. One backend serves the whole file, so changes to a person's assignments outlast the test
 * that made them. The later tests look at layout: a phone's width, and a list longer than the
 * window.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { PADSTAL, RESTAURANT, SHOP } from '../backend/seed/company'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'
import { openOffice } from './support/office'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({
    site: () => builtApplication(),
    settings: { TURNSTILE_BYPASS: 'true' },
  })
})
test.afterAll(() => backend.close())

async function signIn(page: Page, account: string) {
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(`${account}@demo.tillora.test`)
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
}

const heading = (page: Page, name: string) => page.getByRole('heading', { level: 1, name })
/**
 * Climbs two levels from the label to the box that also holds its number. A change in how these
 * boxes are nested would break this.
 */
const figure = (page: Page, label: string) =>
  page.getByRole('main').getByText(label, { exact: true }).locator('..').locator('..')

test('an owner is asked once for the browser, and finds their way by palette, pin and address', async ({
  page,
}) => {
  await signIn(page, 'owner')
  const setup = page.getByRole('dialog', { name: 'System Permissions Setup' })
  await expect(setup).toContainText('0/5 permissions granted')
  await setup.getByRole('button', { name: 'Continue Anyway' }).click()
  await expect(heading(page, 'Franchise Command Center')).toBeVisible()
  await expect(figure(page, 'Stores')).toContainText('2')

  const menu = page.getByRole('navigation', { name: 'Main menu' })
  await menu.getByRole('link', { name: 'Command Center' }).hover()
  await menu.getByRole('button', { name: 'Pin Command Center' }).click()
  await page.goto(`${backend.url}/dashboard?tab=cashup`)
  // Waited for first: on a page that is still empty, the check that the dialog is hidden would
  // pass without meaning anything.
  await expect(heading(page, "This section isn't available here")).toBeVisible()
  // The whole page was loaded anew, so the answer given above has been remembered.
  await expect(setup).toBeHidden()
  await menu.getByRole('region', { name: 'Pinned' }).getByRole('link', { name: 'Command Center' }).click()
  // Else the keyboard would still be in the menu, with all of it before the page.
  await expect(heading(page, 'Franchise Command Center')).toBeFocused()

  // The keys go to whatever has the focus, so the palette must take it as it opens for the letters
  // to land there.
  await page.keyboard.press('Control+k')
  await page.keyboard.type('comm')
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/tab=overview&/)
  await page.keyboard.press('Control+k')
  // Opened a second time, the palette lists what was chosen the first time.
  await expect(page.getByRole('dialog').getByText('Recent')).toBeVisible()
})

test('a command centre that can’t read its figures says so, and shows them once it can', async ({
  page,
  context,
}) => {
  // Set for the context, so it holds for each page opened in it.
  await context.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  const figures = /rpc\/branch_figures/
  // In place before the sign-in, so that the very first reading of the figures fails.
  await context.route(figures, (route) => route.abort())
  await signIn(page, 'manager')
  await expect(page.getByText('Today’s figures could not be loaded')).toBeVisible()
  // Neither is known: a shop without a drawer, and a day without a sale.
  await expect(page.getByText('No open registers')).toBeHidden()
  await expect(page.getByText('Revenue Today')).toBeHidden()
  // Lifted before the button is pressed, or the second attempt would fail like the first.
  await context.unroute(figures)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(figure(page, 'Revenue Today')).toContainText('R')
})

test('the address keeps an owner at the store that he chose, also in a second tab and after a reload', async ({
  page,
  context,
}) => {
  await context.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await signIn(page, 'owner')
  await page.getByRole('button', { name: 'Head office: switch store' }).click()
  await page.getByRole('menuitemradio', { name: SHOP.name }).click()
  await expect(heading(page, 'Store Command Center')).toBeVisible()
  // Taken once the store's page is up, when the address already names the store.
  const address = page.url()

  // The second tab shares cookies and local storage with the first. Were the choice kept there,
  // the restaurant chosen here would show up in the first tab after its reload.
  const other = await context.newPage()
  await other.goto(address)
  await other.getByRole('button', { name: `${SHOP.name}: switch store` }).click()
  await other.getByRole('menuitemradio', { name: RESTAURANT.name }).click()
  await expect(other.getByRole('main')).toContainText(RESTAURANT.name)
  await page.reload()
  await expect(page.getByRole('main')).toContainText(SHOP.name)
  // Choosing a store made an entry in the history, so one step back leads to head office.
  await page.goBack()
  await expect(heading(page, 'Franchise Command Center')).toBeVisible()

  // Replaces everything from the branch onwards with a store that this owner may not open. The
  // page says so and falls back to head office.
  await page.goto(address.replace(/branch=.*/, `branch=${PADSTAL.id}`))
  await expect(page.getByText('That place isn’t yours, or no longer exists')).toBeVisible()
  await expect(heading(page, 'Franchise Command Center')).toBeVisible()
})

test('who loses their branch is told so by the next click, and never that it was saved', async ({ page }) => {
  const { db } = backend.context
  // A piece of SQL rather than an id: each statement below looks the person up by mail address.
  const person = `(select id from profiles where email = 'franchisee@demo.tillora.test')`
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await signIn(page, 'franchisee')
  await expect(heading(page, 'Store Command Center')).toBeVisible()
  await page.goto(`${backend.url}/dashboard?tab=terminals`)
  const deactivate = page.getByRole('button', { name: /^Deactivate/ }).first()
  await expect(deactivate).toBeVisible()

  await deactivate.click()
  const confirm = page.getByRole('alertdialog').getByRole('button', { name: 'Deactivate' })
  await expect(confirm).toBeVisible()
  // A page that reads its list again meanwhile would show no button any more.
  await db.query(`update user_assignments set branch_id = '${RESTAURANT.id}' where user_id = ${person}`)
  // The dialog was opened while the shop was still theirs, so it is the server that has to refuse.
  // The page must report the failure and then move to the restaurant.
  await confirm.click()
  await expect(page.getByText('Failed to update terminal')).toBeVisible()
  await expect(page.getByText(`You no longer have access to ${SHOP.name}`)).toBeVisible()
  await expect(page.getByRole('main')).toContainText(`${RESTAURANT.name} — today's snapshot`)

  // Now no assignment is left at all, so there is nowhere to move to: the next click ends in a
  // sign-out.
  await db.query(`delete from user_assignments where user_id = ${person}`)
  await page.getByRole('link', { name: 'Command Center' }).click()
  await expect(page.getByText('You were signed out: your access was taken away')).toBeVisible()

  await signIn(page, 'franchisee')
  // Signing in still works without an assignment, but leads to a page that says there is no access
  // yet.
  await expect(heading(page, 'No Access Yet')).toBeVisible()
  // The company is copied from the branch's own row, so the two ids in the new assignment belong
  // together.
  await db.query(
    `insert into user_assignments (user_id, customer_id, branch_id)
     select ${person}, customer_id, id from branches where id = '${SHOP.id}'`,
  )
  // Acts as if somebody came back to the window, which is when the page is expected to notice new
  // access without a reload.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await expect(page.getByText(`You now have access to ${SHOP.name}`)).toBeVisible()
  await expect(page.getByRole('main')).toContainText(`${SHOP.name} — today's snapshot`)
})

test.describe('on a phone', () => {
  // Playwright refuses `tap` in a context without touch.
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true })

  test('Back leads into the back office that somebody came from', async ({ page }) => {
    await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
    await signIn(page, 'operator')
    await page.getByRole('button', { name: /switch portal/ }).tap()
    await page.getByRole('button', { name: 'Switch to customer portal: Tillora Demo' }).tap()
    await expect(heading(page, 'Franchise Command Center')).toBeVisible()
    await page.goBack()
    await expect(page.getByRole('heading', { name: 'Command Center', exact: true })).toBeVisible()
  })

  // Makes one test for each account. The account is part of the title, as two tests in one group
  // may not have the same.
  for (const [account, title, mode] of [
    ['manager', 'Store Command Center', 'Store Mode'],
    ['operator', 'Command Center', 'Platform Admin'],
  ] as const) {
    test(`the ${account} gets around with a thumb`, async ({ page }) => {
      await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
      await signIn(page, account)
      await expect(heading(page, title)).toBeVisible()
      await page.getByRole('button', { name: 'Menu', exact: true }).tap()
      const drawer = page.getByRole('dialog', { name: 'Main menu' })
      await expect(drawer).toContainText(mode)
      await drawer.getByRole('link', { name: 'Command Center' }).tap()
      await expect(drawer).toBeHidden()
      // Measured after the drawer has gone. Content wider than the window would make the page
      // scroll sideways.
      const tooWide = await page.evaluate(() => document.documentElement.scrollWidth > window.innerWidth)
      expect(tooWide).toBe(false)
    })
  }
})

test('a long list behind a tab ends at the foot of the window, so that it reads on only as somebody scrolls', async ({
  page,
}) => {
  await openOffice(page, backend.url, 'operator@demo.tillora.test', 'user-directory')
  const people = page.getByRole('grid', { name: 'All Users' })
  await expect(people).toContainText('Andries Fourie')
  const [all, window] = [await people.boundingBox(), page.viewportSize()!]
  // Gives the next check its meaning: a list that fitted into the window would end within it
  // anyway.
  expect(all!.height).toBeGreaterThan(window.height)
  // The parent is the box through which the list is seen. Its top plus its height gives its foot:
  // one that starts at 200 and is 500 high ends at 700, and fits a window of 720.
  const shown = (await people.locator('..').boundingBox())!
  expect(shown.y + shown.height).toBeLessThanOrEqual(window.height)
})
