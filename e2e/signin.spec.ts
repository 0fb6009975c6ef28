/*
 * Covers the ways into the back office and the ways they are refused: password, reset link, text
 * message code, blocked address, invitation and passkey. The backend is shared by the tests, but a
 * fresh tenant is made before each of them, so passwords, phones and passkeys do not leak from one
 * to the next. Messages are read back from the backend to get links and codes. The visible
 * sign-out button serves throughout as the mark of being inside.
 */
import { expect, type Page, test } from '@playwright/test'
import { builtApplication } from '../backend/application'
import { turnOn } from '../backend/functions/codes/secondFactor'
import { type Backend, messagesTo, newTenant, type Person, startTestBackend } from '../backend/testing'

let backend: Backend
let person: Person

test.beforeAll(async () => {
  backend = await startTestBackend({
    site: () => builtApplication(),
    settings: { TURNSTILE_BYPASS: 'true' },
  })
})
test.beforeEach(async ({ page }) => {
  // Reassigned for each test, so helpers must read the variable when they are called and not keep
  // an earlier person.
  person = (await newTenant(backend)).people.branch_manager
  // Nothing but the sign-in is in the way of the back office.
  await backend.context.db.query('update profiles set phone = $2 where id = $1', [person.id, '+27825550123'])
  await page.addInitScript(() => localStorage.setItem('tillora_permissions_wizard_completed', 'true'))
})
test.afterAll(() => backend.close())

/**
 * The default is evaluated at each call, so it is the person of the running test. Callers spread
 * that person and replace the password to try another one.
 */
async function signIn(page: Page, { email, password } = person) {
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password').fill(password)
  await page.keyboard.press('Enter')
}

const dashboard = (page: Page) => page.getByRole('button', { name: 'Sign out' })

test('a forgotten password is reset by e-mail, and who walks away is signed out', async ({ page }) => {
  // The clock has to be replaced before the page loads, or the timers for inactivity would run on
  // real time and could not be moved forward.
  await page.clock.install()
  await page.goto(`${backend.url}/auth`)
  await expect(page.getByLabel('Email')).toBeFocused()
  await signIn(page, { ...person, password: 'last-years-one' })
  await expect(page.getByText('Invalid login credentials')).toBeVisible()
  await expect(page.getByLabel('Password')).toBeFocused()

  await page.getByRole('button', { name: 'Forgot password?' }).click()
  await expect(page.getByText('Password reset link sent! Check your email.')).toBeVisible()
  const [mail] = await messagesTo(backend, person.email)
  await page.goto(/http\S+/.exec(mail!.body)![0])
  // The first attempt reuses the current password and is refused for that; the second has a typing
  // error in the confirmation. Only the confirmation is filled again afterwards, so the new
  // password must have stayed in its field.
  await page.getByLabel('New Password').fill(person.password)
  await page.getByLabel('Confirm Password').fill(person.password)
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('New Password')).toHaveAccessibleDescription(/different from the old/)
  await page.getByLabel('New Password').fill('biltong-and-rooibos')
  await page.getByLabel('Confirm Password').fill('biltong-and-roibos')
  await page.keyboard.press('Enter')
  await expect(page.getByText('Passwords do not match')).toBeVisible()
  await page.getByLabel('Confirm Password').fill('biltong-and-rooibos')
  await page.keyboard.press('Enter')

  await expect(page).toHaveURL(/\/auth$/)
  // The reset does not sign anybody in: it leads back to the sign-in page, where the new password
  // has to work.
  await signIn(page, { ...person, password: 'biltong-and-rooibos' })
  await expect(dashboard(page)).toBeVisible()

  // Written as minutes and seconds. At 28:01 the warning for the last two minutes is due, and two
  // minutes more make 30:01, just past the limit of 30.
  await page.clock.fastForward('28:01')
  await expect(page.getByText('You will be logged out in 2 minutes due to inactivity.')).toBeVisible()
  await page.clock.fastForward('02:00')
  await expect(page.getByText('You have been logged out due to inactivity.')).toBeVisible()
  // Asks for a protected page once more, to show that the session is gone and not merely covered
  // by a message.
  await page.goto(`${backend.url}/dashboard`)
  await expect(page).toHaveURL(/\/auth$/)
})

