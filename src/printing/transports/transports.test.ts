import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { createShell, type ShellKind } from '@/core/shell/standIn'
import { ESC_POS } from '../escpos/commands'
import { type LoopbackPrinter, startLoopbackPrinter } from '../testing/loopbackPrinter'
import {
  androidPrintRaw,
  clampPrintTimeout,
  normalisePrinterTarget,
  parseTcpPrinterTarget,
  resolveAndroidPrinterTarget,
  selectPrinterTransport,
} from './android'
import { sendToEpsonEpos } from './networkPrinter'
import { type PrintKind, sendToPrinter } from './sendToPrinter'

// The simulated page's own speaks to nobody.
vi.stubGlobal('WebSocket', WebSocket)

function insideShell(kind: ShellKind) {
  const { bridge, controls } = createShell(kind)
  window.tillora = bridge
  return controls
}

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  window.tillora = undefined
  vi.restoreAllMocks()
})

describe('targets of the Android app', () => {
  it.each([
    ['192.168.1.50', 'tcp', 'tcp:192.168.1.50:9100'],
    ['printer-2.local:9101', 'tcp', 'tcp:printer-2.local:9101'],
    ['net:10.0.0.9:9101', 'tcp', 'tcp:10.0.0.9:9101'],
    ['BLUETOOTH:PT-210', 'bluetooth', 'bt:PT-210'],
    ['00:11:22:AA:BB:CC', 'bluetooth', 'bt:00:11:22:AA:BB:CC'],
    ['usb:1234', 'usb', 'usb:1234'],
    ['My Printer', null, 'My Printer'],
    ['  ', null, ''],
  ])('%s', (target, transport, normalised) => {
    expect(selectPrinterTransport(target)).toBe(transport)
    expect(normalisePrinterTarget(target)).toBe(normalised)
  })

  it.each([
    ['tcp:10.0.0.5', { host: '10.0.0.5', port: 9100 }],
    ['tcp:[fe80::1]', { host: 'fe80::1', port: 9100 }],
    ['tcp:[fe80::1]:9101', { host: 'fe80::1', port: 9101 }],
    ['tcp:fe80::1', 'Printer address is not valid.'],
    ['tcp:[fe80::1', 'Printer address is not valid.'],
    ['tcp:10.0.0.5/x', 'Printer address is not valid.'],
    ['tcp:10.0.0.5:0', 'Printer port must be between 1 and 65535.'],
    ['tcp:10.0.0.5:70000', 'Printer port must be between 1 and 65535.'],
    ['tcp:10.0.0.5:ab', 'Printer port must be a number between 1 and 65535.'],
    ['tcp:', 'No printer IP address configured.'],
  ])('%s leads to an address, or says what is wrong with it', (target, result) => {
    if (typeof result === 'string') expect(() => parseTcpPrinterTarget(target)).toThrow(result)
    else expect(parseTcpPrinterTarget(target)).toEqual(result)
  })

  it.each([
    [{ connectionType: 'network', ipAddress: ' 10.0.0.7 ' }, 'tcp:10.0.0.7:9100'],
    [{ connection_type: 'network_ip', ip_address: '10.0.0.7', port: 9101 }, 'tcp:10.0.0.7:9101'],
    [{ connection_type: 'network_ip', ip_address: '' }, null],
    [{ connectionType: 'bluetooth', qzPrinterName: 'Till printer' }, 'bt:Till printer'],
    [{ connection_type: 'bluetooth', name: 'PT 210' }, 'bt:PT 210'],
    [{ connectionType: 'usb', qzPrinterName: 'bt:PT-210' }, 'bt:PT-210'],
    [{ connectionType: 'browser' }, null],
  ])('%o', (printer, target) => expect(resolveAndroidPrinterTarget(printer)).toBe(target))
})

