import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { createShell, type ShellKind } from '@/core/shell/standIn'
import type { ReceiptData } from '@/sale/receiptData'
import { setActivePrinter } from '../activePrinter'
import { openCashDrawer } from '../drawer/openCashDrawer'
import { readSlip, slipText } from '../paper/printedSlip'
import { printPayoutSlip } from '../slips/payoutSlip'
import { FakeQzTray } from '../testing/fakeQzTray'
import { type LoopbackPrinter, startLoopbackPrinter } from '../testing/loopbackPrinter'
import { FULL_RECEIPT } from '../testing/samples'
import { printReceipt } from './printReceipt'
import { generateReceiptCommands } from './receiptCommands'
import { receiptText } from './receiptPage'

// The simulated page's own speaks to nobody.
vi.stubGlobal('WebSocket', WebSocket)

/**
 * Vitest lifts the mock factories above the imports, so what they refer to has to be hoisted with
 * them. The array sits inside an object because tests replace it, and the mock must push into the
 * current one.
 */
const pages = vi.hoisted(() => ({ printed: [] as string[] }))
vi.mock('@/shared/printPage', () => ({
  printHtmlInHiddenFrame: (html: string) => void pages.printed.push(html),
}))
const tray = vi.hoisted(() => ({ service: null as unknown }))
// The rest of the module stays real; only the service is exchanged.
vi.mock('../qz/qzTrayService', async (original) => ({
  ...(await original<object>()),
  // A getter looks the service up at each access, so code that imported the module once still
  // meets the fake made for the current test.
  get qzTrayService() {
    return tray.service
  },
}))

/**
 * Undefined drops out of the JSON, which leaves settings stored without any width.
 */
const useWidth = (receiptWidth: unknown) =>
  localStorage.setItem('terminal_settings_v2', JSON.stringify({ receiptWidth }))

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  // A width saved by one test would otherwise decide the line lengths of the next.
  localStorage.clear()
})

