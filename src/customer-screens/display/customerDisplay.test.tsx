/*
 * Drives the whole customer display page through a faked live line, and checks the text that a
 * customer would read. Each test opens the page, lets the backend accept the pairing code, and
 * then plays the till by sending snapshots. Pairing has to come first, as snapshots of a terminal
 * that isn't paired are dropped. Time is faked too, so the tests move the clock themselves to pass
 * notices, slides and silence.
 */
import { act, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { LineListener, OpenedChannels } from '@/core/liveLine'
import { ServerFunctionError } from '@/core/serverFunctions'
import type { CustomerDisplayMessage } from '@/pos/customer-display/messages'
import CustomerDisplayPage from './CustomerDisplayPage'

/**
 * Calls to vi.mock are lifted above the imports, so what its factory uses has to be made in
 * vi.hoisted. The listener is that of the page opened last.
 */
const line = vi.hoisted(() => ({ request: vi.fn(), listener: {} as LineListener }))
vi.mock('@/core/liveLine', () => ({
  keepLine(request: () => unknown, listener: LineListener) {
    line.request(request())
    line.listener = listener
    return { send: () => true, renew() {}, close() {} }
  },
}))

/**
 * What a till with nothing to show sends. Its terminalId has to match the one in pair(), or the
 * page ignores the message.
 */
const SILENT: Omit<CustomerDisplayMessage, 'number'> = {
  type: 'snapshot',
  terminalId: 'T1',
  page: 'first',
  changedAt: 1,
  businessName: 'Padstal',
  logoUrl: null,
  cart: [],
  discountAmount: 0,
  total: 0,
  tender: null,
  thanks: null,
  isWelcoming: false,
}
const COLA = { key: 'a', name: 'Cola', quantity: 1, price: 14.5 }
/**
 * Sold by weight: 0.75 kg at 1400 a kilo makes 1050 for the line.
 */
const WORS = { key: 'b', name: 'Boerewors', quantity: 0.75, typedUnit: 'kg' as const, price: 1400 }

/**
 * Goes on counting through all the tests. A message from the same page with a number that isn't
 * higher is dropped as late, and one with the same changedAt is taken for a repeat.
 */
let number = 0
const tell = (changes: Partial<CustomerDisplayMessage>) => {
  number++
  act(() => line.listener.onMessage('shown', 'cd', { ...SILENT, changedAt: number, number, ...changes }))
}
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
/**
 * Text of neighbouring elements comes without a space between them, hence "Welcome toPadstal".
 * Money may hold non-breaking spaces, which become plain ones here so that the expected texts can
 * be typed normally.
 */
const seen = () => document.body.textContent!.replaceAll('\u00a0', ' ')

/**
 * The code has spaces around it and small letters on purpose: the page must ask for "ABCD1".
 */
const open = (address = '/customer-display?pair=%20abcd1 ') =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <CustomerDisplayPage />
    </MemoryRouter>,
  )
function pair(display: Partial<NonNullable<OpenedChannels['display']>> = {}) {
  const reply = { display: { terminal: { id: 'T1' }, pictures: [], products: [], ...display } }
  act(() => line.listener.onReply!(reply as unknown as OpenedChannels))
}

// The pairing outlives a page in localStorage. Left there, it would give the test without a code
// the code of the test before.
beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  line.request.mockClear()
})
afterEach(() => vi.useRealTimers())

it('takes a customer from his first line to his change', () => {
  open()
  expect(line.request).toHaveBeenCalledWith({ pairingCode: 'ABCD1' })
  expect(seen()).toContain('Pairing…')
  pair()
  tell({ isWelcoming: true })
  expect(seen()).toContain('Welcome toPadstal')
  tell({ cart: [COLA], total: 14.5 })
  expect(seen()).toMatch(/TotalR 14\.50.*Added to your orderColaR 14\.50/)
  pass(2200)
  expect(seen()).not.toContain('Added')
  // 14.50 and 1050.00 less the discount of 10.00 make 1054.50. Cola was there before, so the
  // sausage is the one line that has grown and is shown as added, with its price per kilo.
  tell({ cart: [COLA, WORS], discountAmount: 10, total: 1054.5 })
  expect(seen()).toMatch(
    /Colax1R 14\.50Boerewors0\.750 kgR 1050\.00Discount -R 10\.00.*BoereworsR 1400\.00\/kg/,
  )
  tell({ tender: { method: 'cash', total: 42, tendered: 50, change: 8 } })
  expect(seen()).toContain('Cash PaymentTotal DueR 42.00Amount TenderedR 50.00ChangeR 8.00')
  tell({ thanks: { change: 8 } })
  expect(seen()).toContain('Thank youChangeR 8.00')
  tell({ thanks: { change: 8, isRefund: true } })
  expect(seen()).toContain('Thank youYou get backR 8.00')
  // A new cart ends the thanks, even when the message still carries them.
  tell({ thanks: { change: 8 }, cart: [COLA], total: 14.5 })
  expect(seen()).not.toContain('Thank you')
})

