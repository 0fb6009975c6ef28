/*
 * Runs a support call between two browser contexts, an agent without a camera and a user with one,
 * against a backend started for this file. Both open the same chat, and the test then moves from
 * one side to the other: a message, a call, a shared screen, hanging up, and the end of the chat.
 * Whether pictures arrive is judged by the width of the video on the receiving side.
 */
import { type Browser, expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { findBrowser } from '../scripts/browser'
import { openOffice } from './support/office'

// A camera and a screen that nobody has to pick.
const FAKE_MEDIA = [
  '--use-fake-ui-for-media-stream',
  '--use-fake-device-for-media-stream',
  '--auto-select-desktop-capture-source=Entire screen',
]
test.use({ launchOptions: { executablePath: findBrowser(), args: FAKE_MEDIA } })

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

/**
 * Each side gets a context of its own, so that the two sign-ins don't share storage.
 */
async function openChat(browser: Browser, email: string, hasCamera: boolean): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 1366, height: 768 } })
  // The script is in place before any code of the page runs. It is sent to the browser as text, so
  // hasCamera has to go along as an argument.
  await context.addInitScript((hasCamera) => {
    const devices = navigator.mediaDevices
    // Bound, because getUserMedia fails when it is called without its mediaDevices.
    const open = devices.getUserMedia.bind(devices)
    devices.getUserMedia = async (wanted) => {
      // Only requests with video fail, so the agent can still call with his microphone.
      if (wanted?.video && !hasCamera) throw new DOMException('Requested device not found', 'NotFoundError')
      return open(wanted)
    }
    if (!hasCamera) navigator.permissions.query = async () => ({ state: 'prompt' }) as PermissionStatus
  }, hasCamera)
  const page = await context.newPage()
  await openOffice(page, backend.url, email, 'chat')
  await page.getByRole('button', { name: /CHAT-1001/ }).click()
  return page
}

/**
 * Stays 0 until the video element knows the size of a picture it receives.
 */
const widthSeenBy = (page: Page) =>
  page.getByLabel('Other side').evaluate((video: HTMLVideoElement) => video.videoWidth)

test('an agent calls who comes a moment later, and shows his screen without a camera', async ({
  browser,
}) => {
  const agent = await openChat(browser, 'support@demo.tillora.test', false)
  const other = await openChat(browser, 'operator@demo.tillora.test', true)
  await agent.getByRole('button', { name: 'Join Chat' }).click()
  await agent.getByPlaceholder('Type your message...').fill('Shall I show you?')
  await agent.keyboard.press('Enter')
  // The user has to have the agent's message before the calls begin.
  await expect(other.getByText('Shall I show you?')).toBeVisible()

  // Looks for a call that nobody has made yet.
  await other.getByRole('button', { name: 'Call Support' }).click()
  await other.getByRole('button', { name: 'Hang up' }).click()
  await agent.getByRole('button', { name: 'Call User' }).click()
  await expect(agent.getByText('Ringing...')).toBeVisible()
  await other.getByRole('button', { name: 'Call Support' }).click()
  // Once the user's picture has arrived the call stands, so the 0 on the next line means that the
  // agent sends none, not that it is too early.
  await expect.poll(() => widthSeenBy(agent)).toBeGreaterThan(0)
  expect(await widthSeenBy(other)).toBe(0)
  await agent.getByRole('button', { name: 'Share the screen' }).click()
  await expect.poll(() => widthSeenBy(other)).toBeGreaterThan(0)

  await other.getByRole('button', { name: 'Hang up' }).click()
  await expect(agent.getByText('The other party ended the call.')).toBeVisible()
  await agent.getByRole('button', { name: 'End Chat' }).click()
  // Ending the chat on one side takes both the call button and the message field from the other.
  await expect(other.getByText('Call Support')).toBeHidden()
  await expect(other.getByPlaceholder('Type your message...')).toBeHidden()
})
