/*
 * Builds the strings that slips are joined from, as printer commands for thermal paper and as HTML
 * for the browser. Order matters on paper: a mode that one piece switches on holds for the pieces
 * after it until something switches it off, and slipTitle leaves the paper centred. SLIP_END
 * closes a paper slip, while slipPage wraps a finished body in a document with the styles that the
 * HTML pieces name.
 */
import { format } from 'date-fns'
import { onShopClock } from '@/shared/clockTime'
import { escapeHtml } from '@/shared/html'
import { ESC_POS } from '../escpos/commands'
import { breakLines, formatReceiptMoney, receiptPair, receiptRule, slipStart } from '../escpos/lines'
import { printerText } from '../escpos/text'

/*
 * What the till's own slips have in common, on thermal paper and as a page.
 */

/** A label and its value; a row without a value isn't printed. */
export type SlipRow = readonly [label: string, value: string | null | undefined]

export const slipDate = (date: Date): string => format(onShopClock(date), 'dd MMM yyyy HH:mm')
export const slipDay = (date: Date): string => format(onShopClock(date), 'dd MMM yyyy')

/** Amounts stand in large print, close to their label. */
const AMOUNT_COLUMNS = 21

export const rule = (character = '-') => `${receiptRule(character)}\n`

/**
 * An absent or empty text gives no line at all, not a blank one, so callers can pass optional
 * fields directly.
 */
export const slipLine = (text: string | null | undefined) =>
  text ? `${breakLines(printerText(text))}\n` : ''

export const slipPair = (left: string, right: string, width?: number) =>
  `${receiptPair(left, printerText(right), width)}\n`

export const slipRows = (rows: readonly SlipRow[]) =>
  rows.map(([label, value]) => (value ? slipPair(label, value) : '')).join('')

export const large = (text: string) =>
  ESC_POS.BOLD_ON + ESC_POS.DOUBLE_HEIGHT_ON + text + ESC_POS.DOUBLE_HEIGHT_OFF + ESC_POS.BOLD_OFF

export const slipTitle = (title: string) => slipStart() + ESC_POS.ALIGN_CENTER + large(`${title}\n`)

/**
 * Double height leaves the width of letters alone, so the 21 columns are ordinary ones.
 */
export const slipAmount = (amount: number) =>
  large(slipPair('AMOUNT', formatReceiptMoney(amount), AMOUNT_COLUMNS))

export const SLIP_END = ESC_POS.FEED_LINES(3) + ESC_POS.CUT_PAPER_FEED

export const htmlRule = '<hr>'

/**
 * Only values are escaped. Labels go in as they are and must be fixed text.
 */
export const htmlRows = (rows: readonly SlipRow[]) =>
  rows
    .filter(([, value]) => value)
    .map(([label, value]) => `<div class="row"><span>${label}</span><span>${escapeHtml(value)}</span></div>`)
    .join('')

export const htmlAmount = (amount: number) => `<b>${htmlRows([['AMOUNT', formatReceiptMoney(amount)]])}</b>`

export const htmlLines = (...lines: (string | null | undefined)[]) =>
  lines
    .filter(Boolean)
    .map((line) => `<div>${escapeHtml(line)}</div>`)
    .join('')

/**
 * The body is inserted as markup, so callers escape their data first. 72 mm of body and two
 * margins of 4 mm fill the 80 mm paper.
 */
export function slipPage(title: string, body: string): string {
  return `<!doctype html><html><head><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>
@page { size: 80mm auto; margin: 0 }
body { width: 72mm; margin: 4mm; font: 12px monospace }
h1 { margin: 0; font-size: 16px; text-align: center }
hr { border: 0; border-top: 1px dashed; margin: 6px 0 }
.centre { text-align: center }
.row { display: flex; justify-content: space-between; gap: 8px }
.row span:last-child { text-align: right; overflow-wrap: anywhere }
.long { overflow-wrap: anywhere; white-space: pre-wrap }
.small { font-size: 10px }
.large { display: block; margin: 6px 0; font-size: 20px }
.signature { margin: 28px 0 10px; border-bottom: 1px solid }
</style></head><body>${body}</body></html>`
}
