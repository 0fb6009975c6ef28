import { addDays } from 'date-fns'
import { escapeHtml } from '@/shared/html'
import { ESC_POS } from '../escpos/commands'
import { formatReceiptMoney, slipStart } from '../escpos/lines'
import { qrCode } from '../escpos/qrCode'
import { printSlip } from './printSlip'
import { htmlLines, htmlRule, large, rule, SLIP_END, slipDay, slipLine, slipPage } from './slipParts'

/** As the backend has it for a voucher that it makes today. */
const VALID_DAYS = 90

export interface VoucherSlipData {
  /** "remainder" for what another voucher had left. */
  kind: 'refund' | 'remainder'
  businessName: string
  branchName?: string | null
  phone?: string | null
  address?: string | null
  /** Money for whoever has it. */
  code: string
  amount: number
  customerName?: string | null
  date: Date
  /** When it isn't a new one. */
  expiresAt?: Date | null
}

/** The customer pays with it at his next visit. Whoever prints it tells him the code when this fails. */
export function printVoucherSlip(data: VoucherSlipData): Promise<void> {
  return printSlip({
    commands: buildVoucherSlipCommands(data),
    html: () => buildVoucherSlipHtml(data),
    jobName: 'Tillora Voucher',
  })
}

const TITLES = { refund: 'REFUND VOUCHER', remainder: 'REMAINDER VOUCHER' }

const issuerOf = ({ kind, businessName, branchName, phone, address }: VoucherSlipData) => [
  businessName,
  branchName,
  phone && (kind === 'refund' ? `Tel: ${phone}` : phone),
  address,
]

const detailsOf = ({ kind, customerName, date }: VoucherSlipData) =>
  kind === 'refund' ? [customerName && `Customer: ${customerName}`, `Date: ${slipDay(date)}`] : []

const termsOf = ({ kind, date, expiresAt }: VoucherSlipData) => [
  'Present this voucher on your',
  'next visit to redeem.',
  kind === 'refund' ? 'Scan QR code at till to redeem' : null,
  `Expires: ${slipDay(expiresAt ?? addDays(date, VALID_DAYS))}`,
  kind === 'remainder' ? 'Remainder from previous voucher' : null,
]

/** 16 letters, which is a whole code, fill the narrow paper. */
const largest = (text: string) =>
  ESC_POS.BOLD_ON + ESC_POS.DOUBLE_SIZE_ON + text + ESC_POS.DOUBLE_HEIGHT_OFF + ESC_POS.BOLD_OFF

/** 21 squares of 8 dots: 21 mm, which a camera reads too. */
const QR_DOTS = 8

export function buildVoucherSlipCommands(data: VoucherSlipData): string {
  const lines = (texts: readonly (string | null | undefined)[]) => texts.map(slipLine).join('')
  return [
    slipStart(),
    ESC_POS.ALIGN_CENTER,
    lines(issuerOf(data)),
    rule(),
    large(`${TITLES[data.kind]}\n`),
    rule(),
    largest(slipLine(data.code)),
    qrCode(data.code, QR_DOTS),
    lines(detailsOf(data)),
    largest(`${formatReceiptMoney(data.amount)}\n`),
    rule(),
    lines(termsOf(data)),
    SLIP_END,
  ].join('')
}

export async function buildVoucherSlipHtml(data: VoucherSlipData): Promise<string> {
  // Only pages need it: printers draw the code themselves.
  const { toString: drawQrCode } = await import('qrcode')
  const code = await drawQrCode(data.code, { type: 'svg', width: 120 })
  return slipPage(
    data.kind === 'refund' ? 'Refund Voucher' : 'Remainder Voucher',
    [
      `<div class="centre">${htmlLines(...issuerOf(data))}`,
      htmlRule,
      `<h1>${TITLES[data.kind]}</h1>`,
      htmlRule,
      `<b class="large">${escapeHtml(data.code)}</b>`,
      code,
      htmlLines(...detailsOf(data)),
      `<b class="large">${formatReceiptMoney(data.amount)}</b>`,
      htmlRule,
      htmlLines(...termsOf(data)),
      '</div>',
    ].join(''),
  )
}
