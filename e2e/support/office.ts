import { expect, type Page } from '@playwright/test'
import { DEMO_PASSWORD } from '../../backend/seed/password'

/** Signs in at a computer that has been asked for its permissions before, and opens a page of the back office. */
export async function openOffice(page: Page, site: string, email: string, tab: string) {
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${site}/auth`)
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/dashboard/)
  await page.goto(`${site}/dashboard?tab=${tab}`)
}
