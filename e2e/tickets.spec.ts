import { expect, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, startTestBackend } from '../backend/testing'
import { openOffice } from './support/office'

let backend: Backend
test.beforeAll(async () => {
  backend = await startTestBackend({ site: () => builtApplication(), settings: { TURNSTILE_BYPASS: 'true' } })
})
test.afterAll(() => backend.close())

test('support finds a mail by its ticket, answers it once, and is back at its list', async ({ page }) => {
  await openOffice(page, backend.url, 'support@demo.tillora.test', 'support')
  await page.getByRole('link', { name: 'Email Inbox' }).click()
  await page.getByPlaceholder(/^Search recipient/).fill('TK-10000002')
  await expect(page.getByText('1 found')).toBeVisible()
  await page.getByText('lerato@guests.tillora.test').click()
  await page.getByRole('link', { name: 'TK-10000002' }).click()

  // The first answer of the backend gets lost.
  await page.route('**/send-ticket-reply', async (route) => {
    await route.fetch()
    await route.abort()
  })
  const answer = page.getByLabel('Your answer')
  await answer.fill('It is 4012345678.')
  await answer.press('Enter')
  await expect(page.getByText(/^Failed to send message/)).toBeVisible()
  await page.unroute('**/send-ticket-reply')
  await answer.press('Enter')
  await expect(page.getByText('Email reply sent')).toBeVisible()
  await expect(page.getByRole('main').getByText('It is 4012345678.')).toHaveCount(1)
  const { rows } = await backend.context.db.query(
    `select from internal.outbox where recipient = 'lerato@guests.tillora.test'`,
  )
  expect(rows).toHaveLength(1)

  await page.getByRole('link', { name: 'Tickets', exact: true }).click()
  await expect(answer).toBeHidden()
  await page.getByRole('button', { name: /^My receipt shows no VAT number/ }).click()
  await expect(answer).toBeVisible()
  await page.getByRole('button', { name: /^Second slip for card payments/ }).click()
  await expect(page.getByRole('heading', { name: 'Second slip for card payments' })).toBeVisible()
  await page.goBack()
  await expect(answer).toBeHidden()
  await expect(page.getByText('Tickets (2)')).toBeVisible()
})
