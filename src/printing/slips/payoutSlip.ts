/*
 * Prints the slip for cash taken out of the drawer, with room for two signatures. The same record
 * becomes printer commands and an HTML page, which go to printSlip together. Both take their
 * detail rows, signature titles and short reference from the same place, so a new row or signature
 * shows up in either form.
 */
import { escapeHtml } from '@/shared/html'
import { ESC_POS } from '../escpos/commands'
import { printSlip } from './printSlip'
import {
  htmlAmount,
  htmlLines,
  htmlRows,
  htmlRule,
  rule,
  SLIP_END,
  type SlipRow,
  slipAmount,
  slipDate,
  slipLine,
  slipPage,
  slipRows,
  slipTitle,
} from './slipParts'

export interface PayoutSlipData {
  businessName: string
  branchName?: string | null
  terminalName?: string | null
  cashier?: string | null
  kind: 'petty' | 'supplier' | 'banking'
  amount: number
  reason: string
  reference?: string | null
  pettyAccountName?: string | null
  supplierName?: string | null
  bankingDestination?: string | null
  bagNumber?: string | null
  payoutId?: string | null
  date: Date
}

/** Cash that left the drawer, to be signed by who took it out and who allowed it. */
export function printPayoutSlip(data: PayoutSlipData): Promise<void> {
  return printSlip({
    commands: buildPayoutSlipCommands(data),
    html: buildPayoutSlipHtml(data),
    jobName: 'Tillora Pay-out Slip',
  })
}

/**
 * The kind decides which optional fields count. For 'banking' the destination and bag number go
 * in, while a petty account or supplier is replaced by null even if the record holds one. The
 * order here is the order on the slip.
 */
function detailsOf(data: PayoutSlipData): SlipRow[] {
  const { kind } = data
  return [
    ['Date', slipDate(data.date)],
    ['Terminal', data.terminalName],
    ['Cashier', data.cashier],
    ['Kind', kind.toUpperCase()],
    ['Petty A/C', kind === 'petty' ? data.pettyAccountName : null],
    ['Supplier', kind === 'supplier' ? data.supplierName : null],
    ['Destination', kind === 'banking' ? data.bankingDestination : null],
    ['Bag #', kind === 'banking' ? data.bagNumber : null],
    ['Reference', data.reference],
  ]
}

const SIGNATURES = ['Cashier signature:', 'Authorised by:']
/**
 * A missing or empty id is handed back as it is, so the builders can leave the line out. The id
 * "3f2a9c10-77b1" gives "Ref: 3f2a9c10".
 */
const shortId = ({ payoutId }: PayoutSlipData) => payoutId && `Ref: ${payoutId.slice(0, 8)}`

/**
 * The blank line before the reference is tied to it, so both are left out together.
 */
export function buildPayoutSlipCommands(data: PayoutSlipData): string {
  const reference = slipLine(shortId(data))
  return [
    slipTitle('PAY FROM DRAWER'),
    slipLine(data.businessName.toUpperCase()),
    slipLine(data.branchName),
    ESC_POS.ALIGN_LEFT,
    rule('='),
    slipRows(detailsOf(data)),
    rule(),
    'REASON:\n',
    slipLine(data.reason),
    rule(),
    slipAmount(data.amount),
    rule('='),
    ESC_POS.ALIGN_CENTER,
    SIGNATURES.map((title) => `${title}\n\n${'_'.repeat(24)}\n`).join('\n'),
    reference && `\n${reference}`,
    SLIP_END,
  ].join('')
}

/**
 * Keeps the business name as it is written, where the command slip puts it in capitals.
 */
export function buildPayoutSlipHtml(data: PayoutSlipData): string {
  const reference = shortId(data)
  return slipPage(
    'Pay-out Slip',
    [
      '<h1>PAY FROM DRAWER</h1>',
      `<div class="centre">${htmlLines(data.businessName, data.branchName)}</div>`,
      htmlRule,
      htmlRows(detailsOf(data)),
      htmlRule,
      `<b>REASON:</b><div class="long">${escapeHtml(data.reason)}</div>`,
      htmlRule,
      htmlAmount(data.amount),
      htmlRule,
      ...SIGNATURES.map((title) => `<div>${title}</div><div class="signature"></div>`),
      reference ? `<div class="centre small">${escapeHtml(reference)}</div>` : '',
    ].join(''),
  )
}
