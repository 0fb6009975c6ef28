/*
 * Drives the service against a fake QZ Tray, with a faked clock and a faked network state. Each
 * test starts with a new fake and a new service, sets fields on the fake to bring about a
 * situation, and then reads its counters and recorded jobs. Covered are connecting and its waiting
 * period, the print queue, the printer lookups with their caches, and the masking of card numbers.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ESC_POS } from '../escpos/commands'
import { FakeQzTray } from '../testing/fakeQzTray'
import { unsignedQzService } from '../testing/unsignedQz'
import { sanitizeSensitive } from './cardNumbers'
import type { QzTrayService } from './qzTrayService'

let qz: FakeQzTray
let service: QzTrayService
/**
 * Spied on once for all tests; `beforeEach` sets it back to online, so a test that goes offline
 * doesn't affect the next.
 */
const line = vi.spyOn(navigator, 'onLine', 'get')

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // Also fakes `Date.now()`, which the service compares for its waiting period and its caches.
  vi.useFakeTimers()
  line.mockReturnValue(true)
  qz = new FakeQzTray()
  service = unsignedQzService(qz)
})
afterEach(() => vi.useRealTimers())

describe('a QZ Tray that is not running', () => {
  it('is asked once by prints that come together, and not again for 15 seconds', async () => {
    qz.running = false
    // The queue runs these one by one. The first failure starts the waiting period, and the other
    // two are turned down within it without reaching QZ Tray.
    const prints = [1, 2, 3].map(() => service.printRaw('Till printer', 'x'))
    for (const { status } of await Promise.allSettled(prints)) expect(status).toBe('rejected')
    expect(await service.connect()).toBe('not_installed')
    expect(qz.connects).toBe(1)
    qz.running = true
    // Exactly the length of the waiting period. The service compares with `<`, so at 15,000 ms it
    // already asks again.
    vi.advanceTimersByTime(15_000)
    expect(await service.connect()).toBe('connected')
  })

  it('is asked at once for somebody who has just started it, and plugs a printer in then', async () => {
    qz.running = false
    await service.connect()
    qz.running = true
    expect(await service.askAgain()).toBe('connected')
    // Fills the printer list, which is kept for 30 seconds. The new printer shows up below only
    // because `askAgain` drops that list.
    expect(await service.discoverPrinters()).toEqual(['Till printer'])
    qz.installed = ['Till printer', 'New printer']
    await service.askAgain()
    expect(await service.discoverPrinters()).toContain('New printer')
  })

  it('is asked again at once when only the network was missing', async () => {
    qz.running = false
    // A failure while offline sets no waiting period and leaves the status at `disconnected`, not
    // `not_installed`.
    line.mockReturnValue(false)
    await service.connect()
    expect(service.getStatus()).toBe('disconnected')
    qz.running = true
    expect(await service.connect()).toBe('connected')
  })
})

it('takes over a connection that opened after the wait for it had ended', async () => {
  // Longer than the 1800 ms that `connect` waits by default. The socket opens at 1800 + 1200 =
  // 3000 ms, and the second call adopts it, so the count of connects stays at one.
  qz.connectMs = 3000
  const first = service.connect()
  await vi.advanceTimersByTimeAsync(1800)
  expect(await first).toBe('not_installed')
  await vi.advanceTimersByTimeAsync(1200)
  expect(await service.connect()).toBe('connected')
  expect(qz.connects).toBe(1)
  qz.close()
  expect(service.isConnected()).toBe(false)
})

it('sends every byte as it is, one job after the other, also after one that failed', async () => {
  qz.failure = 'Printer is off'
  const failing = service.printRaw('Till printer', 'first')
  await expect(failing).rejects.toThrow('Printer is off')
  qz.failure = null
  const { CASH_DRAWER_KICK } = ESC_POS
  // Both are queued without waiting in between, and the order must still hold. The é lies above
  // 0x7F, where encoding as text would turn one byte into two.
  await Promise.all(
    [`${CASH_DRAWER_KICK}é`, 'last'].map((commands) => service.printRaw('Till printer', commands)),
  )
  expect(qz.jobs.map(({ commands }) => commands)).toEqual([`${CASH_DRAWER_KICK}é`, 'last'])
})

describe('printers', () => {
  it('are known by name, however it is written, and not asked for again within a minute', async () => {
    await service.validatePrinter(' TILL printer ')
    // Past the 30 seconds of the printer list but within the 60 of a validated name, so only the
    // remembered name can spare the second lookup.
    vi.advanceTimersByTime(31_000)
    await service.validatePrinter('till printer')
    expect(qz.lookUps).toBe(1)
    await expect(service.printRaw('Old printer', 'x')).rejects.toThrow(
      'QZ Tray cannot find a printer named "Old printer" on this terminal. Available printers: Till printer.',
    )
  })

  it('are at least the default one, and an empty list is never kept', async () => {
    qz.installed = []
    qz.defaultPrinter = null
    expect(await service.discoverPrinters()).toEqual([])
    // No time passes between the two calls, so a cached empty list would still be returned here.
    qz.defaultPrinter = 'Office'
    expect(await service.discoverPrinters()).toEqual(['Office'])
  })
})

// `null` in the second column means that the text must come back unchanged.
it.each([
  ['4111 1111 1111 1111', '**** **** **** 1111'],
  ['Card 1234-5678-9012-3456!', 'Card **** **** **** 3456!'],
  ['CVV: 123 cvv 1234', 'CVV: *** cvv: ***'],
  // Twelve and twenty digits, digits behind a letter, and five digits are something else.
  ['123456789012 12345678901234567890 A4111111111111111 CVV:12345', null],
  ['    SN: 356938035643809', null],
  // A bar code with stars in it prints no bars.
  [ESC_POS.BARCODE_EAN13('6001007162474') + ESC_POS.QR_CODE_STORE('RECEIPT:1735689600000:80.00'), null],
])('masks card numbers and nothing else: %j', (text, masked) => {
  expect(sanitizeSensitive(text)).toBe(masked ?? text)
})
