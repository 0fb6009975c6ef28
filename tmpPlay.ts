import { chromium } from '@playwright/test'
import { liveApplication } from './backend/application'
import { startTestBackend } from './backend/testing'
import { FakeQzTray } from './src/printing/testing/fakeQzTray'
import { openTill, RESTAURANT, sell, payCash, signInCashier, order } from './e2e/support/cashier'
import { plugInQzTray } from './e2e/support/qzTray'
const [w, h] = (process.argv[2] ?? '1366x768').split('x').map(Number)
const backend = await startTestBackend({ site: liveApplication, port: 5204, settings: { TURNSTILE_BYPASS: 'true' } })
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' })
const log = (...x: unknown[]) => console.log(new Date().toISOString().slice(14, 19), ...x)
let page: any
try {
  const context = await browser.newContext({ viewport: { width: w!, height: h! } })
  const tray = new FakeQzTray()
  tray.running = true
  tray.installed = ['Kitchen', 'Receipts']
  tray.defaultPrinter = 'Kitchen'
  await plugInQzTray(context, tray)
  page = await context.newPage()
  page.setDefaultTimeout(60_000)
  const CHEF = { ...RESTAURANT, code: '7391' }
  await openTill(page, backend.url, 'cpt-t1', CHEF)
  const snap = (name: string) => page.screenshot({ path: `/tmp/sb-${name}.png` })
  await page.getByRole('button', { name: 'Terminal Settings' }).click()
  for (const [name] of [['Kitchen / bar printer'], ['Receipt printer']]) {
    await page.getByRole('navigation', { name: 'Settings' }).getByRole('button', { name }).click()
    const card = page.getByRole('dialog', { name: 'Terminal Settings' }).locator('section', { hasText: name })
    if (name === 'Receipt printer') await card.getByRole('combobox').first().selectOption({ label: 'Receipts' }).catch((e: any) => log('no select', String(e).slice(0, 100)))
    await card.getByRole('button', { name: 'Save & use on this terminal' }).click()
    await page.waitForTimeout(1500)
  }
  await page.keyboard.press('Escape')
  log('printers set')
  tray.failure = 'Out of paper'
  await sell(page, 'Boerewors and eggs')
  await context.setOffline(true)
  await payCash(page)
  await page.waitForTimeout(15_000)
  await snap('notice')
  log('notices', await page.locator('[data-sonner-toast]').allInnerTexts())
  tray.failure = null
  await context.setOffline(false)
  for (let i = 0; i < 12; i++) { await page.waitForTimeout(5000); const t = await page.locator('[data-sonner-toast]').allInnerTexts(); log('after', t, tray.jobs.map(({ printer, commands }) => printer + ':' + (/BOEREWORS|Z-READ|Z READ/i.exec(commands)?.[0] ?? '?'))); if (!t.some((x: string) => /Kitchen print/.test(x))) break }
  await snap('after')
  await signInCashier(page, CHEF)
  const printOf = tray.print.bind(tray)
  tray.print = (async (...a: any[]) => { await new Promise((r) => setTimeout(r, 1500)); return (printOf as any)(...a) }) as never
  await order(page).getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('button', { name: 'Cash Up', exact: true }).click()
  const count = page.getByRole('dialog', { name: 'Cash-Up Count' })
  await count.getByText('Expected Cash in Drawer').waitFor()
  await page.keyboard.type('1')
  await count.getByRole('button', { name: 'Submit Cash Count' }).click()
  await page.getByRole('button', { name: 'Open New Shift' }).click()
  await page.waitForTimeout(300)
  await snap('closing')
  await page.getByText('Registered to this device').waitFor()
  await page.waitForTimeout(3000)
  await snap('closed')
  log(tray.jobs.map(({ printer, commands }) => printer + ':' + commands.slice(0, 60).replace(/[^ -~]/g, '')))
  log(await page.locator('[data-sonner-toast]').allInnerTexts())
} catch (e) { console.error(String(e).slice(0, 1500)); await page?.screenshot({ path: '/tmp/sb-fail.png' }) } finally {
  await browser.close(); await backend.close()
}
process.exit()
