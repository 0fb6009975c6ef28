/*
 * Runs the join and voucher pages as a guest would use them, with `fetch` replaced by prepared
 * answers. `answering` sets those up and notes each request in `sent`, `open` renders the routes
 * at an address, and `enterCode` plays the way up to a submitted code. The tests then check what
 * is on the screen and, where it matters, what went to the backend. `answering` has to come before
 * `open`, since the page asks as soon as it is shown.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import LoyaltyJoinPage from './LoyaltyJoinPage'
import VoucherLinkPage from './VoucherLinkPage'

type Answer = [status: number, reply: unknown] | 'no network'

const sent: { method: string; address: string; body?: unknown; bearer: string }[] = []

/** What the backend answers by the beginning of the address, in turn; the last answer stays. */
function answering(answers: Record<string, Answer[]>) {
  // Stands in for every `fetch`, including that of the store list, which sends no `Authorization`;
  // its bearer is noted as an empty string.
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body, headers }: RequestInit) => {
    const address = url.split('/customer/v1')[1]!
    const { Authorization: bearer = '' } = headers as Record<string, string>
    sent.push({ method, address, bearer, body: body && JSON.parse(String(body)) })
    // The first key that the address begins with wins. An address that fits none makes the
    // destructuring throw, which the page sees as a failed request.
    const [, found] = Object.entries(answers).find(([path]) => address.startsWith(path))!
    // Answers are used up from the front until one is left, and that one repeats. This changes the
    // arrays passed in, so each test needs its own.
    const answer = found.length > 1 ? found.shift()! : found[0]!
    if (answer === 'no network') throw new TypeError('Failed to fetch')
    return new Response(JSON.stringify(answer[1]), { status: answer[0] })
  })
}
afterEach(() => {
  vi.unstubAllGlobals()
  // Emptied in place because the tests share this one array; left-over requests would shift the
  // positions they read.
  sent.length = 0
})

/**
 * An address like `/join/v/x` fits both routes. The router prefers the one with the fixed `v`,
 * whatever their order.
 */
