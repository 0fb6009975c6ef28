/*
 * Drives the receipt designer in a manager's browser and then makes a cash sale on a till of the
 * same branch, to check that the printed slip carries the design shown in the preview. Both tests'
 * ends share one backend and one loopback printer, which is entered as the branch's printer before
 * the browser opens. The preview's alt text and the captured print are both plain text, so the
 * parts that belong to the shop can be compared directly. Saving has to be confirmed before the
 * till opens, because the till must pick up the stored template.
 */
import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { RESTAURANT as BRANCH } from '../backend/seed/company'
import { type Backend, startTestBackend } from '../backend/testing'
import { slipText } from '../src/printing/paper/printedSlip'
import { type LoopbackPrinter, startLoopbackPrinter } from '../src/printing/testing/loopbackPrinter'
import { openTill, payCash, RESTAURANT, sell } from './support/cashier'

let backend: Backend
let printer: LoopbackPrinter
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
  printer = await startLoopbackPrinter()
  const { query } = backend.context.db
  // Printers already set for the branch are removed first, so that its slips have nowhere to go
  // but the loopback printer.
  await query('delete from branch_printers where branch_id = $1', [BRANCH.id])
  await query(
    `insert into branch_printers (branch_id, name, printer_type, connection_type, ip_address)
     values ($1, 'Counter', 'thermal_slip', 'network_ip', $2)`,
    [BRANCH.id, printer.address],
  )
})
test.afterAll(() => Promise.all([backend.close(), printer.close()]))

test('a shopkeeper changes his footer and logo, and the next customer gets what he saw', async ({
  page,
  browser,
}) => {
  // An init script runs before the page's own scripts, so it has to be registered ahead of the
  // first goto.
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(RESTAURANT.manager)
  await page.getByLabel('Password').fill(RESTAURANT.password)
  await page.keyboard.press('Enter')
  await page.waitForURL(/dashboard/)
  await page.goto(`${backend.url}/dashboard?tab=receipt-designer`)
  await page.getByRole('tab', { name: 'Content' }).click()
  await page.getByLabel('Footer Text').fill('Baie dankie – kom gou weer!')
  await page.getByLabel('Show Logo').click()
  const chooser = page.getByRole('tabpanel').locator('input[type=file]')
  // A PDF must be refused with a message, and the same input must still take a proper image
  // afterwards.
  await chooser.setInputFiles({ name: 'menu.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF') })
  await expect(page.getByText('Please select an image file')).toBeVisible()
  await chooser.setInputFiles('public/icons/icon-192.png')
  await expect(page.getByRole('img', { name: 'Receipt logo' })).toBeVisible()
  await page.getByRole('tab', { name: 'Preview' }).click()
  const preview = page.getByRole('region', { name: 'Receipt Preview' }).getByRole('img')
  // The s flag lets the dot cross line breaks, since the image mark and the footer stand on
  // different lines of the alt text.
  await expect(preview).toHaveAttribute('alt', /\[image .*kom gou weer!/s)
  await page.getByRole('button', { name: 'Save Template' }).click()
  await expect(page.getByText('Receipt template saved')).toBeVisible()

  const till = await browser.newPage()
  await openTill(till, backend.url, 'cpt-t1', RESTAURANT)
  await sell(till, 'Ginger beer 330 ml')
  await payCash(till)
  // Searches the captured prints again on each call and gives an empty string until a tax invoice
  // is among them, which is what the poll below waits out.
  const receipt = () => slipText(printer.prints.find((print) => print.includes('TAX INVOICE')) ?? '')
  await expect.poll(receipt).not.toBe('')
  // What the sale itself says stands between the two.
  const ofShop = (text: string) => [text.split('ORDER #')[0], text.split(/CHANGE:.*/)[1]]
  // The slip is cut at ORDER # and after the CHANGE: line. The dot stops at the line's end, so the
  // amount goes with the cut and the footer stays. Header and footer are compared, while order
  // number, goods and money may differ.
  expect(ofShop(receipt())).toEqual(ofShop((await preview.getAttribute('alt'))!))
})
