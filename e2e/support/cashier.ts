import { expect, type Page } from '@playwright/test'

/** The demonstration company's shop, and its cashier. */
export const SHOP = { manager: 'shop@demo.tillora.test', password: 'tillora-demo', code: '2715' }

export async function signInCashier(page: Page) {
  await page.getByPlaceholder('Waiter code').waitFor()
  await page.keyboard.type(SHOP.code)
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
