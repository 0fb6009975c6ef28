import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_PASSWORD } from '../backend/seed/password'
import { SEEDED_TERMINALS } from '../backend/seed/terminals'
import { type Backend, startTestBackend } from '../backend/testing'

const { code, username } = SEEDED_TERMINALS.find(({ kind }) => kind === 'kiosk')!

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

const isKept = async (page: Page) => {
  await expect(page).toHaveURL(/\/kiosk$/)
  await expect(page.getByRole('button', { name: 'For staff' })).toBeAttached()
}

test('a kiosk leads strangers nowhere, not even back to who has set it up, and staff out', async ({
  page,
  context,
}) => {
  await context.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/dashboard/)
  await page.goto(`${backend.url}/dashboard?tab=terminals`)
  await page.getByRole('button', { name: `Launch ${code}` }).click()
  await expect(page.getByText(`Sign ${code} in on this device`)).toBeVisible()
  await page.getByLabel('Terminal Username').fill(username)
  await page.getByLabel('Terminal Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await isKept(page)
  const tokens = () => page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('sb-')))
  await expect.poll(tokens).toEqual([])

  for (let back = 0; back < 3; back++) {
    await page.goBack()
    await isKept(page)
  }
  for (const path of ['/dashboard', '/pos', '/terminal-login?force=1', '/auth', '/lookup']) {
    await page.goto(backend.url + path)
    await isKept(page)
  }

  const enter = async (pin: string) => {
    await page.keyboard.type(pin)
    await page.keyboard.press('Enter')
  }
  for (let tap = 0; tap < 5; tap++) await page.mouse.click(10, 10)
  await expect(page.getByLabel('Manager PIN')).toBeFocused()
  await enter('3842')
  await expect(page.getByText('This PIN does not belong to an authorized manager')).toBeVisible()
  await enter('7391')
  await expect(page.getByRole('button', { name: 'Sign In' })).toBeVisible()
})
