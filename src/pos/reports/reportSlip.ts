/*
 * Builds the print job of a report in two forms from one list of parts: a string of printer
 * commands and an HTML page. The kind picks a builder in CONTENTS, whose parts hold plain text in
 * the order in which they appear on paper. printedPart and htmlPart then render the same parts,
 * each for its own target, so escaping and padding have no place in the builders. Head and foot
 * are shared in the same way.
 */
import { format } from 'date-fns'
import { ESC_POS } from '@/printing/escpos/commands'
import { formatQuantity, getReceiptWidth, padRow } from '@/printing/escpos/lines'
import { printerText } from '@/printing/escpos/text'
import type { Slip } from '@/printing/slips/printSlip'
import {
  htmlLines,
  htmlRule,
  rule,
  SLIP_END,
  slipLine,
  slipPage,
  slipTitle,
} from '@/printing/slips/slipParts'
import { onShopClock } from '@/shared/clockTime'
import { escapeHtml } from '@/shared/html'
import { formatMoney } from '@/shared/money'
import {
  averageSale,
  breakdownOf,
  methodLabel,
  REPORTS,
  type ReportInput,
  type ReportKind,
  sumOf,
} from './reportKinds'
import type { SalesReport } from './salesReport'

type Row = readonly [name: string, ...figures: string[]]

type Part = 'rule' | { heading: string } | { rows: Row[]; isBold?: boolean }

const bold = (...rows: Row[]): Part => ({ rows, isBold: true })

const CONTENTS: Record<ReportKind, (report: SalesReport) => Part[]> = {
  sales: (report) => {
    const { totals, methods } = report
    // A label loses everything from the first " (" on, so that "VAT (15%)" is printed as "VAT" and
    // leaves more of the narrow line to the amount.
    return [
      bold(['Transactions', String(totals.count)]),
      { rows: breakdownOf(report).map(([label, amount]) => [label.replace(/ \(.*/, ''), amount]) },
      'rule',
      bold(['TOTAL', formatMoney(totals.total)]),
      { rows: [['Avg Basket', formatMoney(averageSale(totals))]] },
      'rule',
      { heading: 'By Payment Method' },
      { rows: methods.map((method) => [methodLabel(method), formatMoney(method.total)]) },
    ]
  },
  // Names are cut to 18 characters here, before htmlPart escapes them, so the cut can't fall
  // inside an entity.
  products: ({ products }) => [
    { heading: 'Product Sales (Top to Bottom)' },
    bold(['Product', 'Qty', 'Total']),
    {
      rows: products.map(({ name, quantity, revenue }) => [
        (name ?? 'Unknown').slice(0, 18),
        formatQuantity(quantity),
        formatMoney(revenue),
      ]),
    },
    'rule',
    bold(
      ['Total Items', formatQuantity(products.reduce((sum, { quantity }) => sum + quantity, 0))],
      ['Total Revenue', formatMoney(sumOf(products.map(({ revenue }) => revenue)))],
    ),
  ],
  // Both sums are taken from the staff rows and not from the report's totals, so they agree with
  // the lines above them.
  staff: ({ staff }) => [
    { heading: 'Staff Performance' },
    bold(['Staff', 'Tx', 'Total']),
    {
      rows: staff.map(({ name, count, total }) => [
        (name ?? 'Unknown').slice(0, 16),
        String(count),
        formatMoney(total),
      ]),
    },
    'rule',
    bold(
      ['Total Tx', String(sumOf(staff.map(({ count }) => count)))],
      ['Total Sales', formatMoney(sumOf(staff.map(({ total }) => total)))],
    ),
  ],
}

/** For the roll of a receipt printer. */
export function reportSlip({ kind, period, branchName, report }: ReportInput): Slip {
  const { title } = REPORTS[kind]
  // Built once for both forms, so they carry the same time of printing.
  const head = [title.toUpperCase(), period, `Printed: ${format(onShopClock(), 'dd/MM/yyyy HH:mm')}`]
  const foot = ['End of Report', 'Tillora']
  const parts = CONTENTS[kind](report)
  // A printer keeps its alignment until told otherwise. ALIGN_LEFT therefore has to come before
  // the first rule and the rows, and ALIGN_CENTER before the foot.
  return {
    jobName: `Tillora ${title}`,
    commands: [
      slipTitle(printerText(branchName || 'TILLORA')),
      ...head.map(slipLine),
      ESC_POS.ALIGN_LEFT,
      rule('='),
      ...parts.map(printedPart),
      rule('='),
      ESC_POS.ALIGN_CENTER,
      ...foot.map(slipLine),
      SLIP_END,
    ].join(''),
    html: slipPage(
      title,
      [
        `<h1>${escapeHtml(branchName || 'TILLORA')}</h1><div class="centre small">${htmlLines(...head)}</div>`,
        htmlRule,
        ...parts.map(htmlPart),
        htmlRule,
        `<div class="centre small">${htmlLines(...foot)}</div>`,
      ].join(''),
    ),
  }
}

/**
 * Holds "R123456.78", ten characters, with one to spare. padStart doesn't cut, so a longer amount
 * stays whole and pushes the figure before it to the left.
 */
const AMOUNT_WIDTH = 11

/** The name gives way where a line is too short: the figures stay whole, each below the one before. */
function printedRow([name, ...figures]: Row): string {
  // Padding the later figures is what lines up the first one: "1.25" and "R123456.78" become 4 + 1
  // + 11 = 16 characters, and the last 12 are the same width in each row. Padding the first as
  // well would just take room from the name.
  const columns = figures.map((figure, at) => (at === 0 ? figure : figure.padStart(AMOUNT_WIDTH)))
  return `${padRow(printerText(name), columns.join(' '), getReceiptWidth())}\n`
}

function printedPart(part: Part): string {
  // The string has to be dealt with first, since the "in" test below throws on anything that isn't
  // an object.
  if (part === 'rule') return rule()
  if ('heading' in part) return ESC_POS.BOLD_ON + slipLine(part.heading) + ESC_POS.BOLD_OFF
  const rows = part.rows.map(printedRow).join('')
  // Bold is a state of the printer too and must be switched off again, or the parts that follow
  // would be bold.
  return part.isBold ? ESC_POS.BOLD_ON + rows + ESC_POS.BOLD_OFF : rows
}

/**
 * Runs of spaces collapse in HTML, so each figure gets a span of its own instead of being padded.
 */
function htmlPart(part: Part): string {
  if (part === 'rule') return htmlRule
  if ('heading' in part) return `<b>${escapeHtml(part.heading)}</b>`
  const rows = part.rows.map(([name, ...figures]) => {
    const cells = figures.map((figure) => `<span class="figure">${escapeHtml(figure)}</span>`)
    return `<div class="row"><span>${escapeHtml(name)}</span><span>${cells.join(' ')}</span></div>`
  })
  return part.isBold ? `<b>${rows.join('')}</b>` : rows.join('')
}
