/*
 * Prints the slip that is signed when an online order is collected. One record is built into two
 * forms, printer commands and an HTML page, and printSlip gets both. The customer rows, the
 * payment row and the amounts come from shared helpers, so the forms agree in them; the rest is
 * laid out in each builder, and a change there has to be made twice.
 */
import { escapeHtml } from '@/shared/html'
import { formatQuantity } from '../escpos/lines'
import { printSlip } from './printSlip'
import {
  htmlLines,
  htmlRows,
  htmlRule,
  large,
  rule,
  SLIP_END,
  type SlipRow,
  slipDate,
  slipLine,
  slipPage,
  slipPair,
  slipRows,
  slipTitle,
} from './slipParts'

export interface CollectionSlipData {
  orderNumber: string
  storeName?: string | null
  branchName?: string | null
  fulfilmentType?: string | null
  /**
   * Chooses between two marks: the large PAID ONLINE line, or the payment method in the row "Paid
   * at POS".
   */
  paidOnline: boolean
  customerName?: string | null
  customerPhone?: string | null
  collectedAt: Date
  items: readonly { name: string; quantity: number; lineTotal: number }[]
  total: number
  currency?: string | null
  paymentMethod?: string | null
  /** Who takes the goods along, and signs for them. */
  signedByName: string
}

/** Proof that an online order left the shop in good order, signed by whoever came for it. */
export function printCollectionSlip(data: CollectionSlipData): Promise<void> {
  return printSlip({
    commands: buildCollectionSlipCommands(data),
    html: buildCollectionSlipHtml(data),
    jobName: `Collection slip ${data.orderNumber}`,
  })
}

/**
 * A missing or empty currency counts as rand: 12.5 becomes "R 12.50", and with USD it becomes "USD
 * 12.50".
 */
const amountIn = ({ currency }: CollectionSlipData, amount: number) =>
  `${!currency || currency === 'ZAR' ? 'R' : currency} ${amount.toFixed(2)}`

const detailsOf = (data: CollectionSlipData): SlipRow[] => [
  ['Customer', data.customerName],
  ['Phone', data.customerPhone],
  ['Collected', slipDate(data.collectedAt)],
]

/**
 * For an order paid online the method is replaced by null, even if the record carries one.
 */
const paidAt = ({ paidOnline, paymentMethod }: CollectionSlipData): SlipRow[] => [
  ['Paid at POS', paidOnline ? null : paymentMethod],
]

const RECEIVED = 'Received in good order by:'
const THANKS = 'Thank you — please keep this slip for your records.'

/**
 * The printer obeys the parts in the order in which they are joined. ESC a 0 after the heading
 * therefore sets left alignment for the lines that come after it, and moving it would shift them.
 * A part that doesn't apply is an empty string and leaves no blank line.
 */
export function buildCollectionSlipCommands(data: CollectionSlipData): string {
  return [
    slipTitle('COLLECTION SLIP'),
    slipLine(data.storeName ?? 'Tillora'),
    slipLine(data.branchName),
    rule(),
    large(slipLine(data.orderNumber)),
    slipLine(data.fulfilmentType ?? 'ONLINE ORDER'),
    data.paidOnline ? large(slipLine('*** PAID ONLINE ***')) : '',
    '\x1ba\0',
    rule(),
    slipRows(detailsOf(data)),
    rule(),
    data.items
      .map(({ name, quantity, lineTotal }) =>
        slipPair(`${formatQuantity(quantity)} x ${name}`, amountIn(data, lineTotal)),
      )
      .join(''),
    rule(),
    large(slipPair('TOTAL', amountIn(data, data.total), 21)),
    slipRows(paidAt(data)),
    rule(),
    slipLine(RECEIVED),
    slipLine(data.signedByName),
    `\n\n${'_'.repeat(24)}\nSignature & date\n`,
    rule(),
    slipLine(THANKS),
    SLIP_END,
  ].join('')
}

/**
 * The order number goes straight into the markup, so it is escaped here. An item's quantity and
 * name are first put together and then escaped as one text.
 */
export function buildCollectionSlipHtml(data: CollectionSlipData): string {
  return slipPage(
    `Collection slip ${data.orderNumber}`,
    [
      '<h1>COLLECTION SLIP</h1>',
      `<div class="centre">${htmlLines(data.storeName ?? 'Tillora', data.branchName)}`,
      htmlRule,
      `<b class="large">${escapeHtml(data.orderNumber)}</b>`,
      htmlLines(data.fulfilmentType ?? 'ONLINE ORDER'),
      data.paidOnline ? '<b class="large">PAID ONLINE</b>' : '',
      '</div>',
      htmlRule,
      htmlRows(detailsOf(data)),
      htmlRule,
      htmlRows(
        data.items.map(
          ({ name, quantity, lineTotal }): SlipRow => [
            escapeHtml(`${formatQuantity(quantity)} × ${name}`),
            amountIn(data, lineTotal),
          ],
        ),
      ),
      htmlRule,
      `<b>${htmlRows([['TOTAL', amountIn(data, data.total)]])}</b>`,
      htmlRows(paidAt(data)),
      htmlRule,
      htmlLines(RECEIVED, data.signedByName),
      '<div class="signature"></div>',
      htmlLines('Signature & date'),
      htmlRule,
      `<div class="centre small">${htmlLines(THANKS)}</div>`,
    ].join(''),
  )
}
