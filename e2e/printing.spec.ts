/*
 * Tests printing through a fake QZ Tray, which takes the place of the program on the till's
 * computer and records each job. `newTill` pairs a browser context with a tray of its own, so a
 * test can give one till printers and another none. The first test covers setting up a receipt
 * printer and guarding that choice. The second lets kitchen jobs fail and has them retried from a
 * till that cannot print them itself.
 */
import { type Browser, expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { FakeQzTray } from '../src/printing/testing/fakeQzTray'
import { goBack, openTill, payCash, RESTAURANT, SHOP, sell, signInCashier } from './support/cashier'
import { plugInQzTray } from './support/qzTray'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

// Triples the time limit, for failed jobs alone may take 40 seconds to be reported.
test.slow()

/** Of the shop and of the restaurant. */
const MANAGER = '6284'
const CHEF = '7391'

/** A new browser on a computer with these printers. */
async function newTill(browser: Browser, ...installed: string[]) {
  const context = await browser.newContext({ viewport: { width: 1366, height: 768 } })
  const tray = new FakeQzTray()
  // Without any names the tray does not run at all, which is a computer that has no printers. With
  // names, the first becomes the default: 'Receipts' and 'Labels' make 'Receipts' the default.
  tray.running = installed.length > 0
  tray.installed = installed
  tray.defaultPrinter = installed[0] ?? null
  await plugInQzTray(context, tray)
  return { tray, page: await context.newPage() }
}

async function openPrinters(page: Page, name: string) {
  await page.getByRole('button', { name: 'Terminal Settings' }).click()
  await page.getByRole('navigation', { name: 'Settings' }).getByRole('button', { name }).click()
  return page.getByRole('dialog', { name: 'Terminal Settings' }).locator('section', { hasText: name })
}

test('a shopkeeper prints with four taps, and a passer-by changes nothing of it', async ({ browser }) => {
  const { page, tray } = await newTill(browser, 'Receipts', 'Labels')
  await openTill(page, backend.url, 'pta-t1', { ...SHOP, code: MANAGER })
  const card = await openPrinters(page, 'Receipt printer')
  await card.getByRole('button', { name: 'Save & use on this terminal' }).click()
  await card.getByRole('button', { name: 'Test print' }).click()
  // The manager chose no printer by name, so the job must have gone to the default one and not to
  // 'Labels'.
  await expect.poll(() => tray.jobs.map(({ printer }) => printer)).toEqual(['Receipts'])
  await goBack(page)
  await sell(page, 'Brown bread')
  await payCash(page)
  await expect.poll(() => tray.jobs.at(-1)?.commands).toContain('Brown bread')

  // The till still knows who served last.
  await page.getByRole('button', { name: 'More' }).last().click()
  await page.getByRole('menuitem', { name: 'Terminal Settings' }).click()
  const settings = page.getByRole('dialog', { name: 'Terminal Settings' })
  const question = page.getByRole('dialog', { name: 'Change Terminal Settings' })
  // Two different kinds of control, a choice that would apply at once and a save button. Both must
  // ask first, and cancelling must close the question.
  for (const control of [
    settings.getByRole('radio', { name: /^D — Continuous/ }),
    settings.getByRole('button', { name: 'Save & use' }).last(),
  ]) {
    await control.click()
    await question.getByRole('button', { name: 'Cancel' }).click()
    await expect(question).toBeHidden()
  }
  // The first control was D, so A still being checked shows that the cancelled click changed
  // nothing.
  await expect(settings.getByRole('radio', { name: /^A — Always/ })).toBeChecked()
  // Counted beforehand, since the sale has printed too. A test print needs no permission, so
  // exactly one job is added.
  const before = tray.jobs.length
  await settings.getByRole('button', { name: 'Test print' }).first().click()
  await expect.poll(() => tray.jobs.length).toBe(before + 1)
})

test('every till says that the kitchen has no paper, and brings back each order in its turn', async ({
  browser,
}) => {
  const { page, tray } = await newTill(browser, 'Kitchen')
  await openTill(page, backend.url, 'cpt-t1', { ...RESTAURANT, code: CHEF })
  const card = await openPrinters(page, 'Kitchen / bar printer')
  await card.getByRole('button', { name: 'Save & use on this terminal' }).click()
  await expect(card.getByText('Current: Kitchen')).toBeVisible()
  await goBack(page)
  // No printers are named, so whatever comes out later can only have been printed by the first
  // till.
  const other = await newTill(browser)
  await openTill(other.page, backend.url, 'cpt-t2', RESTAURANT)

  tray.failure = 'Out of paper'
  for (const dish of ['Boerewors and eggs', 'Avocado on rye']) {
    await sell(page, dish)
    await payCash(page)
    // Paying ends the cashier's turn at the till, so the next dish needs a new sign-in.
    await signInCashier(page, { ...RESTAURANT, code: CHEF })
  }
  // Both tills must report the two failures, also the one that has no printer.
  for (const till of [page, other.page]) {
    await expect(till.getByRole('alert').getByText('2 print jobs FAILED')).toBeVisible({ timeout: 40_000 })
  }

  tray.failure = null
  await other.page.getByRole('alert').getByRole('button', { name: 'Retry All' }).click()
  // Reduces each job to the dish that it names, so that the comparison shows both the order of the
  // jobs and that none was printed twice.
  const dishes = () => tray.jobs.map(({ commands }) => /BOEREWORS|AVOCADO/.exec(commands)?.[0])
  await expect.poll(dishes).toEqual(['BOEREWORS', 'AVOCADO'])
  await expect(page.getByRole('alert').getByText('FAILED')).toBeHidden()
})
