/*
 * Walks one pay month through the office against a backend of its own: a recurring bonus is added,
 * the draft run is processed, a payslip and a bank file are downloaded, and the run is posted. The
 * order matters, since each step works on what the one before it left in the shared database. Demo
 * employees supply both cases of the bank file, one with an account and one without.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openOffice } from './support/office'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

/** The journey pays the month that today is in, whose tax year may lack its tables yet. */
test.beforeEach(async () => {
  // Copies the latest tax year's row under the year of today's date, with its other columns
  // unchanged. If the latest row already is that of today, the insert conflicts and the existing
  // row stays as it is.
  await backend.context.db.query(
    `insert into hr_tax_years
     select (jsonb_populate_record(latest, jsonb_build_object('tax_year', internal.tax_year_of(current_date)))).*
     from hr_tax_years as latest order by tax_year desc limit 1
     on conflict do nothing`,
  )
})

test('a store manager gives a bonus, pays the month once and posts it', async ({ page }) => {
  await openOffice(page, backend.url, 'manager@demo.tillora.test', 'hr&hr=recurring')
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Employee').click()
  await page.getByRole('option', { name: 'Maseko, Ayanda' }).click()
  await dialog.getByLabel('Component').click()
  await page.getByRole('option', { name: 'Bonus' }).click()
  await dialog.getByLabel('Amount').fill('1500')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByRole('row', { name: 'Ayanda Maseko' })).toContainText('R1 500.00')

  await page.getByRole('link', { name: 'Pay Runs' }).click()
  await page.getByRole('row', { name: 'Draft' }).first().click()
  await dialog.getByRole('button', { name: 'Process' }).click()
  await expect(dialog.getByRole('row', { name: 'Ayanda Maseko' })).toContainText('R20 000.00')
  await expect(dialog.getByText('Has no bank account on record: Zanele Mthembu')).toBeVisible()
  // The wait begins before the click, for a download that starts at once would otherwise be
  // missed. The same holds for the bank file below.
  const payslip = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Download the payslip of Ayanda Maseko' }).click()
  expect((await payslip).suggestedFilename()).toMatch(/^PS-\d{4}-\d{6}\.pdf$/)

  await dialog.getByRole('button', { name: 'EFT', exact: true }).click()
  const file = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download', exact: true }).click()
  expect(await readFile(await (await file).path(), 'utf8')).toContain('Ayanda Maseko,fnb,250655,62000000004')
  await expect(page.getByText('Not in the file, for want of a bank account')).toBeVisible()
  // The second download of the same file must bring the warning about paying twice, which is then
  // declined with Cancel.
  await page.getByRole('button', { name: 'Download', exact: true }).click()
  await expect(page.getByText('it would pay everybody twice')).toBeVisible()
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  await page.getByRole('button', { name: 'Close' }).first().click()

  await dialog.getByRole('button', { name: 'Post to GL' }).click()
  await page.getByRole('button', { name: 'Post', exact: true }).click()
  // The disabled button shows that the run is posted and that this dialog offers no second
  // posting.
  await expect(dialog.getByRole('button', { name: 'Posted' })).toBeDisabled()
})
