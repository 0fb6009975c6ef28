/*
 * Drives the built application in a phone-sized browser against a test backend, where an owner
 * decides one request on the page and a partner decides another through the API. The backend and
 * the partner's client are set up once and shared. ask writes the requests straight into the
 * database, and openInbox signs in and goes to the approvals tab. The requests have to exist
 * before that, since the test first expects two pending.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { DEMO_TENANT_ID, SHOP } from '../backend/seed/company'
import { DEMO_PASSWORD } from '../backend/seed/password'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  type Person,
  startTestBackend,
} from '../backend/testing'

let backend: Backend
let partner: Person
let partnersClient: Client
test.beforeAll(async () => {
  backend = await startTestBackend({
    site: () => builtApplication(),
    settings: { TURNSTILE_BYPASS: 'true' },
  })
  partner = await newPerson(backend, 'customer_admin', { tenantId: DEMO_TENANT_ID })
  partnersClient = await clientFor(backend, partner)
})
test.afterAll(() => backend.close())

/** In the order in which the inbox shows them. */
async function ask(descriptions: string[]): Promise<string[]> {
  // Ordinality counts from 1, so the first description is dated one minute back and the second
  // two: the newest comes first.
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into approval_requests (tenant_id, store_id, request_type, entity_type, payload, created_at)
     select $1, $2, 'price_exception', 'store_request', jsonb_build_object('description', description),
       now() - place * interval '1 minute'
     from unnest($3::text[]) with ordinality asked (description, place) returning id`,
    [DEMO_TENANT_ID, SHOP.id, descriptions],
  )
  return rows.map(({ id }) => id)
}

async function openInbox(page: Page) {
  // Runs before the page's own scripts on each load, so the wizard counts as completed from the
  // start.
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill('owner@demo.tillora.test')
  await page.getByLabel('Password').fill(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { level: 1, name: 'Franchise Command Center' })).toBeVisible()
  await page.getByRole('button', { name: 'Accept All' }).click()
  await page.goto(`${backend.url}/dashboard?tab=approvals`)
}

test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

test('an owner decides on his phone, over a line that loses an answer, and sees what his partner decided', async ({
  page,
}) => {
  const [, second] = await ask(['Cheaper pies', 'Cheaper coffee'])
  await openInbox(page)
  const dialog = page.getByRole('dialog')
  await expect(page.getByText('2 pending')).toBeVisible()

  // The request does reach the backend, but the browser gets a failure instead of the answer. It
  // happens once, so a later attempt goes through. The page must still end up with the request
  // approved.
  await page.route(
    '**/rest/v1/approval_actions*',
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await page.getByText('Cheaper pies').tap()
  await dialog.getByRole('button', { name: 'Approve' }).tap()
  await expect(page.getByText('Request approved')).toBeVisible()
  await expect(page.getByText('Cheaper pies')).toBeHidden()

  await page.getByText('Cheaper coffee').tap()
  // The dialog has to be open before the partner acts, because the test is that his decision
  // appears there without a reload.
  await expect(dialog.getByRole('button', { name: 'Approve' })).toBeVisible()
  await partnersClient
    .from('approval_actions')
    .insert({ request_id: second!, action: 'rejected', acted_by: partner.id, reason: 'Ask in March' })
    .throwOnError()
  await expect(dialog).toContainText(`Rejected by${partner.fullName}`)
  await expect(dialog).toContainText('Ask in March')
  await expect(dialog.getByRole('button', { name: 'Approve' })).toBeHidden()
})
