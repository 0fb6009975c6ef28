/*
 * Takes an owner from sign-in to a report and checks that the chosen branch and period survive a
 * reload and that the PDF can be downloaded. One backend, started before the test, serves the
 * pages and the demo data. The total row carries the proof: its text is read, a filter is changed
 * or the page reloaded, and the text is compared again.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({
    site: () => builtApplication(),
    settings: { TURNSTILE_BYPASS: 'true' },
  })
})
test.afterAll(() => backend.close())

test('an owner finds a report, narrows it to a store and a week, and sends its address', async ({ page }) => {
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Continue Anyway' }).click()
  await page.goto(`${backend.url}/dashboard?tab=reports`)

  const search = page.getByPlaceholder('Search reports…')
  await search.fill('tender')
  await page.getByRole('link', { name: 'Tender Report' }).click()
  const total = page.getByRole('row', { name: /^Total/ })
  const ofAll = (await total.textContent())!
  await page.getByRole('combobox', { name: 'Branch' }).click()
  await page.getByRole('option', { name: 'Tillora Kitchen Cape Town' }).click()
  await expect(page.getByText('Scope:Tillora Kitchen Cape Town')).toBeVisible()
  // Retries until the row differs from the first reading, so the branch's own figures have arrived
  // before the period is changed.
  await expect(total).not.toHaveText(ofAll)
  await page.getByRole('combobox', { name: 'Period' }).click()
  await page.getByRole('option', { name: 'Last week' }).click()
  await expect(page.getByText('1–7 of 7')).toBeVisible()

  // Read after the seven rows have appeared, so that this is the total of the week and not of the
  // period before it.
  const ofStore = (await total.textContent())!
  await page.reload()
  await expect(total).toHaveText(ofStore)
  await expect(page.getByText('1–7 of 7')).toBeVisible()

  // Waiting starts before the click and is awaited after it, because a listener added later could
  // miss the event.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download PDF' }).click()
  expect((await download).suggestedFilename()).toMatch(/^tender_report_.*\.pdf$/)

  // The next report has days of its own, and the same store.
  await page.getByRole('main').getByRole('link', { name: 'Reports' }).click()
  await page.getByRole('link', { name: 'Customer Insights' }).click()
  await expect(page.getByRole('combobox', { name: 'Branch' })).toHaveText('Tillora Kitchen Cape Town (CPT)')
  await expect(page.getByRole('combobox', { name: 'Period' })).toHaveText('Last 30 days')
})