function open(address: string) {
  const routes = [
    { path: '/join/:customerId/:branchId?', Component: LoyaltyJoinPage },
    { path: '/join/v/:token', Component: VoucherLinkPage },
  ]
  render(<RouterProvider router={createMemoryRouter(routes, { initialEntries: [address] })} />)
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

/**
 * The space and the `&` in the slug are there to show that it is encoded in addresses.
 */
const REGISTRATION = { tenantSlug: 'zoe & co', registrationEnabled: true, brand: { displayName: 'Café Zoe' } }
const PROFILE = { displayName: '', email: '', preferredStoreId: '', registrationComplete: false }

/**
 * The store list fails throughout, which must not stop anyone from joining, and the first attempt
 * to save is refused so that a second can be tried.
 */
async function enterCode(profile: object) {
  answering({
    '/registration': [[200, REGISTRATION]],
    '/auth/otp/request': [[200, { challengeId: 'c1' }]],
    '/auth/otp/verify': [[200, { accessToken: 'secret', profile }]],
    '/stores': [[500, null]],
    '/me': [
      [400, { error: 'invalid', message: 'Enter a valid e-mail address, or none' }],
      [200, { ...PROFILE, displayName: 'Thandi', registrationComplete: true }],
    ],
  })
  open('/join/t1')
  await userEvent.click(await screen.findByRole('button', { name: 'Continue securely in browser' }))
  // A landline number, refused before anything is sent.
  await userEvent.type(screen.getByLabelText('Mobile number'), '021 123 4567')
  await press('Send code')
  expect(screen.getByRole('alert')).toHaveTextContent('Enter a valid South African mobile number')
  await userEvent.clear(screen.getByLabelText('Mobile number'))
  // Without its leading zero the number is still accepted, and Enter submits the form in place of
  // the button.
  await userEvent.type(screen.getByLabelText('Mobile number'), '82 123 4567{Enter}')
  // The letter and the dash are dropped, which leaves the five digits `12345`: one too few.
  await userEvent.type(await screen.findByLabelText('6-digit code'), '12a34-5')
  await press('Verify')
  expect(screen.getByRole('alert')).toHaveTextContent('Enter the 6-digit code')
  // The 6 completes `123456` and the 7 is cut off, as the field holds six digits.
  await userEvent.type(screen.getByLabelText('6-digit code'), '67{Enter}')
}

it('sends what a guest has said, and nothing that he left empty', async () => {
  await enterCode(PROFILE)
  // One letter between spaces, too short once trimmed. The unticked terms are reported first all
  // the same, because they are checked first.
  await userEvent.type(await screen.findByLabelText('Full name *'), ' T ')
  await press('Complete registration')
  expect(screen.getByRole('alert')).toHaveTextContent('Please accept the Terms and Privacy Policy')
  await userEvent.click(screen.getByLabelText(/I accept the Terms/))
  await press('Complete registration')
  expect(screen.getByRole('alert')).toHaveTextContent('Enter your full name')
  // Typed after the ` T ` already there, so the trimmed name is `T handi`, with the inner space
  // kept.
  await userEvent.type(screen.getByLabelText('Full name *'), 'handi')
  await press('Complete registration')
  // This refusal comes from the server. The next press sends the same entries again and gets the
  // second answer for `/me`.
  expect(await screen.findByRole('alert')).toHaveTextContent('Enter a valid e-mail address, or none')
  await press('Complete registration')
  expect(await screen.findByText(/^Thandi, your membership is linked/)).toBeVisible()

  // The first request is the registration, then come the code and its check. The positions hold
  // only because the landline number and the short code sent nothing.
  const [, code, check] = sent
  expect(code).toMatchObject({
    address: '/auth/otp/request?tenant=zoe%20%26%20co',
    body: { mobileNumber: '+27821234567' },
  })
  // The address names no store, so there must be no `branchId` in the body.
  expect(check!.body).toEqual({ challengeId: 'c1', code: '123456', registrationSource: 'receipt_qr' })
  expect(sent.at(-1)).toMatchObject({ method: 'PATCH', bearer: 'Bearer secret' })
  // No `email` key, as the field was left blank, while the missing store and branch are sent as
  // null.
  expect(sent.at(-1)!.body).toEqual({
    fullName: 'T handi',
    preferredStoreId: null,
    branchId: null,
    termsAccepted: true,
    consents: { orderUpdates: true, marketing: false },
    source: 'receipt_qr',
    termsVersion: '2.1',
    privacyVersion: '1.0',
  })
})

it('asks a member who has joined before for nothing more', async () => {
  // The name is empty too, so the sentence has to begin with "Your".
  await enterCode({ ...PROFILE, registrationComplete: true })
  expect(await screen.findByText(/^Your membership is linked/)).toBeVisible()
})

it('tells a closed link from a line that fails, which is worth another try', async () => {
  // Three answers in turn: the first load meets the 502, the first retry finds no network, and the
  // second gets the refusal.
  answering({ '/registration': [[502, null], 'no network', [404, { message: 'No longer active.' }]] })
  open('/join/t1/b1')
  // The names only say which failure is on the screen; each round finds the button and presses it.
  for (const _ of ['a gateway in trouble', 'no network']) {
    await userEvent.click(await screen.findByRole('button', { name: 'Try again' }))
  }
  expect(await screen.findByText('No longer active.')).toBeVisible()
  // A refusal offers no retry, so no button may be left.
  expect(screen.queryByRole('button')).toBeNull()
  expect(sent[0]!.address).toBe('/registration/resolve?customerId=t1&branchId=b1')
})

it.each([
  [{ registrationEnabled: false }, /Registration is not available for this store/],
  [{ tenantSlug: '' }, /Registration is not available for this store/],
  [{ branch: { id: 'b1', name: 'Sea Point' } }, 'Scanned from your Sea Point slip'],
])('says of a registration with %j: %s', async (more, text) => {
  // Each case changes one thing in a registration that would otherwise open the steps; closed
  // registration and an empty slug must lead to the same notice.
  answering({ '/registration': [[200, { ...REGISTRATION, ...more }]] })
  open('/join/t1')
  expect(await screen.findByText(text)).toBeVisible()
})

const VOUCHER = {
  amount: { minor: 123456, currency: 'ZAR' },
  status: 'available',
  code: 'RV-1',
  reissueAvailable: false,
  valueExpiresAt: '2030-01-01T10:00:00Z',
}
// The replies pass through the states of a voucher: usable, used, replaced, available without a
// code, refused by the server, and out of reach.
it.each([
  [
    [200, VOUCHER],
    ['R 1234.56', 'RV-1', 'Value valid until 1 Jan 2030.'],
  ],
  [
    [200, { ...VOUCHER, status: 'redeemed', amount: { minor: 0, currency: 'USD' } }],
    ['USD 0.00', 'Already used'],
  ],
  [
    [200, { ...VOUCHER, status: 'replaced', reissueAvailable: true }],
    ['Replaced by a newer voucher', /^Your value is still safe/],
  ],
  [[200, { ...VOUCHER, code: undefined }], ['Link expired']],
  [[404, { message: 'This link is not valid.' }], ['This link is not valid.']],
  ['no network', ['This link could not be opened. Please try again.']],
] as [Answer, (string | RegExp)[]][])('shows a voucher link that answers %j', async (answer, texts) => {
  // The router decodes `a%2Fb` to `a/b`, and the request must encode it again for this answer to
  // be found.
  answering({ '/voucher-links?token=a%2Fb': [answer] })
  open('/join/v/a%2Fb')
  for (const text of texts) expect(await screen.findByText(text)).toBeVisible()
  // The used and replaced vouchers still carry the code in their replies, so this makes sure that
  // it shows only where the case expects it.
  expect(screen.queryAllByText('RV-1')).toHaveLength(texts.includes('RV-1') ? 1 : 0)
})
