/*
 * Covers two public sides of the application: release notes, from draft to notification, and
 * analytics tags, which depend on consent and on the page. One backend serves both tests, with
 * people made freshly for each. The first test publishes, withdraws and publishes again, then
 * reads the result as a stranger and as a tenant's owner. The second replaces the tag script with
 * a stub that sets a mark on window, so whether a tag ran can be asked of the page itself.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { type Backend, newPerson, newTenant, type Person, startTestBackend } from '../backend/testing'

let backend: Backend

test.beforeAll(async () => {
  backend = await startTestBackend({
    site: () => builtApplication(),
    settings: { TURNSTILE_BYPASS: 'true' },
  })
})
// Reaches pages of the test's own context only; a context opened by hand needs the flag set again.
test.beforeEach(({ context }) =>
  context.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true')),
)
test.afterAll(() => backend.close())

/**
 * Fills in a phone number before the sign-in and returns once the Sign out button shows, so
 * callers can go on as a signed-in person.
 */
async function signIn(page: Page, { id, email, password }: Person) {
  // Nobody is asked for it on the way.
  await backend.context.db.query('update profiles set phone = $2 where id = $1', [id, '+27825550123'])
  await page.goto(`${backend.url}/auth`)
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(password)
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: 'Sign out' })).toBeVisible()
}

test('an operator publishes a release, of which people hear once and strangers can read', async ({
  page,
  browser,
}) => {
  // The owner is created before the release, so he is already there when people are notified.
  const owner = (await newTenant(backend)).people.customer_admin
  await signIn(page, await newPerson(backend, 'global_admin'))
  await page.goto(`${backend.url}/releases`)
  await page.getByRole('button', { name: 'New Release' }).click()
  await page.getByRole('textbox', { name: 'Version' }).fill('2.4.0')
  await page.getByLabel('Title').fill('Kitchen printing')
  // Even a draft is refused without its summary, and the field itself says so to assistive
  // technology.
  await page.getByRole('button', { name: 'Save Draft' }).click()
  await expect(page.getByLabel('Summary')).toHaveAccessibleDescription(/are required/)
  await page.getByLabel('Summary').fill('Modifiers print.')
  // The ## line has to come out as a real heading, which the reader below looks up by its role.
  await page.getByLabel('Full Notes').fill('## For managers\n• Faster\n• Clearer')
  await page.getByRole('switch', { name: 'Publish now' }).click()
  await page.getByRole('button', { name: 'Save & Notify' }).click()
  await expect(page.getByText('Release published — users notified')).toBeVisible()

  await page.getByRole('button', { name: 'Edit v2.4.0' }).click()
  // The release is public by now, so this click turns the switch off and the save takes it back to
  // a draft. That sets up the second publishing.
  await page.getByRole('switch', { name: 'Publish now' }).click()
  await page.getByRole('button', { name: 'Save Draft' }).click()
  await page.getByRole('button', { name: 'Publish v2.4.0' }).click()
  await expect(page.getByText('nobody is notified again')).toBeVisible()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Publish' }).click()
  await expect(page.getByText('Published', { exact: true }).last()).toBeVisible()

  // A new context has no session, so this reader starts as a stranger.
  const reader = await (await browser.newContext()).newPage()
  await reader.goto(`${backend.url}/changelog`)
  await expect(reader.getByRole('heading', { name: 'For managers' })).toBeVisible()
  await expect(reader.getByRole('button', { name: 'Sign out' })).toBeHidden()
  // It takes effect from the next page load, which signIn brings about with its goto.
  await reader.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
  await signIn(reader, owner)
  // One unread after two publishings shows that the second one notified nobody.
  await reader.getByRole('button', { name: 'Notifications, 1 unread' }).click()
  await reader.getByRole('link', { name: /Modifiers print/ }).click()
  await expect(reader).toHaveURL(/changelog/)
  // Without exact, the name would also match "Notifications, 1 unread" and prove nothing about the
  // count.
  await expect(reader.getByRole('button', { name: 'Notifications', exact: true })).toBeVisible()
})

test('tags see who allows them, and never the keys of who signs in', async ({ page }) => {
  const script = 'window.tagged = true'
  // Requests for the tag host are answered here, so no test run depends on that service.
  await page.route('https://www.googletagmanager.com/**', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: script }),
  )
  await backend.context.db.query(
    `insert into analytics_settings (ga4_measurement_id) values ('G-1')
     on conflict (tenant_id) do update set ga4_measurement_id = 'G-1'`,
  )
  // The mark lives on window and goes with a full page load, so this speaks for the current
  // document alone.
  const isTagged = () => page.evaluate(() => 'tagged' in window)
  await page.goto(`${backend.url}/changelog`)
  const allow = page.getByRole('button', { name: 'Accept All' })
  await expect(allow).toBeVisible()
  // The consent buttons are on the screen by now, and still nothing may have loaded.
  expect(await isTagged()).toBe(false)
  await allow.click()
  await expect.poll(isTagged).toBe(true)

  await signIn(page, (await newTenant(backend)).people.customer_admin)
  // Consent was given in this same browser, yet the pages from sign-in onwards must stay without
  // the tag.
  await expect.poll(isTagged).toBe(false)
  await expect(page).toHaveURL(/dashboard/)
  // Not even one that somebody smuggles in.
  const refused = page.waitForEvent('console', (message) => /Content Security Policy/.test(message.text()))
  await page.evaluate(() => {
    const smuggled = document.createElement('script')
    smuggled.src = 'https://www.googletagmanager.com/gtag/js?id=GTM-1'
    document.head.append(smuggled)
  })
  await refused
  // The stub would have set the mark if the script had run, so its absence means the policy
  // stopped it.
  expect(await isTagged()).toBe(false)
})
