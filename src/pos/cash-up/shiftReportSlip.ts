import type { ReportTableSpec } from '@/frame/output/exportRegistry'
import { ESC_POS } from '@/printing/escpos/commands'
import { formatQuantity } from '@/printing/escpos/lines'
import type { Slip } from '@/printing/slips/printSlip'
import {
  htmlLines,
  htmlRows,
  htmlRule,
  rule,
  SLIP_END,
  type SlipRow,
  slipDate,
  slipLine,
  slipPage,
  slipRows,
  slipTitle,
} from '@/printing/slips/slipParts'
import { escapeHtml } from '@/shared/html'
import { formatMoney } from '@/shared/money'
import type { Drawer } from '@/terminal/cashup/drawer'
import type { ShiftReport } from './shiftReport'

const PRINTED_PRODUCTS = 10
const MINUTE_MS = 60_000

/** "7h 05m", from the shift's start until it was read. */
export function durationText({ shift, countedAt }: Pick<Drawer, 'shift' | 'countedAt'>): string {
  const minutes = Math.max(0, Math.floor((Date.parse(countedAt) - Date.parse(shift.openedAt)) / MINUTE_MS))
  return `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, '0')}m`
}

/** The same figures for every paper, in the order in which they are read. */
function partsOf({ drawer, methods, refunds, products }: ShiftReport): SlipRow[][] {
  return [
    [
      ['Transactions', String(drawer.txCount)],
      ['TOTAL REVENUE', formatMoney(drawer.total)],
      ['VAT Collected', formatMoney(drawer.vat)],
    ],
    [
      [`Cash (${methods.cash.count})`, formatMoney(methods.cash.total)],
      [`Card (${methods.card.count})`, formatMoney(methods.card.total)],
      [`Split (${methods.split.count})`, methods.split.count ? formatMoney(methods.split.total) : null],
      [`Other (${methods.other.count})`, methods.other.count ? formatMoney(methods.other.total) : null],
      ['Card Tips, on top', drawer.cardTips ? formatMoney(drawer.cardTips) : null],
      ['Discounts', drawer.discount ? `-${formatMoney(drawer.discount)}` : null],
      [`Refunds (${refunds.count})`, refunds.count ? `-${formatMoney(refunds.total)}` : null],
    ],
    [
      ['Opening Float', formatMoney(drawer.openingFloat)],
      ['Pay-outs', drawer.drawerPayoutsTotal ? `-${formatMoney(drawer.drawerPayoutsTotal)}` : null],
      ['Expected Cash', formatMoney(drawer.expected.cash)],
    ],
    products
      .slice(0, PRINTED_PRODUCTS)
      .map(
        ({ name, quantity, revenue }): SlipRow => [
          `${formatQuantity(quantity)} x ${name}`,
          formatMoney(revenue),
        ],
      ),
  ]
}

/** For a page of A4, and for who gets it by mail. */
export const shiftReportTable = (report: ShiftReport): ReportTableSpec => ({
  columns: [
    { key: 'label', label: 'Summary' },
    { key: 'value', label: '', align: 'right' },
  ],
  rows: partsOf(report)
    .flat()
    .flatMap(([label, value]) => (value ? [{ label, value }] : [])),
})

export function shiftReportSlip(businessName: string, title: string, report: ShiftReport): Slip {
  const { drawer } = report
  const head = [
    title,
    `Shift started ${slipDate(new Date(drawer.shift.openedAt))}`,
    `Duration ${durationText(drawer)}`,
  ]
  const parts = partsOf(report)
  return {
    jobName: 'Tillora Shift Report',
    commands: [
      slipTitle('SHIFT REPORT'),
      slipLine(businessName),
      ...head.map(slipLine),
      ESC_POS.ALIGN_LEFT,
      ...parts.flatMap((rows) => (rows.length > 0 ? [rule(), slipRows(rows)] : [])),
      SLIP_END,
    ].join(''),
    html: slipPage(
      'Shift Report',
      `<h1>SHIFT REPORT</h1><div class="centre">${htmlLines(businessName, ...head)}</div>${parts
        .map((rows) => htmlRule + htmlRows(rows.map(([label, value]) => [escapeHtml(label), value])))
        .join('')}`,
    ),
  }
}
