import { ESC_POS } from '@/printing/escpos/commands'
import { breakLines, formatQuantity, padRow } from '@/printing/escpos/lines'
import { foldToPrintableAscii, printerText } from '@/printing/escpos/text'
import type { Slip } from '@/printing/slips/printSlip'
import { slipPage } from '@/printing/slips/slipParts'
import { renderToEscPos } from '@/printing/templates/renderToEscPos'
import { renderToHtml } from '@/printing/templates/renderToHtml'
import type { CashUpRecord } from '@/printing/templates/slipRecord'
import type { SlipTemplate, TemplateBlock } from '@/printing/templates/slipTemplates'
import { clockTime, onShopClock } from '@/shared/clockTime'
import { escapeHtml } from '@/shared/html'
import { formatMoney, roundCents } from '@/shared/money'
import { type CountEntry, type CountResult, denominationsOf, plainVariance } from './count'
import type { ShiftReport, SoldProduct } from './shiftReport'

export interface ZSlipInput {
  businessName: string
  /** The till's name. */
  terminalCode: string | null
  staffName: string | null
  report: ShiftReport
  entry: CountEntry
  result: CountResult
}

const localTime = (at: string | Date = new Date()) =>
  `${onShopClock(at).toLocaleDateString('en-ZA')} ${clockTime(at)}`

/** What the company's own design of the slip refers to. */
function zSlipData({
  businessName,
  terminalCode,
  staffName,
  report,
  entry,
  result,
}: ZSlipInput): CashUpRecord {
  const { drawer, methods, refunds } = report
  const { tenders, grand } = result
  const { cash, card } = tenders
  return {
    businessName,
    dateTime: localTime(drawer.countedAt),
    terminalShort: terminalCode || drawer.shift.terminalId.slice(0, 8),
    cashUpByName: staffName ?? '',
    txCount: String(drawer.txCount),
    totalRevenueR: formatMoney(drawer.total),
    cashSalesR: formatMoney(methods.cash.total),
    cardSalesR: formatMoney(methods.card.total),
    splitSalesR: formatMoney(methods.split.total),
    totalVatR: formatMoney(drawer.vat),
    totalDiscountsR: formatMoney(drawer.discount),
    totalRefundsR: formatMoney(refunds.total),
    openingFloatR: formatMoney(drawer.openingFloat),
    totalCountedR: formatMoney(cash.counted),
    expectedR: formatMoney(cash.expected),
    varianceR: plainVariance(cash.variance, '+R0.00'),
    cardCountedR: formatMoney(card.counted),
    otherCountedR: formatMoney(roundCents(grand.counted - cash.counted - card.counted)),
    grandCountedR: formatMoney(grand.counted),
    grandExpectedR: formatMoney(grand.expected),
    grandVarianceR: plainVariance(grand.variance, '+R0.00'),
    counts: denominationsOf(entry.coins).map(({ denomination, quantity }) => ({
      denomination,
      quantity,
      subtotal: roundCents(denomination * quantity),
    })),
  }
}

/** What no design has a place for, and the drawer can't be understood without. */
function appendix({ report, entry }: ZSlipInput, width: number): string[] {
  const { drawer, methods } = report
  const { payouts, drawerPayoutsTotal } = drawer
  const out = payouts.flatMap(({ created_at, kind, reason, reference, amount }) => [
    padRow(`${clockTime(created_at)} ${(kind || 'payout').toUpperCase()}`, `-${formatMoney(amount)}`, width),
    // Together no longer than a line.
    [reason?.slice(0, 22), reference && `#${reference.slice(0, 8)}`].filter(Boolean).join(' '),
  ])
  return [
    // Without them the tenders don't come to the revenue.
    ...(methods.other.count > 0
      ? [padRow(`Other Tenders (${methods.other.count}):`, formatMoney(methods.other.total), width)]
      : []),
    ...(out.length > 0
      ? [
          '-- PAY-OUTS FROM DRAWER --',
          ...out.filter(Boolean),
          padRow('Total Paid Out:', `-${formatMoney(drawerPayoutsTotal)}`, width),
        ]
      : []),
    ...(entry.notes ? [`Notes: ${entry.notes}`] : []),
    `Shift Closed: ${localTime(drawer.countedAt)}`,
  ]
}

/** An empty place would look like a slip that has lost its lines. */
const NOTHING_COUNTED: TemplateBlock = {
  id: 'none',
  type: 'text',
  text: 'No denominations counted',
  align: 'center',
}

/** The Z-read, and what was sold on a second slip: one job, so that neither prints without the other. */
export function zSlip(input: ZSlipInput, { blocks, width }: SlipTemplate): Slip {
  const data = zSlipData(input)
  // The cut comes last.
  const design = blocks
    .filter(({ type }) => type !== 'cut')
    .map((block) => (block.type === 'denoms' && data.counts?.length === 0 ? NOTHING_COUNTED : block))
  const more = appendix(input, width)
  const moreText = more
    .map((line) => `${breakLines(foldToPrintableAscii(printerText(line)), width)}\n`)
    .join('')
  return {
    jobName: 'Tillora Z-Report',
    commands: [
      `${renderToEscPos(design, { width, data }).trimEnd()}\n${moreText}`,
      itemsSoldSlip(input.businessName, input.report.products, width),
    ]
      .map((slip) => slip + ESC_POS.FEED_LINES(3) + ESC_POS.CUT_PAPER_FEED)
      .join(''),
    html: slipPage(
      'Z-Report & Cash-Up',
      renderToHtml(design, { width, data }) + more.map((line) => `<div>${escapeHtml(line)}</div>`).join(''),
    ),
  }
}

function itemsSoldSlip(businessName: string, products: readonly SoldProduct[], width: number): string {
  const rule = (character: string) => `${character.repeat(width)}\n`
  const row = (name: string, quantity: number, revenue: number) => {
    const figures = `  ${formatQuantity(quantity).padStart(3)}  ${formatMoney(revenue)}`
    return `${padRow(foldToPrintableAscii(printerText(name.toUpperCase())), figures, width)}\n`
  }
  const bold = (text: string) => ESC_POS.BOLD_ON + text + ESC_POS.BOLD_OFF
  const sold = products.toSorted((a, b) => b.quantity - a.quantity)
  const quantity = sold.reduce((sum, product) => sum + product.quantity, 0)
  const revenue = roundCents(sold.reduce((sum, product) => sum + product.revenue, 0))
  return [
    ESC_POS.INIT,
    ESC_POS.ALIGN_CENTER,
    bold(`${foldToPrintableAscii(printerText(businessName.toUpperCase()))}\n`),
    `ITEMS SOLD SUMMARY\n${localTime()}\n`,
    ...(sold.length > 0
      ? [
          ESC_POS.ALIGN_LEFT,
          rule('='),
          `${padRow('ITEM', 'QTY    TOTAL', width)}\n`,
          rule('-'),
          ...sold.map(({ name, quantity, revenue }) => row(name, quantity, revenue)),
          rule('-'),
          bold(row('Total', quantity, revenue)),
        ]
      : [rule('='), 'No items sold\n', ESC_POS.ALIGN_LEFT]),
    rule('='),
  ].join('')
}
