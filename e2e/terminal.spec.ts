/*
 * Tests how a terminal is activated, signed in, cut off from the network and shut out, in a real
 * browser with a profile on disk. Each test gets a new tenant, a terminal login and an empty
 * profile folder, while the backend is shared by the file. switchOn starts the browser on that
 * folder, activate signs the manager in, and signIn the terminal itself. Before a test goes
 * offline it waits until the start page is in the browser's cache, as without it no page could
 * open.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, newTenant, startTestBackend, type Tenant, terminalLogin } from '../backend/testing'
import { findBrowser } from '../scripts/browser'

let backend: Backend
let tenant: Tenant
let login: { username: string; password: string }
/** The device's disk: what it holds outlives the browser. */
let disk: string
/**
 * Set by switchOn and closed after each test, so every test has to switch a device on.
 */
let device: BrowserContext

test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test.beforeEach(async () => {
  tenant = await newTenant(backend)
  login = await terminalLogin(backend, tenant)
  disk = mkdtempSync(join(tmpdir(), 'tillora-device-'))
})
test.afterEach(async () => {
  // The browser goes first, because it still writes to the folder while it runs.
  await device.close()
  rmSync(disk, { recursive: true })
})

/**
 * Called again with the same disk, it finds the storage and caches of the run before. Offline
 * holds from the start, so even the first page has to come from the disk.
 */
async function switchOn({ offline = false } = {}): Promise<Page> {
  device = await chromium.launchPersistentContext(disk, {
    executablePath: findBrowser(),
    viewport: { width: 1366, height: 768 },
    offline,
  })
  // A persistent context opens with a page already in it.
  const page = device.pages()[0]!
  await page.goto(`${backend.url}/terminal-login`)
  return page
}

/**
 * Starts from the link that the login page shows on a device that has not been activated.
 */
async function activate(page: Page) {
  await page.getByRole('link', { name: 'Sign In' }).click()
  await signInManager(page)
}

/** To the back office. */
async function signInManager(page: Page) {
  const { email, password } = tenant.people.branch_manager
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(password)
  await page.keyboard.press('Enter')
}

/**
 * Fills replace what the fields hold, so it can be called again after a refused password.
 */
async function signIn(page: Page, password = login.password) {
  await page.getByLabel('Terminal Username').fill(login.username)
  await page.getByLabel('Terminal Password').fill(password)
  await page.keyboard.press('Enter')
}

// A device is switched on twice, and each time a whole browser starts.
test.slow()

/** The till waits for its cashier. */
const launcher = (page: Page) => page.getByRole('heading', { name: 'Staff Sign-In & Clock In' })

test('a terminal that its manager has activated opens without a network the next morning', async () => {
  let page = await switchOn()
  await expect(page.getByText('This device has not been activated yet.')).toBeVisible()
  await activate(page)
  // Refused while online, and the right password must still work afterwards.
  await signIn(page, 'last-years-one')
  await expect(page.getByText('The terminal username or password is wrong.')).toBeVisible()
  await signIn(page)
  await expect(launcher(page)).toBeVisible()
  await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/')))).toBe(true)
  // Closed by hand, since switchOn is about to put a new context in `device`, and two browsers
  // can't share one profile.
  await device.close()

  page = await switchOn({ offline: true })
  await expect(launcher(page)).toBeVisible()
  // As after a cashier has logged the terminal out.
  await page.evaluate(() => localStorage.removeItem('terminal_session'))
  await page.goto(`${backend.url}/terminal-login`)
  // Now a button and not the link of a new device: the terminal gets in without a password being
  // typed.
  await page.getByRole('button', { name: 'Sign In' }).click()
  await expect(page.getByText('Offline terminal sign-in accepted')).toBeVisible()
  await expect(launcher(page)).toBeVisible()
  // Still offline, so the accepted session has to survive a reload as well.
  await page.reload()
  await expect(launcher(page)).toBeVisible()
})

test('whoever exits the program finds the way back to the till, also from the bare address and from the office', async () => {
  const page = await switchOn()
  await activate(page)
  await signIn(page)
  await expect(launcher(page)).toBeVisible()
  await page.getByRole('button', { name: 'More' }).click()
  await page.getByRole('menuitem', { name: 'Exit Program' }).click()
  // Leaving the program keeps the terminal's way in: a single press leads back, with no fields to
  // fill.
  await page.getByRole('button', { name: 'Sign In' }).click()
  await expect(launcher(page)).toBeVisible()
  await page.goto(backend.url)
  await expect(launcher(page)).toBeVisible()
  await page.goto(`${backend.url}/auth`)
  await page.getByRole('link', { name: 'Back to the POS Terminal' }).click()
  await expect(launcher(page)).toBeVisible()
})

test('a terminal that was switched off is shown out, and pulling the cable does not let it back in', async () => {
  const page = await switchOn()
  await activate(page)
  await signIn(page)
  await expect(launcher(page)).toBeVisible()
  // Lets the requests of the start finish before the terminal is switched off behind the page's
  // back.
  await page.waitForLoadState('networkidle')
  await backend.context.db.query('update terminals set is_active = false where id = $1', [tenant.terminalId])
  // Nobody reloads a till: the first thing that the backend refuses makes it ask.
  await page.keyboard.type(tenant.people.waiter.waiterCode!)
  await page.keyboard.press('Enter')
  await expect(page.getByText('This terminal was switched off.')).toBeVisible({ timeout: 60_000 })
  await expect(page.getByRole('link', { name: 'Sign In' })).toBeVisible()
  // The start page has to be cached even now, or the next step would fail for want of a page
  // instead of showing that entry is denied.
  await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/')))).toBe(true)
  await device.setOffline(true)
  await page.goto(`${backend.url}/pos`)
  await expect(page.getByRole('heading', { name: 'Authentication Required' })).toBeVisible()
})

test('a till is no way into the back office of those who were signed in on it', async () => {
  const page = await switchOn()
  await activate(page)
  await signIn(page)
  await expect(launcher(page)).toBeVisible()
  await page.goto(`${backend.url}/dashboard`)
  // The manager signed in on this device to activate it, yet the office asks for a sign-in again.
  await expect(page).toHaveURL(/\/auth$/)

  // He looks something up in his office, and the line is gone when he comes back.
  await signInManager(page)
  await expect(page).toHaveURL(/\/dashboard/)
  await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/')))).toBe(true)
  await device.setOffline(true)
  await page.goto(`${backend.url}/pos`)
  await expect(launcher(page)).toBeVisible()
  // Lists the names of the stored keys that begin with "sb-"; opening the till has to leave none
  // of them.
  const tokens = () => page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('sb-')))
  // Polled, as the keys may go a moment after the launcher appears.
  await expect.poll(tokens).toEqual([])
  // Still without a network: going back to the till has ended the manager's visit to the office.
  await page.goto(`${backend.url}/dashboard`)
  await expect(page).toHaveURL(/\/auth$/)
})
