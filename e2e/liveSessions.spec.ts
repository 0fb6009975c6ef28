/*
 * Puts two people in front of one test backend: a guest or cashier in `page`, and a support agent
 * in a browser page of his own. In the first test the agent works a kiosk through a copy of its
 * screen, loses his line for a moment, and then reads the log of what he did. In the second he
 * watches a till as video, and the session is ended once from each side. Both sides are checked
 * along the way, since a touch or an ending has to arrive at the other one.
 */
import { type Browser, expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { SEEDED_TERMINALS } from '../backend/seed/terminals'
import { type Backend, startTestBackend } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { openTerminal, openTill, RESTAURANT, SHOP } from './support/cashier'
import { openOffice } from './support/office'

// A screen that nobody has to pick.
const FAKE_SCREEN = [
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  '--auto-select-desktop-capture-source=Entire screen',
]
test.use({
  launchOptions: { executablePath: findBrowser(), args: FAKE_SCREEN },
  viewport: { width: 1366, height: 768 },
})

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

async function openPanel(browser: Browser) {
  const page = await browser.newPage({ viewport: { width: 1366, height: 768 } })
  await openOffice(page, backend.url, 'support@demo.tillora.test', 'live-sessions')
  return page
}

test('support orders at a kiosk for a guest, and reads afterwards what it was refused', async ({
  page,
  browser,
}) => {
  const { username } = SEEDED_TERMINALS.find(({ kind }) => kind === 'kiosk')!
  await openTerminal(page, backend.url, username, RESTAURANT)
  await page.getByText('TOUCH TO START').waitFor()

  const panel = await openPanel(browser)
  await panel.getByRole('button', { name: 'Mirror + Control' }).click()
  const mirror = panel.getByRole('dialog')
  const frame = mirror.locator('iframe')
  const copy = frame.contentFrame()
  // The page comes from somebody else's machine.
  await expect(frame).toHaveAttribute('sandbox', 'allow-same-origin')
  const touch = (name: string | RegExp) => copy.getByRole('button', { name }).first().click()
  // Remote control is still off, so this click must not reach the kiosk: the loop below needs its
  // start screen once more. `force` skips Playwright's own checks of whether the element can take
  // a click.
  await copy.getByText('TOUCH TO START').click({ force: true })
  await mirror.getByRole('switch', { name: 'Remote control' }).click()
  for (const name of [/TOUCH TO START/, 'Take Away', /^Continue as Guest/, 'Barista', /^Rooibos tea/])
    await touch(name)
  // Read from the kiosk itself, not from the copy, so the five touches really arrived there.
  await expect(page.getByText(/^Review Order · 1 item/)).toBeVisible()
  await touch('End')
  // Five touches from the loop and the one on End make 6. The click before the switch isn't among
  // them.
  await expect(mirror.getByText('Inputs sent: 6')).toBeVisible()
  await expect(mirror.getByText('Blocked: 1')).toBeVisible()

  // What he has missed while his line was gone.
  await panel.context().setOffline(true)
  // The kiosk has its own browser context and stays online, so it changes while the panel can't
  // hear of it. The copy has to catch up after the line is back.
  await page.getByRole('button', { name: 'Start Over' }).click()
  await panel.context().setOffline(false)
  await expect(copy.getByText('TOUCH TO START')).toBeVisible()

  await mirror.getByRole('button', { name: 'End session' }).click()
  await expect(page.getByText('is controlling this screen')).toBeHidden()
  await expect(panel.getByText('agent_ended')).toBeVisible()
  await panel.getByRole('button', { name: /^View log: Kiosk/ }).click()
  const audit = panel.getByRole('dialog').getByRole('listitem')
  await expect(audit).toHaveCount(6)
  await expect(audit.last()).toContainText('selector_blocked:[data-remote-block]')
})

test('support sees a till once its cashier allows it, until one of them has had enough', async ({
  page,
  browser,
}) => {
  await openTill(page, backend.url, 'pta-t1', SHOP)
  const panel = await openPanel(browser)
  // Two rounds on the same two pages: a session that has ended must leave both able to start the
  // next.
  for (const whoEnds of ['agent', 'cashier']) {
    await panel.getByRole('button', { name: /^View POS · PTA-T1/ }).click()
    await page.getByRole('button', { name: 'Allow now' }).click()
    const video = panel.getByLabel('POS · PTA-T1', { exact: true })
    // A video element has width 0 until it knows its picture, so anything above 0 means that the
    // stream has arrived.
    await expect.poll(() => video.evaluate((shown: HTMLVideoElement) => shown.videoWidth)).toBeGreaterThan(0)
    if (whoEnds === 'agent') await panel.getByRole('button', { name: 'End session' }).click()
    else await page.getByRole('button', { name: 'End share' }).click()
    await expect(page.getByText('Screen share ended.')).toBeVisible()
    await expect(video).toBeHidden()
    // The notice has to go before the next round, which would otherwise pass on the notice of this
    // one.
    await expect(page.getByText('Screen share ended.')).toBeHidden()
  }
  const { rows } = await backend.context.db.query(
    `select status, count(*)::int from support_screen_sessions where mode = 'screen' group by status`,
  )
  // One session for each round. One left open would have another status, and so add a second row.
  expect(rows).toEqual([{ status: 'ended', count: 2 }])
})
