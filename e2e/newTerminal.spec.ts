/*
 * Takes a terminal from its registration at head office to its first sale. The office creates it
 * and shows its credentials once as text and as a QR code; the test decodes that code, and a
 * second browser signs in with what it says. The consoles of both main pages are listened to
 * throughout, and no breach of the content policy may occur until the test provokes one at the
 * end.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { type Browser, expect, type Page, test } from '@playwright/test'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { type Backend, startTestBackend } from '../backend/testing'
import { payCash, sell, signInCashier } from './support/cashier'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
  // The reader is given the WebAssembly file from the installed package as bytes, so it needn't
  // load it over the network. This has to happen before the first code is read.
  const wasm = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm')
  prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(wasm)).buffer } })
})
test.afterAll(() => backend.close())

/** What the browsers' consoles say of the policy that the page has. */
const breaches: string[] = []

/** A browser of its own, with the owner signed in. */
async function openOffice(browser: Browser): Promise<Page> {
  const page = await (await browser.newContext()).newPage()
  // Attached before the first navigation, so messages from the sign-in page count too. Both
  // browsers write into the one list.
  page.on('console', (line) => {
    if (line.text().includes('Content Security Policy')) breaches.push(line.text())
  })
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Franchise Command Center' })).toBeVisible()
  return page
}

const terminals = (page: Page) => page.getByRole('main').getByRole('heading', { level: 2 })

test.slow()

test('head office registers a terminal in a branch, and a till sells that signed in with its QR code', async ({
  browser,
}) => {
  const office = await openOffice(browser)
  await office.goto(`${backend.url}/dashboard?tab=terminals`)
  // Given a list, this check asks for these names in this order and lets others stand between
  // them. The one below for the single branch wants exactly its three.
  await expect(terminals(office)).toContainText(['CPT-T1', 'PTA-T1'])

  await office.getByRole('banner').getByRole('button', { name: 'Search' }).click()
  await office.getByPlaceholder('Search customers, branches, products, users...').fill('pretoria')
  await office.getByRole('option', { name: 'Tillora Market Pretoria' }).click()
  await office.getByRole('link', { name: 'Terminals management page' }).click()
  // Those of the other branches were on the screen a moment ago.
  await expect(terminals(office)).toHaveText(['PTA-T1', 'PTA-T2', 'PTA-T3'])

  await office.getByRole('button', { name: 'Add Terminal' }).click()
  await office.getByRole('button', { name: 'Create Terminal' }).click()
  // Password and picture are read while the dialog is open, for they are gone once it has been
  // confirmed.
  const password = await office.getByRole('textbox', { name: 'Password' }).inputValue()
  const image = await office.getByAltText('Terminal Credentials QR Code').getAttribute('src')
  await office.keyboard.press('Escape')
  await office.getByRole('button', { name: 'Add Terminal' }).click()
  // Escape alone must not lose the credentials: the dialog comes back with the same password until
  // somebody says that it was saved.
  await expect(office.getByRole('textbox', { name: 'Password' })).toHaveValue(password)
  await office.getByRole('button', { name: "I've Saved the Credentials" }).click()
  await office.getByRole('button', { name: 'Add Terminal' }).click()
  await expect(office.getByRole('heading', { name: 'Add New Terminal' })).toBeVisible()
  // After the confirmation the password must no longer stand in the page's markup.
  expect(await office.content()).not.toContain(password)

  // The picture's address carries its own data: what follows the comma is base64, decoded here
  // into the bytes of the image.
  const [code] = await readBarcodes(new Blob([Buffer.from(image!.split(',')[1]!, 'base64')]))
  // Compared as text, so the order of the keys counts as well. The branch had T1 to T3, hence T4,
  // with the username in small letters.
  expect(code!.text).toBe(JSON.stringify({ terminal_code: 'PTA-T4', username: 'pta-t4', password }))

  // A new device is activated by somebody of the company, and then signs in by itself.
  const till = await openOffice(browser)
  // The same context means the same sign-in. This page must be seen signed in first, or its being
  // signed out later would prove nothing.
  const besideTill = await till.context().newPage()
  await besideTill.goto(`${backend.url}/dashboard`)
  await expect(besideTill.getByRole('heading', { name: 'Franchise Command Center' })).toBeVisible()
  await till.goto(`${backend.url}/terminal-login`)
  await till.getByRole('tab', { name: /QR/ }).click()
  await till.getByLabel('QR data').fill(code!.text)
  await till.getByRole('button', { name: 'Sign In with QR Data' }).click()

  await signInCashier(till)
  // Opening the till ends the owner's session in the whole browser, and the other page has to say
  // why.
  await expect(besideTill.getByText('You were signed out because the till was opened')).toBeVisible()
  await besideTill.close()
  await till.getByRole('button', { name: /^Start Shift/ }).click()
  await sell(till, 'Brown bread')
  await payCash(till)
  // Looks for sales by the new terminal's username, so one made at any other till would not be
  // found.
  const sold = async () => {
    const { rows } = await backend.context.db.query(
      `select order_status from sales join terminals on terminals.id = terminal_id where username = 'pta-t4'`,
    )
    return rows
  }
  await expect.poll(sold).toEqual([{ order_status: 'completed' }])
  // Has to come before the next step, which causes a breach on purpose.
  expect(breaches).toEqual([])
  // As a name would that some list shows without care.
  const name = '<img src="x" onerror="document.title = 0">'
  // The picture can't be loaded, so its error handler would run and change the title, if the
  // policy allowed handlers in the markup.
  await office.evaluate((html) => document.body.insertAdjacentHTML('beforeend', html), name)
  // Once for each policy that the page has.
  await expect.poll(() => breaches[0]).toContain('inline event handler')
  // Read after the breach was reported, so the handler has had its chance. A title of 0 would mean
  // that it ran.
  expect(await office.title()).not.toBe('0')
})
