/*
 * Tests the parts of signing in, from return paths and link origins to forms and dialogs, with the
 * backend client, router, session and server functions replaced by mocks. The module mocks apply
 * to the whole file, and the partial ones keep the real exports they do not name. Calls and
 * implementations stay on a shared mock from one test to the next unless a test resets it, so the
 * order of tests can matter where calls are counted.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { preloadPage } from '@/core/routes/routes'
import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import { notify } from '@/ui/layers/toast'
import AuthPage from './AuthPage'
import { confirmFacesOf, keepFaceSecret } from './face/faceBrowser'
import MfaCodeDialog from './MfaCodeDialog'
import { PhoneNumberStep } from './PhoneNumberStep'
import { getPublicOrigin } from './publicOrigin'
import { returnPathOf } from './returnPath'
import { SignInForm } from './SignInForm'

/**
 * Mock factories are moved above the imports, so what they refer to has to be hoisted as well.
 */
const signInWithPassword = vi.hoisted(() => vi.fn())
vi.mock('./arrival', async (original) => ({
  ...(await original<object>()),
  arrivingClient: () => ({ auth: { signInWithPassword } }),
  // Each request for a code fails, which is what the test of the code dialog below relies on.
  textCode: () => Promise.reject(new Error('Too many codes were sent.')),
}))
vi.mock('@/core/session/AuthProvider', () => ({ useAuth: () => ({ user: null, loading: false }) }))
vi.mock('react-router', () => ({
  useLocation: () => ({ state: null, search: '' }),
  useNavigate: () => vi.fn(),
  Link: 'a',
  useSearchParams: () => [new URLSearchParams(), vi.fn()],
}))
vi.mock('@/core/routes/routes', () => ({ preloadPage: vi.fn(async () => {}) }))
vi.mock('@/core/serverFunctions', async (original) => ({
  ...(await original<object>()),
  callServerFunction: vi.fn(),
}))

// Stubbed origins and preview hosts would otherwise reach the tests that follow.
afterEach(() => vi.unstubAllEnvs())

// The first row shows the precedence: the router's state names the dashboard and the query names
// /pos, and the state wins. Several refused paths begin with a slash yet leave the site: "//host"
// keeps just the scheme, browsers read "/\" as "//", and "/.//host" becomes "//host" once the dot
// step is resolved.
it.each([
  [
    'the page that sent the visitor here',
    { returnTo: '/dashboard?tab=stock' },
    '?returnTo=/pos',
    '/dashboard?tab=stock',
  ],
  ['the page named in the address', null, '?returnTo=%2Fbalance-audit', '/balance-audit'],
  ['the dashboard when none is named', null, '', '/dashboard'],
  // Links to the sign-in page travel by e-mail, and not all of them are ours.
  ['no other site', null, '?returnTo=https://thief.example', '/dashboard'],
  ['no other site by a short address', null, '?returnTo=//thief.example/', '/dashboard'],
  ['no other site by a backslash', null, '?returnTo=/%5Cthief.example/', '/dashboard'],
  ['no other site by a step on the spot', null, '?returnTo=/.//thief.example/', '/dashboard'],
  ['not back to signing in', null, '?returnTo=/auth?x=1', '/dashboard'],
])('after signing in leads to %s', (_, state, search, path) => {
  expect(returnPathOf({ state, search })).toBe(path)
})

// A preview host counts with its subdomains, so draft.preview.example gives way to the production
// origin. The host notpreview.example merely ends in the same letters and keeps its own; a page
// from a file has no usable origin.
it.each([
  ['https://shop.example', 'https://shop.example'],
  ['https://draft.preview.example', 'https://tillora.example'],
  ['https://notpreview.example', 'https://notpreview.example'],
  ['file://', 'https://tillora.example'],
])('puts into links from %s the origin %s', (page, origin) => {
  vi.stubEnv('VITE_PRODUCTION_ORIGIN', 'https://tillora.example')
  vi.stubEnv('VITE_PREVIEW_HOSTS', 'preview.example')
  expect(getPublicOrigin({ origin: page, hostname: page.split('//')[1]! })).toBe(origin)
})

it('keeps the password that was typed while an address was being confirmed', async () => {
  const props = { busy: false, during: vi.fn(), onSignedIn: vi.fn() }
  const { rerender } = render(<SignInForm {...props} />)
  await userEvent.type(screen.getByLabelText('Password'), 'koeksister')
  // The same mounted form receives the address as a new prop, so its effect has to fill the email
  // field without touching the password.
  rerender(<SignInForm {...props} email="naledi@example.co.za" />)
  expect(screen.getByLabelText('Email')).toHaveValue('naledi@example.co.za')
  expect(screen.getByLabelText('Password')).toHaveValue('koeksister')
})