it('hands a print to the Android app within its limits', async () => {
  await expect(androidPrintRaw('usb:1', 'x')).rejects.toThrow('not available on this device')
  const controls = insideShell('android')
  await androidPrintRaw('usb:1', '\xfa'.repeat(2_097_152), { timeoutMs: 500 })
  const [target, base64, options] = controls.calls.at(-1)!.args as [string, string, object]
  expect([target, atob(base64).length, options]).toEqual(['usb:1', 2_097_152, { timeoutMs: 1000 }])
  await expect(androidPrintRaw('usb:1', 'x'.repeat(2_097_153))).rejects.toThrow('too large (limit 2048 KB)')
  await expect(androidPrintRaw('usb:1', '')).rejects.toThrow('Nothing to print')
  await expect(androidPrintRaw('My Printer', 'x')).rejects.toThrow('"My Printer" is not configured correctly')
  expect([undefined, Number.NaN, -1, 90_000].map(clampPrintTimeout)).toEqual([15_000, 15_000, 15_000, 60_000])
})

describe('a network printer', () => {
  let printer: LoopbackPrinter
  beforeAll(async () => {
    printer = await startLoopbackPrinter()
  })
  afterEach(() => {
    printer.state = 'ready'
    printer.prints = []
  })
  afterAll(() => printer.close())

  const send = (commands: string, timeout?: number) =>
    sendToEpsonEpos({ ipAddress: printer.address, port: 9100, timeout }, commands)

  it('gets every byte as it is, and cuts once, and only what was printed', async () => {
    const all = String.fromCharCode(...Array(256).keys())
    await send(`<"&'>${all}`)
    await send(`x${ESC_POS.CUT_PAPER_FEED}`)
    await send(ESC_POS.CASH_DRAWER_KICK)
    expect(printer.prints).toEqual([
      `<"&'>${all}${ESC_POS.CUT_PAPER_FEED}`,
      `x${ESC_POS.CUT_PAPER_FEED}`,
      ESC_POS.CASH_DRAWER_KICK,
    ])
  })

  it.each([
    ['out of paper', 'Printer returned error response'],
    ['hangs up', 'closed the connection'],
    ['silent', 'timed out after 500ms'],
  ] as const)('that is %s is no success', async (state, message) => {
    printer.state = state
    // It had the slip, which may still come out. Without paper it can't.
    const mayHavePrinted = state !== 'out of paper'
    const failure = expect.objectContaining({ message: expect.stringContaining(message), mayHavePrinted })
    await expect(send('x', state === 'silent' ? 500 : undefined)).rejects.toEqual(failure)
  })

  it('that takes no posts gets its slip through a socket', async () => {
    const other = await startLoopbackPrinter(0, { speaks: 'sockets' })
    await sendToEpsonEpos({ ipAddress: other.address }, 'x\n')
    expect(other.prints).toEqual([`x\n${ESC_POS.CUT_PAPER_FEED}`])
    other.state = 'out of paper'
    await expect(sendToEpsonEpos({ ipAddress: other.address }, 'x')).rejects.toThrow('error response')
    await other.close()
  })

  it.each(['127.0.0.1:1', 'no address'])('that nothing answers for says so: %s', (ipAddress) =>
    expect(sendToEpsonEpos({ ipAddress }, 'x')).rejects.toThrow(`Cannot connect to printer at ${ipAddress}`),
  )

  const kind: PrintKind = {
    what: 'slip',
    order: ['network', 'windows'],
    android: { timeoutMs: 8000, noPrinter: 'No printer here' },
    network: { waitMs: 1000 },
    windows: { timeoutMs: 8000 },
    qz: { notRunning: 'Not running', noPrinter: 'None' },
  }
  const job = { commands: 'x', jobName: 'Slip' }

  it('that fails gives way to the next road, and the first that works ends the search', async () => {
    const shell = insideShell('desktop')
    const record = { connection_type: 'network', ip_address: printer.address, qz_printer_name: 'Till' }
    expect(await sendToPrinter(record, job, kind)).toBe('network')
    expect(shell.calls).toEqual([])
    printer.state = 'silent'
    expect(await sendToPrinter(record, job, kind)).toBe('windows')
    shell.printError = 'Out of paper'
    await expect(sendToPrinter(record, job, kind)).rejects.toThrow('Out of paper')
  })

  it('is reached from an Android terminal only through its app', async () => {
    const shell = insideShell('android')
    const record = { connectionType: 'network', ipAddress: '10.0.0.7' }
    expect(await sendToPrinter(record, job, kind)).toBe('android')
    shell.printError = 'Printer is off'
    await expect(sendToPrinter(record, job, kind)).rejects.toThrow('Printer is off')
    await expect(sendToPrinter(null, job, kind)).rejects.toThrow('No printer here')
  })
})
