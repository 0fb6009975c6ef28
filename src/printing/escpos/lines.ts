import { readTerminalSettings } from '@/device/settings/terminalSettings'
import { onShopClock } from '@/shared/clockTime'
import { formatMoney } from '@/shared/money'
import { ESC_POS } from './commands'

/*
 * The lines of everything that prints in letters of one width. Slips put two texts on a line in different ways, and
 * people know each of them by its look.
 */

const RECEIPT_WIDTHS = [32, 42, 48]

/** Characters in a line of this terminal's printer. */
export function getReceiptWidth(): number {
  const width = Number(readTerminalSettings().receiptWidth)
  return RECEIPT_WIDTHS.includes(width) ? width : 42
}

export const RECEIPT_LEFT_MARGIN_DOTS = 30

/**
 * How every slip begins. A character is 12 dots wide: 32 of them fill the 384 dots of the narrow paper and 48 the 576
 * of the wide one, so that a margin would push the end of each line into the next.
 */
export function slipStart(width = getReceiptWidth()): string {
  const margin = width === 42 ? RECEIPT_LEFT_MARGIN_DOTS : 0
  return ESC_POS.INIT + ESC_POS.LEFT_MARGIN(margin) + ESC_POS.CODE_PAGE_LATIN
}

export const receiptRule = (character = '-', width = getReceiptWidth()): string => character.repeat(width)

/** Cuts nothing: a pair that is too long goes on in the next line. */
export function padReceiptPair(left: string, right: string, width = getReceiptWidth()): string {
  return left + ' '.repeat(Math.max(1, width - left.length - right.length)) + right
}

/** Cuts the label where a line is too short: amounts and counts stay whole. */
export function padRow(left: string, right: string, width: number): string {
  return padReceiptPair(left.slice(0, Math.max(1, width - right.length - 1)), right, width)
}

/** Columns of a receipt that prints as a page. */
export const RECEIPT_COLUMNS = 32

export const collapseWhitespace = (value: unknown): string =>
  String(value ?? '')
    .replace(/\s+/g, ' ')
    .trim()

export const truncateReceiptText = (text: unknown, width = RECEIPT_COLUMNS): string =>
  collapseWhitespace(text).slice(0, width)

/** Breaks between words, and inside a word only when a line can't hold it. */
export function wrapReceiptText(text: unknown, width = RECEIPT_COLUMNS): string[] {
  const lines: string[] = []
  let line = ''
  for (const word of collapseWhitespace(text).split(' ')) {
    const longer = line ? `${line} ${word}` : word
    if (longer.length <= width) {
      line = longer
      continue
    }
    if (line) lines.push(line)
    line = word
    if (word.length > width) {
      for (let at = 0; at < word.length; at += width) lines.push(word.slice(at, at + width))
      line = ''
    }
  }
  return line ? [...lines, line] : lines
}

/** A pair that is too long for its line goes on below, so that no amount and no word is torn in two. */
export function receiptPair(left: string, right: string, width = getReceiptWidth()): string {
  if (left.length + right.length < width) return padReceiptPair(left, right, width)
  const lines = wrapReceiptText(right, width)
  return [left, ...(lines.length === 1 ? [right.trim().padStart(width)] : lines)].join('\n')
}

/** Keeps the lines of a text, and breaks those between words that a printer would break anywhere. */
export const breakLines = (text: string, width = getReceiptWidth()): string =>
  text.replace(/[^\n]+/g, (line) => (line.length > width ? wrapReceiptText(line, width).join('\n') : line))

export function centreReceiptText(text: unknown, width = RECEIPT_COLUMNS): string {
  const line = truncateReceiptText(text, width)
  return ' '.repeat(Math.floor((width - line.length) / 2)) + line
}

/** Always one line: what is on the right is worth more than what is on the left. */
export function twoColumnReceiptLine(left: unknown, right: unknown, width = RECEIPT_COLUMNS): string {
  const end = collapseWhitespace(right)
  const start = collapseWhitespace(left)
  if (!end) return start.slice(0, width)
  if (!start) return end.slice(0, width).padStart(width)
  const gap = width - start.length - end.length
  if (gap >= 1) return start + ' '.repeat(gap) + end
  const shortened = start.slice(0, Math.max(1, width - end.length - 1))
  return `${shortened} ${end.slice(0, width - shortened.length - 1)}`
}

export const formatReceiptMoney = (amount: number): string => formatMoney(amount, { prefix: 'R ' })

/** "2" or "1.5": sums of weights would show what a computer loses on the way. */
export const formatQuantity = (quantity: number): string => String(Number(quantity.toFixed(3)))

/** As the clock in the shop says it: 05/03/2025 14:07. */
export function formatReceiptDate(at: Date): string {
  const date = onShopClock(at)
  const [day, month, hours, minutes] = [
    date.getDate(),
    date.getMonth() + 1,
    date.getHours(),
    date.getMinutes(),
  ].map((part) => String(part).padStart(2, '0'))
  return `${day}/${month}/${String(date.getFullYear()).padStart(4, '0')} ${hours}:${minutes}`
}

/** "ORD-240501-0042" is called out as "0042". */
export const lastNumberSegment = (number: string): string => number.split('-').at(-1)!

/** What stands large on a page: "A-12345" becomes "2345". */
export function shortOrderNumber(number: string): string {
  const parts = number.split('-')
  const last = parts.at(-1)!
  if (parts.length >= 3) return last
  return last.length > 4 ? last.slice(-4) : number
}

/** Lets a member recognise the name, and nobody else read it: "M*m*e* *a*e". */
export const maskAlternateCharacters = (text: string): string =>
  text.replace(/./gs, (character, at: number) => (at % 2 && character !== ' ' ? '*' : character))