describe('the bot check on the published site', () => {
  let solve: () => void
  const reset = vi.fn()
  beforeEach(() => {
    // Makes the test page's own origin the production one; elsewhere the widget would report its
    // substitute token and never call render.
    vi.stubEnv('VITE_PRODUCTION_ORIGIN', location.origin)
    // With the provider already on the window, the widget is drawn at once and no script is
    // fetched. The fake render keeps the callback, so that the test decides when the check is
    // solved.
    window.turnstile = {
      render: (_, { callback }) => {
        solve = () => (callback as (token: string) => void)('a token')
        return 'widget'
      },
      reset,
      remove: vi.fn(),
    }
  })
  afterEach(() => {
    delete window.turnstile
  })

  it('comes before the password, and each token counts once', async () => {
    const error = vi.spyOn(notify, 'error').mockReturnValue('id')
    // Just the bot check is refused; other server functions succeed, so the sign-in gets as far as
    // the verification.
    vi.mocked(callServerFunction).mockImplementation(async (name) => {
      if (name !== 'verify-turnstile') return { ok: true }
      throw new ServerFunctionError('no', 'refused', 200, { errors: ['bad-token', 'timeout'] })
    })
    render(<AuthPage />)
    const button = screen.getByRole('button', { name: 'Sign In' })
    expect(button).toBeDisabled()
    solve()
    await vi.waitFor(() => expect(button).toBeEnabled())
    // Solving the check alone must load nothing. Typing the address does, and once, however many
    // keystrokes it takes.
    expect(preloadPage).not.toHaveBeenCalled()
    await userEvent.type(screen.getByLabelText('Email'), 'naledi@example.co.za')
    expect(preloadPage).toHaveBeenCalledExactlyOnceWith('/dashboard')
    await userEvent.type(screen.getByLabelText('Password'), 'secret{Enter}')

    await vi.waitFor(() => expect(error).toHaveBeenCalled())
    expect(error.mock.calls[0]![0]).toBe(
      'Human verification failed (bad-token, timeout). Please wait for the check to complete and try again.',
    )
    // The refusal has to stop the sign-in before the password is sent. The fake reset delivers no
    // new token, so the button stays disabled afterwards.
    expect(signInWithPassword).not.toHaveBeenCalled()
    expect(reset).toHaveBeenCalledWith('widget')
    expect(button).toBeDisabled()
  })
})

it.each([
  ['No', false],
  ['Yes, it was my face', true],
])('asks whose face an administrator has enrolled here: %s', async (name, are_own) => {
  const email = 'naledi@example.co.za'
  // The mock still carries the implementation and calls of the bot-check test, hence the reset.
  const call = vi.mocked(callServerFunction).mockReset().mockResolvedValue({ success: true })
  keepFaceSecret(email, 'secret', true)
  // Not awaited yet: the promise waits for the answer, which is given by the click below.
  const asked = confirmFacesOf(email)
  await userEvent.click(await screen.findByRole('button', { name }))
  await asked
  expect(call).toHaveBeenCalledWith('confirm-faces', { browser_secret: 'secret', are_own }, expect.anything())
})

it('takes a code that was sent before, where no new one is sent', async () => {
  // What the boxes of the code ask of a browser.
  document.elementFromPoint = () => null
  vi.spyOn(notify, 'error').mockReturnValue('id')
  render(<MfaCodeDialog open onSuccess={vi.fn()} onCancel={vi.fn()} onExpired={vi.fn()} />)
  // The field is closed while the code is being requested and opens once that request has failed,
  // because an earlier code may still be accepted.
  expect(screen.getByLabelText('6-digit code')).toBeDisabled()
  await vi.waitFor(() => expect(screen.getByLabelText('6-digit code')).toBeEnabled())
  expect(screen.getByText(/^No new code was sent/)).toBeVisible()
})

/**
 * The step is controlled by its parent, so typing needs a holder that feeds each change back.
 */
function NumberField() {
  const [number, setNumber] = useState('')
  return <PhoneNumberStep number={number} onNumberChange={setNumber} sending={false} onSend={vi.fn()} />
}

it.each([
  ['079 123 4567', '+27791234567'],
  ['791234567', '+27791234567'],
  // Its first nine digits would pass for a number without its 0.
  ['27791234567', '+27791234567'],
  ['+447911123456', '+447911123456'],
  ['07912', '07912'],
])('brings %s, typed digit by digit, to %s', async (typed, number) => {
  render(<NumberField />)
  const field = screen.getByLabelText('Mobile number')
  await userEvent.type(field, typed)
  // Leaving the field completes the entry before it is read. The last row, 07912, is too short to
  // be a number and stays as typed.
  await userEvent.tab()
  expect(field).toHaveValue(number)
})
