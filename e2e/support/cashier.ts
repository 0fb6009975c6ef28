import { expect, type Page } from '@playwright/test'

/** The demonstration company's shop, and its cashier. */
export const SHOP = { manager: 'shop@demo.tillora.test', password: 'tillora-demo', code: '2715' }

/** Its restaurant, and a waiter. */
export const RESTAURANT = { manager: 'manager@demo.tillora.test', password: 'tillora-demo', code: '3842' }

/** From a new device to what its terminal shows first. */
export async function openTerminal(page: Page, site: string, username: string, place = SHOP) {
  await page.goto(`${site}/terminal-login`)
  await page.getByRole('link', { name: 'Sign In' }).click()
  await page.getByLabel('Email').fill(place.manager)
  await page.getByLabel('Password').fill(place.password)
  await page.keyboard.press('Enter')
  await page.getByLabel('Terminal Username').fill(username)
  await page.getByLabel('Terminal Password').fill(place.password)
  await page.keyboard.press('Enter')
}

/** To a till that sells. Each test has a till of its own, whose shift it opens. */
export async function openTill(page: Page, site: string, username: string, place = SHOP) {
  await openTerminal(page, site, username, place)
  await signInCashier(page, place)
  await page.getByRole('button', { name: /^Start Shift/ }).click()
}

export async function signInCashier(page: Page, { code } = SHOP) {
  // A browser drops the keys that arrive while it prints a receipt, and no cashier types as soon after a sale as this.
  await page.addInitScript(() => {
    window.print = () => {}
  })
  await page.getByPlaceholder('Waiter code').waitFor()
  await page.keyboard.type(code)
  await page.keyboard.press('Enter')
}

export const order = (page: Page) => page.getByRole('complementary', { name: 'Order' })

export async function sell(page: Page, name: string) {
  await page.getByPlaceholder(/^Search/).fill(name)
  await page.getByRole('region', { name: 'Products' }).getByRole('button', { name }).first().click()
  await expect(order(page).getByText(name)).toBeVisible()
}

export async function payCash(page: Page) {
  await order(page).getByRole('button', { name: 'Cash' }).click()
  const payment = page.getByRole('dialog')
  await payment.getByRole('button', { name: 'Cash' }).click()
  await payment.getByRole('button', { name: 'Exact' }).click()
  await payment.getByRole('button', { name: 'Complete Sale' }).click()
  await expect(page.getByRole('dialog', { name: /^Payment/ })).toBeHidden()
}

/** Closes what is on top, as a phone's Back does: no key closes anything on a till. */
export const goBack = (page: Page) =>
  page.evaluate(() => {
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  })
