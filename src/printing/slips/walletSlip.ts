/*
 * Prints the proof that a sale was paid from an app wallet, with the same facts laid out once for
 * the receipt printer and once as a page. Both layouts take their rows from saleOf and memberOf,
 * so a row added there appears on paper and page alike. printSlip gets both and uses the page only
 * when the printer fails on a terminal that has a print dialog.
 */
import { escapeHtml } from '@/shared/html'
import { ESC_POS } from '../escpos/commands'
import { formatReceiptMoney } from '../escpos/lines'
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
  slipPair,
  slipRows,
  slipTitle,
} from './slipParts'

/**
 * Optional fields that are null, absent or empty drop out together with their label; only the
 * member's name has a substitute.
 */
export interface WalletApprovalSlipData {
  businessName: string
  branchName?: string | null
  terminalName?: string | null
  cashier?: string | null
  memberName?: string | null
  memberPhone?: string | null
  amount: number
  balanceAfter: number
  authorizationId: string
  transactionId?: string | null
  orderNumber?: string | null
  receiptNumber?: string | null
  date: Date
  copy: 'CUSTOMER COPY' | 'MERCHANT COPY'
}

/** Says that a sale was paid from the member's wallet. One copy for each call. */
export function printWalletApprovalSlip(data: WalletApprovalSlipData): Promise<void> {
  // The page is a finished string here, built before printing starts, because nothing in it has to
  // be loaded first.
  return printSlip({
    commands: buildWalletSlipCommands(data),
    html: buildWalletSlipHtml(data),
    jobName: `Tillora Wallet Approval (${data.copy})`,
  })
}

const saleOf = (data: WalletApprovalSlipData): SlipRow[] => [
  ['Date', slipDate(data.date)],
  ['Terminal', data.terminalName],
  ['Cashier', data.cashier],
  ['Order', data.orderNumber],
  ['Receipt', data.receiptNumber],
]

/**
 * The name is a parameter because paper takes a shortened one and the page takes it whole.
 */
const memberOf = (data: WalletApprovalSlipData, name: string): SlipRow[] => [
  ['Member', name],
  ['Mobile', data.memberPhone],
  ['Tender', 'APP WALLET'],
]

/**
 * An empty name counts as missing too, hence || and not ??.
 */
const nameOf = ({ memberName }: WalletApprovalSlipData) => memberName || 'App member'
/**
 * A name of 26 letters loses its last 6 on paper.
 */
const MEMBER_COLUMNS = 20
const FOR_MERCHANT = 'Retain for next-day reconciliation'

/**
 * The title switches centring on, and it lasts through the business, branch and copy lines until
 * ALIGN_LEFT. The closing text has to switch it on again.
 */
export function buildWalletSlipCommands(data: WalletApprovalSlipData): string {
  return [
    slipTitle('APP WALLET PAYMENT\nAPPROVED'),
    slipLine(data.businessName.toUpperCase()),
    slipLine(data.branchName),
    slipLine(data.copy),
    ESC_POS.ALIGN_LEFT,
    rule('='),
    slipRows(saleOf(data)),
    rule(),
    slipRows(memberOf(data, nameOf(data).slice(0, MEMBER_COLUMNS))),
    rule(),
    slipAmount(data.amount),
    slipPair('Wallet balance after', formatReceiptMoney(data.balanceAfter)),
    rule(),
    `AUTH / TRACE:\n${slipLine(data.authorizationId)}`,
    data.transactionId ? `LEDGER TXN:\n${slipLine(data.transactionId)}` : '',
    rule('='),
    ESC_POS.ALIGN_CENTER,
    'NO SIGNATURE REQUIRED\nFunds deducted from the customer\napp wallet balance.\n',
    data.copy === 'MERCHANT COPY' ? `\n${slipLine(FOR_MERCHANT)}` : '',
    SLIP_END,
  ].join('')
}

export function buildWalletSlipHtml(data: WalletApprovalSlipData): string {
  // Ids stand below their heading and may break anywhere, since they can be longer than a row has
  // room for.
  const trace = (title: string, id: string) =>
    `<b>${title}</b><div class="small long">${escapeHtml(id)}</div>`
  return slipPage(
    'App Wallet Approval',
    [
      '<h1>APP WALLET PAYMENT</h1><h1>APPROVED</h1>',
      `<div class="centre">${htmlLines(data.businessName, data.branchName)}<b>${data.copy}</b></div>`,
      htmlRule,
      htmlRows(saleOf(data)),
      htmlRule,
      htmlRows(memberOf(data, nameOf(data))),
      htmlRule,
      htmlAmount(data.amount),
      htmlRows([['Wallet balance after', formatReceiptMoney(data.balanceAfter)]]),
      htmlRule,
      trace('AUTH / TRACE:', data.authorizationId),
      data.transactionId ? trace('LEDGER TXN:', data.transactionId) : '',
      htmlRule,
      '<div class="centre">NO SIGNATURE REQUIRED<br>Funds deducted from the customer app wallet balance.',
      data.copy === 'MERCHANT COPY' ? `<br><br>${FOR_MERCHANT}` : '',
      '</div>',
    ].join(''),
  )
}
