/*
 * Takes a branch manager through an import in the browser, from the file over validation,
 * duplicates and preview to the commit, whose first attempt is cut off. The three rows of the file
 * each have their own fate: one is created, one is invalid and one overwrites a product that the
 * test puts in beforehand. The page's figures and the stored products must both agree with that.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

/**
 * Semicolons separate the columns because the prices use a decimal comma. Free is no number, so
 * the second row must be turned down.
 */
const FILE = `Legacy ID;SKU;Name;Base price incl VAT
1;IMP-1;Café latte;34,50
2;IMP-2;Rusk;Free
3;IMP-3;Muffin;28,00`

test('a branch manager imports a spreadsheet, loses the line on the way and goes on', async ({
  page,
  context,
}) => {
  await context.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  // Gives IMP-3 an existing product, so that the third row is found as a duplicate and has
  // something to overwrite.
  await backend.context.db.query(
    `insert into products (customer_id, sku, name, retail_incl)
     select customer_id, 'IMP-3', 'Old muffin', 20 from branches where code = 'CPT'`,
  )
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('manager@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/dashboard/)
  await page.goto(`${backend.url}/dashboard?tab=import-module`)

  // In latin1 the é is a single byte that is not valid UTF-8 here, so the name comes out right
  // only if the import recognises the encoding.
  const file = { name: 'stock.csv', mimeType: 'text/csv', buffer: Buffer.from(FILE, 'latin1') }
  await page.getByLabel('CSV file').setInputFiles(file)
  await page.getByRole('button', { name: 'Validate 3 rows' }).click()
  await expect(page.getByText('not a number ("Free")')).toBeVisible()
  await page.getByRole('button', { name: 'Check for duplicates' }).click()
  await page.getByRole('group', { name: 'Apply to all' }).getByRole('button', { name: 'overwrite' }).click()
  await page.getByRole('button', { name: 'Continue to preview' }).click()

  const writing = /rpc\/continue_import/
  // Aborted before it is sent, so nothing of this commit reaches the backend.
  await context.route(writing, (route) => route.abort())
  await page.getByRole('button', { name: 'Commit Import' }).click()
  await expect(page.getByText(/^Commit failed/)).toBeVisible()
  // The line must be back before Go on is pressed, or that attempt would fail as well.
  await context.unroute(writing)
  await page.getByRole('button', { name: 'Go on' }).click()
  await expect(page.getByRole('heading', { name: 'Import committed' })).toBeVisible()
  for (const figure of ['1 created', '1 updated', '1 invalid']) {
    await expect(page.getByText(figure, { exact: true })).toBeVisible()
  }
  const { rows } = await backend.context.db.query(
    `select name, retail_incl from products where sku like 'IMP-%' order by sku`,
  )
  // 34,50 has become 34.5, the old muffin has its new name and went from 20 to 28, and the rusk
  // was not stored.
  expect(rows).toEqual([
    { name: 'Café latte', retail_incl: 34.5 },
    { name: 'Muffin', retail_incl: 28 },
  ])
})
