/*
 * Covers printing over the network with a loopback printer that records its prints and can be told
 * to be out of paper. In the first test an office browser manages the printer while a separate
 * till, open all the while, is there to do the printing. The second test serves the till from an
 * encrypted origin in a browser of its own, where reaching a network printer takes a permission.
 * Both tests share the printer, so its list of prints grows from one to the next.
 */
import { chromium, expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { type LoopbackPrinter, startLoopbackPrinter } from '../src/printing/testing/loopbackPrinter'
import { openTill, SHOP } from './support/cashier'

let backend: Backend
let kitchen: LoopbackPrinter
test.beforeAll(async () => {
  backend = await startTestBackend({
    site: () => builtApplication(),
    settings: { TURNSTILE_BYPASS: 'true' },
  })
  kitchen = await startLoopbackPrinter()
})
test.afterAll(() => Promise.all([backend.close(), kitchen.close()]))

async function openOffice(page: Page) {
  // Set before any script of the page runs, so that the wizard counts as completed from the first
  // load.
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(SHOP.manager)
  await page.getByLabel('Password').fill(SHOP.password)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
}

test('a manager sets up a printer on a laptop, and the till prints its test and what had failed', async ({
  page: till,
  browser,
}) => {
  await openTill(till, backend.url, 'pta-t1')
  const office = await (await browser.newContext()).newPage()
  await openOffice(office)
  await office.goto(`${backend.url}/dashboard?tab=printers`)
  await office.getByRole('button', { name: 'Add Printer' }).click()
  const form = office.getByRole('dialog')
  // The options are looked for on the whole page and not within the form, since the open list is
  // not part of the dialog.
  const choose = async (field: string, choice: string) => {
    await form.getByLabel(field).click()
    await office.getByRole('option', { name: choice }).click()
  }
  await form.getByLabel('Printer Name').fill('Bakery')
  await choose('Type', 'Kitchen Printer')
  await choose('Connection', 'Network (IP)')
  await choose('Model', 'Epson TM-T88VI')
  await form.getByLabel('IP Address').fill(kitchen.address)
  await form.getByRole('button', { name: 'Add Printer' }).click()
  await expect(office.getByText('Printer added')).toBeVisible()

  // The printer refuses first, so that the fault must travel back to the office, both as a message
  // and as the state on the printer's card.
  kitchen.state = 'out of paper'
  await office.getByRole('button', { name: 'Test Bakery' }).click()
  await expect(office.getByText(/Bakery did not print: .*check paper/)).toBeVisible()
  const card = office.getByRole('listitem').filter({ hasText: 'Bakery' })
  await expect(card.getByText('error', { exact: true })).toBeVisible()
  kitchen.state = 'ready'
  await office.getByRole('button', { name: 'Test Bakery' }).click()
  await expect(office.getByText('Bakery has printed a test slip')).toBeVisible()
  // Exactly one, because the attempt without paper left no print behind.
  expect(kitchen.prints).toHaveLength(1)

  // A failed job is written straight into the queue. `to_jsonb` turns the plain text into a JSON
  // string, as the payload column holds JSON.
  await backend.context.db.query(
    `insert into print_jobs (branch_id, printer_id, job_type, payload, status, order_number)
     select branch_id, id, 'kitchen_order', to_jsonb('Rusks'::text), 'failed', 'PTA-7'
     from branch_printers where name = 'Bakery'`,
  )
  await office.goto(`${backend.url}/dashboard?tab=print-queue`)
  await office.getByRole('button', { name: 'Keep Working' }).click()
  await expect(office.getByText('0 pending • 1 failed')).toBeVisible()
  await office.getByRole('button', { name: 'Re-queue PTA-7' }).click()
  // The office only puts the job back in the queue. The last print is polled because the job is
  // printed some time after the click.
  await expect.poll(() => kitchen.prints.at(-1), { timeout: 3000 }).toContain('Rusks')
  await expect(office.getByText('0 pending • 0 failed')).toBeVisible()
  await expect(office.getByRole('alert', { name: 'Failed prints' })).toBeHidden()
})

test('a till whose page came encrypted prints on a printer in the network', async () => {
  // Only this way is the printer in the network, and not on the till itself, to the browser.
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: [`--ip-address-space-overrides=${kitchen.address}=local`],
  })
  // Requests that a service worker answers would pass by the route below, and the page could not
  // be served from the made-up origin.
  const till = await browser.newPage({ serviceWorkers: 'block' })
  const site = 'https://till.test'
  // Granted beforehand, as nobody could answer the browser's question about the local network
  // during the test.
  await till.context().grantPermissions(['local-network-access'], { origin: site })
  // Each request to the encrypted origin is fetched from the plain backend and handed back. The
  // page therefore counts as encrypted without any certificate.
  await till.route(`${site}/**`, async (route) => {
    const url = route.request().url().replace(site, backend.url)
    await route.fulfill({ response: await route.fetch({ url }) })
  })
  await openTill(till, site, 'pta-t2')
  await till.getByRole('button', { name: 'Terminal Settings' }).click()
  const printer = till
    .getByRole('dialog', { name: 'Terminal Settings' })
    .locator('section', { hasText: 'Receipt printer & cash drawer' })
  await printer.getByText('Network (IP)').click()
  await printer.getByLabel('Printer IP').fill(kitchen.address)
  await printer.getByRole('button', { name: 'Test print' }).click()
  await expect(till.getByText('Test sent to printer')).toBeVisible()
  expect(kitchen.prints.at(-1)).toContain('Network print OK')
  // Requests may still be under way in the route's handler. Their errors are ignored here, or
  // closing the browser could fail the test.
  await till.unrouteAll({ behavior: 'ignoreErrors' })
  await browser.close()
})