test('nobody gets past the second factor without its code', async ({ page, context, browser }) => {
  const phone = '+27825550199'
  // Replaces the number from the setup, so the last digits in the dialog, 199, prove that this
  // number is used.
  await backend.context.db.query('update profiles set phone = $2 where id = $1', [person.id, phone])
  await backend.context.db.query(
    'insert into user_mfa_settings (user_id, sms_mfa_enabled) values ($1, true)',
    [person.id],
  )
  // Collects the addresses of refused requests from all pages of this context, the second tab
  // included. It is emptied after the forged attempt, where refusals are expected, and must still
  // be empty at the end.
  const refused: string[] = []
  context.on('response', (response) => {
    if ([401, 403].includes(response.status())) refused.push(response.url())
  })
  const dialog = page.getByRole('dialog')
  const enter = async (code: string) => {
    await dialog.getByLabel('6-digit code').fill(code)
    await dialog.getByRole('button', { name: 'Verify & Continue' }).click()
  }
  const codeSent = async () => /\d{6}/.exec((await messagesTo(backend, phone))[0]!.body)![0]

  await page.goto(`${backend.url}/auth`)
  await signIn(page)
  await expect(dialog).toContainText('+27•••••199')
  const code = await codeSent()
  // A fixed wrong code could by chance be the right one, so 000001 takes over if the code sent is
  // 000000.
  await enter(code === '000000' ? '000001' : '000000')
  await expect(dialog.getByLabel('6-digit code')).toHaveAccessibleDescription(/^This code is not right/)

  // Neither the address of the page, nor a mark that anybody can write, nor a request that is blocked opens the door.
  await page.evaluate(() => sessionStorage.setItem('mfa_verified', 'true'))
  await page.goto(`${backend.url}/dashboard`)
  await expect(page.getByText('Please sign in again')).toBeVisible()
  await expect(dashboard(page)).toBeHidden()
  // From here on nothing is forged, and no page asks for what it can't have.
  refused.length = 0
  await signIn(page)
  await expect(dialog).toContainText('+27•••••199')
  // Cuts off the one request that tells whether a second factor is set. With no answer the page
  // must stay closed instead of assuming there is none.
  await page.route('**/rest/v1/user_mfa_settings*', (route) => route.abort())
  await page.goto(`${backend.url}/dashboard`)
  await expect(page.getByText('The server did not answer.')).toBeVisible()
  await expect(dashboard(page)).toBeHidden()
  // The block has to go before the reload below, which needs the answer to show the dialog again.
  await page.unroute('**/rest/v1/user_mfa_settings*')

  // Phones reload a page while their owner reads the code. It stays good, and to other tabs nobody has signed in.
  const beingRead = await codeSent()
  await page.reload()
  await expect(dialog).toContainText('+27•••••199')
  // The reload must not replace the code, or the one its owner is just reading would be worthless.
  expect(await codeSent()).toBe(beingRead)
  // A tab of the same context shares cookies and local storage with the first, but not its session
  // storage.
  const otherTab = await context.newPage()
  await otherTab.goto(`${backend.url}/dashboard`)
  await expect(otherTab.getByLabel('Password')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByText('Signed out — MFA verification cancelled')).toBeVisible()

  // The page asked for has to survive both steps, password and code. The pattern allows further
  // parameters after the tab.
  await page.goto(`${backend.url}/dashboard?tab=sales`)
  await signIn(page)
  await expect(dialog).toContainText('+27•••••199')
  await enter(await codeSent())
  await expect(page).toHaveURL(/\/dashboard\?tab=sales(&|$)/)
  await expect(dashboard(page)).toBeVisible()
  // The second tab was left at the sign-in and is not reloaded: it has to open by itself once the
  // first one is through.
  await expect(dashboard(otherTab)).toBeVisible()
  await otherTab.close()

  // Trusted for a day: the next sign-in on this browser asks for no code, and one on another does.
  await dashboard(page).click()
  await page.getByRole('link', { name: 'Sign In' }).first().click()
  await expect(page).toHaveURL(/\/auth$/)
  await signIn(page)
  await expect(dashboard(page)).toBeVisible()
  expect(refused).toEqual([])
  // A page made directly from the browser gets a context of its own, so it carries nothing of the
  // trust gained above.
  const stranger = await browser.newPage()
  await stranger.goto(`${backend.url}/auth`)
  await signIn(stranger)
  await expect(stranger.getByRole('dialog')).toContainText('Two-Step Verification')
  await stranger.close()
})