it('shows nothing of a customer who has gone', () => {
  open()
  pair()
  tell({ cart: [COLA], total: 14.5 })
  tell({ cart: [WORS], total: 1050 })
  // The same on the slower road, and what another page of the till last knew.
  tell({ cart: [COLA], total: 14.5, number: number - 1 })
  // Numbers of different pages can't be compared, so changedAt decides: 1 is older than the
  // message shown.
  tell({ cart: [COLA], total: 14.5, page: 'second', changedAt: 1 })
  expect(seen()).toContain('Boerewors')
  expect(seen()).not.toContain('Cola')
  pass(44_000)
  expect(seen()).toContain('Boerewors')
  // In two steps, because act renders at its end: a timer that an effect starts after the first
  // step gets its time in the second.
  pass(2_000)
  pass(2_000)
  expect(seen()).toContain('Padstal runs on')
})

it('opens again without its code and without a line, until the code is refused', () => {
  const { unmount } = open()
  pair()
  // Stores the business name with the pairing. Without this message, the page opened next would
  // not know "Padstal".
  tell({})
  unmount()
  open('/customer-display')
  expect(line.request).toHaveBeenLastCalledWith({ pairingCode: 'ABCD1' })
  expect(seen()).toContain('Padstal runs on')
  const refuse = (code: string) =>
    act(() => line.listener.onRefused!(new ServerFunctionError('Not now', 'refused', 200, { code })))
  // Passed over, since this display already knows its terminal. Only NOT_PAIRED makes it forget
  // that terminal and show the refusal.
  refuse('TOO_MANY_ATTEMPTS')
  expect(seen()).toContain('Padstal runs on')
  refuse('NOT_PAIRED')
  expect(screen.getByRole('alert')).toHaveTextContent('Pairing code "ABCD1" not found.')
})

it('asks nobody without a code', () => {
  open('/customer-display')
  expect(screen.getByRole('alert')).toHaveTextContent('This screen needs a pairing code.')
  expect(line.request).not.toHaveBeenCalled()
})

it('shows six of seven slides in each round, and keeps the addresses of its pictures for hours', () => {
  open()
  const picturesWith = (token: string) => ['one', 'two'].map((name) => `/${name}.jpg?token=${token}`)
  const products = ['A', 'B', 'C', 'D', 'E'].map((name) => ({ name, price: 10, image_url: `/${name}.png` }))
  pair({ pictures: picturesWith('first'), products })
  // Reads first and then waits, so the seven looks fall at 0, 6, 12 and so on up to 36 seconds.
  const round = Array.from({ length: 7 }, () => {
    const text = seen()
    pass(6000)
    return /Featured(.)from R 10\.00/.exec(text)?.[1] ?? (text.includes('runs on') ? 'brand' : 'picture')
  })
  expect(round).toEqual(['picture', 'picture', 'A', 'B', 'C', 'brand', 'E'])
  const shown = () => document.querySelector('img[src*="one.jpg"]')?.getAttribute('src')
  // The same files with other tokens, 42 seconds later: the old addresses stay, and the browser
  // has nothing to load again.
  pair({ pictures: picturesWith('second'), products })
  expect(shown()).toContain('first')
  // Moves the clock without running timers. Seven hours are more than the six for which addresses
  // are kept.
  vi.setSystemTime(Date.now() + 7 * 3600_000)
  pair({ pictures: picturesWith('third'), products })
  expect(shown()).toContain('third')
})