describe('a receipt', () => {
  // The amount ends at the last column: R 745.97 takes 8 characters, so on 32 columns its label is
  // padded to 24. The rules of dashes or equals signs must all be exactly as long as the paper is
  // wide.
  it.each([32, 42, 48])('fills the paper of %i columns and runs past no line', (width) => {
    useWidth(width)
    const lines = slipText(generateReceiptCommands(FULL_RECEIPT), width).split('\n')
    const rules = lines.filter((line) => /^([-=])\1+$/.test(line))
    expect(new Set(rules.map(({ length }) => length))).toEqual(new Set([width]))
    expect(lines).toContain(`${'TOTAL (incl. VAT):'.padEnd(width - 8)}R 745.97`)
    expect(lines).toContain(`${'VAT (15%):'.padEnd(width - 7)}R 97.30`)
  })

  // The commands are made for 32 columns but read back as if on 48. A line that is too long then
  // stays whole and can be measured, where a reading at 32 could break it and hide the fault. The
  // QR code's line is left out, as it only describes a picture.
  it('sends the narrow paper no line that it would have to break', () => {
    useWidth(32)
    const businessEmail = 'accounts.and.complaints@cafezoe.co.za'
    const headerText = 'Tuesdays:\ttwo for one, all evening long'
    const onWidePaper = slipText(generateReceiptCommands({ ...FULL_RECEIPT, businessEmail, headerText }), 48)
    const printed = onWidePaper.split('\n').filter((line) => !line.includes('[QR code'))
    expect(Math.max(...printed.map((line) => line.trim().length))).toBe(32)
  })

  it('tears no amount and no word in two on the narrow paper', () => {
    useWidth(32)
    const refundReason = 'The steak came back cold, and the customer wants no other'
    const text = slipText(
      generateReceiptCommands({ ...FULL_RECEIPT, subtotal: 123_456.78, isRefund: true, refundReason }),
      32,
    )
    // The label has 21 characters and the amount 11. Together they fill 32 with no space between
    // them, so the amount moves to a line of its own, against the right edge.
    expect(text).toContain(`\nSUBTOTAL (excl. VAT):\n${'R 123456.78'.padStart(32)}\n`)
    // The first line has 29 characters; another space and "the" would make 33.
    expect(text).toContain('\nREASON:\nThe steak came back cold, and\nthe customer wants no other\n')
  })

  it('names the client who bought for more than R5,000, or it would be no tax invoice for him', () => {
    const buyer = {
      name: 'Harbour Conference Centre',
      address: '1 Quay Road, Cape Town',
      vat_number: '4123456789',
    }
    // One cent above the limit. Exactly 5000 is tried below and must not name the buyer.
    const sale = { ...FULL_RECEIPT, buyer, total: 5000.01 }
    const papers = (receipt: ReceiptData) => [
      slipText(generateReceiptCommands(receipt)),
      receiptText(receipt).join('\n'),
    ]
    for (const text of papers(sale)) {
      expect(text).toMatch(
        /BILL TO:\nHarbour Conference Centre\n1 Quay Road, Cape Town\nVAT No: 4123456789\n/,
      )
    }
    for (const text of papers({ ...sale, total: 5000 })) expect(text).not.toContain('BILL TO')
  })

  it('adds up, from the subtotal down to the total', () => {
    // The lookahead stops before the total, which would otherwise be added to its own parts.
    const summed = /SUBTOTAL[\s\S]*(?=TOTAL \(incl)/
    for (const text of [
      slipText(generateReceiptCommands(FULL_RECEIPT)),
      receiptText(FULL_RECEIPT).join('\n'),
    ]) {
      // With the m flag, $ takes amounts at the end of a line only, so figures inside a label are
      // not summed.
      const amounts = [...summed.exec(text)![0].matchAll(/-?R ([\d.]+)$/gm)].map(([, amount]) =>
        Number(amount),
      )
      // The sum of floating point numbers is compared to within half a cent.
      expect(amounts.reduce((sum, amount) => sum + amount)).toBeCloseTo(FULL_RECEIPT.total)
    }
  })

  // A number that is no supported width, a text and a missing setting all fall back to 42. The
  // line breaks around the rule prove its exact length, since a longer one would contain 42 signs
  // too.
  it.each([40, 'abc', undefined])('is 42 columns wide where the device says %s', (width) => {
    useWidth(width)
    expect(slipText(generateReceiptCommands(FULL_RECEIPT))).toContain(`\n${'='.repeat(42)}\n`)
  })

  // A typographic apostrophe cut to eight bits is a command, and "ě" is the sign that begins one.
  it('reads as it was written, and no text acts as a command', () => {
    // Holds the ESC/POS sequences for a reset (ESC @) and a cut (GS V 0), next to letters that
    // must survive and a line break that must remain one.
    const nasty = 'Don’t – ě\x1b@\x1dV\0 café\nà bientôt'
    const data: ReceiptData = {
      ...FULL_RECEIPT,
      footerText: nasty,
      isRefund: true,
      refundReason: nasty,
      receiptNumber: 'INV-\x1bp0',
      loyaltyMember: { name: 'Jiří\x1b@', phone: '\x1d0821' },
    }
    const lines = slipText(generateReceiptCommands(data))
      .split('\n')
      .map((line) => line.trim())
    // The control characters are gone while the printable ones after them, @ and V, stay as plain
    // text. Typographic signs become their simple forms, and é is kept.
    expect(lines).toContain("Don't - e@V café")
    expect(lines).toContain('à bientôt')
    // The one cut is the receipt's own; a second would have come from the text.
    expect(lines.filter((line) => line === '[cut]')).toHaveLength(1)
  })

  // Each row gives its name, the changes to the full receipt, the words that must appear and those
  // that must not. Several rows turn on zero: no change due still prints as R 0.00 and an empty
  // stamp card still shows its balance, but a discount of zero prints no line.
  it.each<[string, Partial<ReceiptData>, string[], string[]]>([
    ['cash', { changeGiven: 0 }, ['CHANGE:', 'R 0.00', '[drawer, pin 2]', '[drawer, pin 5]'], []],
    ['split', { paymentMethod: 'Split' }, ['[drawer, pin 2]'], []],
    ['card', { paymentMethod: 'card' }, ['CARD'], ['[drawer']],
    ['no payment', { paymentMethod: undefined, discountAmount: 0 }, [], ['PAYMENT', '[drawer', 'DISCOUNT']],
    ['refund', { isRefund: true }, ['*** CREDIT NOTE ***', 'REFUND #0042'], ['TAX INVOICE']],
    ['no VAT', { vatRate: 0, taxNumber: undefined }, ['\nINVOICE', 'TOTAL:  '], ['VAT', 'TAX']],
    ['proforma', { isProforma: true, tableNumber: '7' }, ['TABLE: 7', 'TOTAL + TIP:  '], ['\nTAX INVOICE']],
    [
      'bar code of letters',
      { items: [{ ...FULL_RECEIPT.items[3]!, barcode: 'ABC1234567890' }] },
      [],
      ['[bar'],
    ],
    [
      'stamps',
      { loyaltyMember: { name: null, programType: 'stamp_card', pointsBalance: 0 } },
      ['Stamps Balance:'],
      [],
    ],
  ])('says what it must, and no more: %s', (_case, changes, present, absent) => {
    // Indentation is removed so that a leading line break in the expected words means the start of
    // a line. Only so can "\nINVOICE" be told from the end of "TAX INVOICE".
    const text = slipText(generateReceiptCommands({ ...FULL_RECEIPT, ...changes })).replace(/\n +/g, '\n')
    for (const words of present) expect(text).toContain(words)
    for (const words of absent) expect(text).not.toContain(words)
  })

  it('can be scanned', () => {
    // Pieces that are not codes give an empty array and vanish, so the codes are left in printed
    // order.
    const codes = readSlip(generateReceiptCommands(FULL_RECEIPT)).flatMap((piece) =>
      piece.kind === 'QR code' ? [piece.text] : piece.kind === 'bar code' ? [piece.digits] : [],
    )
    expect(codes).toEqual([
      '6001007162474',
      'RECEIPT:POS1-20270101-0042:745.97',
      'https://tillora.example/join/cafe-zoe',
    ])
  })

  // Here the limit is 32 characters, kept in different ways: a long name is cut, a long footer is
  // wrapped, and a label gives way to its amount. R 12345678901.50 takes 16 characters, which
  // leaves 15 for the label and one space.
  it('fits on a page of the browser, whatever stands in it', () => {
    const lines = receiptText({
      ...FULL_RECEIPT,
      businessName: 'A name of forty characters is cut to fit',
      footerText: 'x'.repeat(40),
      subtotal: 12_345_678_901.5,
      paymentMethod: 'account',
      copyLabel: 'COPY OF A VOIDED SALE',
    })
    expect(Math.max(...lines.map(({ length }) => length))).toBe(32)
    expect(lines).toContain('A NAME OF FORTY CHARACTERS IS CU')
    expect(lines).toContain('SUBTOTAL (excl. R 12345678901.50')
    // Else whoever brings it back has two receipts for one purchase.
    expect(lines.map((line) => line.trim())).toContain('*** COPY OF A VOIDED SALE ***')
    // Of 40 letters, 32 fill the first line and 8 remain, centred by (32 - 8) / 2 = 12 spaces.
    expect(lines).toContain(`${' '.repeat(12)}${'x'.repeat(8)}`)
  })
})

describe('printing', () => {
  const RECEIPT = { ...FULL_RECEIPT, logoUrl: undefined }
  let network: LoopbackPrinter
  let qz: FakeQzTray
  beforeAll(async () => {
    network = await startLoopbackPrinter()
  })
  afterAll(() => network.close())
  // Each test begins with no shell and no chosen printer, a ready network printer and a new QZ
  // Tray, so it sets up only what differs.
  beforeEach(async () => {
    const { unsignedQzService } = await import('../testing/unsignedQz')
    qz = new FakeQzTray()
    tray.service = unsignedQzService(qz)
    network.state = 'ready'
    network.prints = []
    pages.printed = []
    window.tillora = undefined
    setActivePrinter(null)
  })

  // Puts the app's bridge on the window, where the printing code meets it, and returns the
  // controls by which a test makes it fail or reads its calls.
  const insideShell = (kind: ShellKind) => {
    const { bridge, controls } = createShell(kind)
    window.tillora = bridge
    return controls
  }
  const networkPrinter = (more = {}) => ({ connectionType: 'network', ipAddress: network.address, ...more })
  // Gives the word before COPY for each print, or undefined where a print carries no such label.
  const copyLabels = (prints: string[]) => prints.map((print) => /\*\*\* (\w+) COPY/.exec(print)?.[1])

  it('makes as many copies as the printer is set to, five at most', async () => {
    setActivePrinter(networkPrinter({ receiptCopies: 7 }))
    await printReceipt(RECEIPT)
    // Seven is lowered to five: one copy for the merchant and four for the customer.
    expect(copyLabels(network.prints)).toEqual(['MERCHANT', ...Array(4).fill('CUSTOMER')])
    setActivePrinter(networkPrinter({ receiptCopies: 0 }))
    await printReceipt(RECEIPT)
    // The prints add up within a test, so the first five are skipped. Zero still yields one
    // receipt, and a single one carries no copy label.
    expect(copyLabels(network.prints.slice(5))).toEqual([undefined])
  })

  it('goes on with QZ Tray when the network printer refuses', async () => {
    network.state = 'out of paper'
    setActivePrinter(networkPrinter({ qzPrinterName: 'Till printer' }))
    await printReceipt(RECEIPT)
    expect(qz.jobs).toMatchObject([{ jobName: 'Tillora Receipt POS1-20270101-0042 (1/1)' }])
  })

  // Neither the refusing network printer, which names no QZ printer to turn to, nor the stopped QZ
  // Tray may lead to the dialog. The last check covers both attempts.
  it('never sends a thermal printer’s receipt to the print dialog', async () => {
    network.state = 'out of paper'
    setActivePrinter(networkPrinter())
    await expect(printReceipt(RECEIPT)).rejects.toThrow('No local printer available (offline)')
    qz.running = false
    setActivePrinter({ connectionType: 'qz' })
    await expect(printReceipt(RECEIPT, { fastFail: true })).rejects.toThrow(
      'QZ Tray print failed: QZ Tray is not running on this terminal (status=not_installed)',
    )
    expect(pages.printed).toEqual([])
  })

  it('says first what the printer itself has to say', async () => {
    insideShell('desktop').printError = 'Out of paper'
    qz.running = false
    setActivePrinter({ connectionType: 'qz', qzPrinterName: 'Till printer' })
    // The anchor ^ fixes the order: the shell's own error leads, and the failure of QZ Tray
    // follows it.
    await expect(printReceipt(RECEIPT)).rejects.toThrow(/^Out of paper — QZ Tray print failed: /)
  })

  it('opens the print dialog for a browser printer, and where there is no printer at all', async () => {
    qz.running = false
    await printReceipt(RECEIPT)
    await expect(printReceipt(RECEIPT, { skipBrowserFallback: true })).rejects.toThrow('QZ Tray')
    setActivePrinter({ connectionType: 'browser' })
    // For a browser printer the dialog is the chosen way and no fallback, so the option doesn't
    // suppress it. Of the three calls, the first and this one therefore reach the page.
    await printReceipt(RECEIPT, { skipBrowserFallback: true })
    expect(pages.printed).toHaveLength(2)
  })

  it('ends on an Android terminal with what its app says', async () => {
    const shell = insideShell('android')
    await expect(printReceipt(RECEIPT)).rejects.toThrow('No Android receipt printer is assigned.')
    setActivePrinter({ connectionType: 'bluetooth', qzPrinterName: 'bt:PT-210', receiptCopies: 3 })
    await printReceipt(RECEIPT)
    // One call for each copy. The receipt refused before for want of a printer has added none.
    expect(shell.calls).toHaveLength(3)
    shell.printError = 'Printer is off'
    await expect(printReceipt(RECEIPT)).rejects.toThrow('Printer is off')
    // A web view has no print dialog: the slip would vanish, and count as printed.
    const payout = {
      businessName: 'Café',
      kind: 'petty',
      amount: 20,
      reason: 'Milk',
      date: new Date(),
    } as const
    await expect(printPayoutSlip(payout)).rejects.toThrow('Printer is off')
    // Neither the receipts nor the payout slip tried the dialog, and QZ Tray was never even
    // connected to.
    expect([pages.printed, qz.connects]).toEqual([[], 0])
  })

  it('doesn’t wait for a logo that never comes', async () => {
    const shell = insideShell('android')
    setActivePrinter({ connectionType: 'usb', qzPrinterName: 'usb:1' })
    await printReceipt({ ...RECEIPT, logoUrl: 'https://example.com/stalled.png' })
    expect(shell.calls).toHaveLength(1)
  })

  it('opens the drawer with its pulses alone, on the default printer where none is chosen', async () => {
    await openCashDrawer()
    // The commands are a reset (ESC @) and two pulses (ESC p), the first for pin 2 and the second
    // for pin 5, so a drawer wired to either opens. There is no text and no cut, so no paper is
    // used.
    expect(qz.jobs).toMatchObject([
      { printer: 'Till printer', commands: '\x1b@\x1bp\0\x19\xfa\x1bp\x01\x19\xfa' },
    ])
    qz.defaultPrinter = null
    await expect(openCashDrawer()).rejects.toThrow('No printer configured for cash drawer kick')
  })
})