test('a blocked address is told so, and no password is tried', async ({ page }) => {
  const { db } = backend.context
  // The browser and the backend run on one machine, so this is the address the sign-in comes from.
  await db.query(`insert into blocked_ips (ip_address) values ('127.0.0.1')`)
  await page.goto(`${backend.url}/auth`)
  await signIn(page)
  await expect(page.getByText('Access denied. Your IP has been blocked.')).toBeVisible()
  // Besides proving that the release works, this keeps the tests that follow on the same backend
  // from being locked out.
  await db.query('update blocked_ips set is_active = false, released_at = now()')
  await signIn(page)
  await expect(dashboard(page)).toBeVisible()
})

test('an invitation lets the invited person in, and nobody through an old one', async ({ page }) => {
  // Turns the existing person back into an unconfirmed one, sends the invitation with the service
  // key and returns the first link in the mail.
  const invite = async () => {
    await backend.context.db.query('update auth.users set email_confirmed_at = null where id = $1', [
      person.id,
    ])
    await fetch(`${backend.url}/auth/v1/invite?redirect_to=/accept-invite`, {
      method: 'POST',
      headers: { apikey: backend.serviceKey, 'content-type': 'application/json' },
      body: JSON.stringify({ email: person.email, data: { full_name: 'Nomsa Sithole' } }),
    })
    return /http\S+/.exec((await messagesTo(backend, person.email))[0]!.body)![0]
  }
  const link = await invite()
  await page.goto(link)
  await expect(page.getByRole('heading', { name: 'Welcome, Nomsa Sithole!' })).toBeVisible()
  await page.getByLabel('Password', { exact: true }).fill('biltong-and-rooibos')
  await page.getByLabel('Confirm Password').fill('biltong-and-rooibos')
  // The complaint is about 1234 being easy to guess and not about the space, so the space does not
  // count as part of the PIN.
  await page.getByLabel('4-Digit POS PIN').fill('12 34')
  await page.keyboard.press('Enter')
  await expect(page.getByText('This PIN is too easy to guess')).toBeVisible()
  await page.getByLabel('4-Digit POS PIN').fill('7305')
  await page.keyboard.press('Enter')
  await expect(dashboard(page)).toBeVisible()
  const { rows } = await backend.context.db.query('select waiter_code from profiles where id = $1', [
    person.id,
  ])
  // The PIN chosen on the page ends up as the person's code for the till.
  expect(rows).toEqual([{ waiter_code: '7305' }])

  // Somebody is signed in here, and must not be greeted as the invited person.
  await page.goto(link)
  await expect(page.getByRole('heading', { name: 'Invalid or Expired Link' })).toBeVisible()
})

test('a passkey that was made in the settings signs in, and the second factor is still asked for', async ({
  page,
  context,
}) => {
  // Virtual authenticators are reached through the DevTools protocol, so this test needs a
  // Chromium browser.
  const device = await context.newCDPSession(page)
  await device.send('WebAuthn.enable')
  // Stands in for a device with a fingerprint or face reader: it confirms the user and answers
  // prompts without anybody touching it. It must exist before the page asks for a passkey.
  await device.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      transport: 'internal',
      hasUserVerification: true,
      isUserVerified: true,
      automaticPresenceSimulation: true,
    },
  })
  // The target has its own question mark and ampersand. Unencoded, its sub parameter would be read
  // as one of the sign-in page.
  await page.goto(
    `${backend.url}/auth?returnTo=${encodeURIComponent('/dashboard?tab=settings&sub=biometric')}`,
  )
  await signIn(page)
  await page.getByRole('button', { name: 'Enrol this device' }).click()
  await expect(page.getByText('Face ID / Windows Hello enrolled')).toBeVisible()
  await page.getByRole('button', { name: 'Enrol this device' }).click()
  await expect(page.getByText('This device is enrolled already.')).toBeVisible()
  await dashboard(page).click()

  const enter = async () => {
    // Signing out leads to the first page of the site.
    await page.getByRole('link', { name: 'Sign In' }).first().click()
    await page.getByLabel('Email').fill(person.email)
    await page.getByRole('button', { name: 'Sign in with Face ID / Windows Hello' }).click()
  }
  // The first round shows that the passkey alone is enough while no second factor is set, so the
  // dialog in the next round is due to turnOn.
  await enter()
  await expect(dashboard(page)).toBeVisible()
  await dashboard(page).click()

  await turnOn({ sql: backend.context.db }, person.id)
  await enter()
  await expect(page.getByRole('dialog', { name: 'Two-Step Verification' })).toBeVisible()
})
