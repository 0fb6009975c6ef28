import { getClientKind, isAndroidTerminal } from '@/core/shell/platform'
import { canNativePrint } from '@/core/shell/printBridge'
import { ESC_POS } from '@/printing/escpos/commands'
import { formatReceiptMoney } from '@/printing/escpos/lines'
import { qrCode } from '@/printing/escpos/qrCode'
import { reachOf } from '@/printing/printer'
import { chooseReceiptPrinter, type ReceiptPrinter } from '@/printing/receiptPrinter'
import {
  large,
  rule,
  SLIP_END,
  slipDate,
  slipLine,
  slipPair,
  slipRows,
  slipTitle,
} from '@/printing/slips/slipParts'
import { type PrintKind, sendToPrinter } from '@/printing/transports/sendToPrinter'
import { lineAmount, type SaleTotals } from '@/sale/cart/totals'
import { clockTime } from '@/shared/clockTime'
import { type KioskVoucher, wishesOf } from './kioskOrder'

export interface VoucherToPay {
  voucher: KioskVoucher
  branchId: string
  branchName: string
  terminalCode: string
  customerName: string
  /** "TAKE-AWAY" */
  type: string
  totals: SaleTotals
  madeAt: Date
}

/** A till that scans it knows the order at once. Its readers go by these names. */
export const voucherContent = ({ voucher, branchId }: Pick<VoucherToPay, 'voucher' | 'branchId'>): string =>
  JSON.stringify({ t: 'kv', h: voucher.id, c: voucher.code, b: branchId })

/**
 * No print dialog on a public device, for it opens the device's files, and no printer that wants a signature: the key for
 * those stays with the staff's terminals.
 */
const VOUCHER: PrintKind = {
  what: 'voucher',
  order: ['network', 'windows'],
  android: { timeoutMs: 8000, noPrinter: 'No receipt printer is assigned to this kiosk.' },
  network: { timeoutMs: 8000 },
  windows: { timeoutMs: 8000 },
  qz: { notRunning: '', noPrinter: '' },
}

/** The kiosk's receipt printer, if it can reach one by itself. */
export function voucherPrinter(
  printers: readonly ReceiptPrinter[],
  terminalId: string,
): ReceiptPrinter | undefined {
  const printer = chooseReceiptPrinter(printers, terminalId, getClientKind())
  if (!printer) return undefined
  const { connection, ipAddress, systemName } = reachOf(printer)
  // Browsers let no page that came encrypted open the plain connections that printers speak.
  const mayConnect = globalThis.location?.protocol !== 'https:'
  const isReached =
    isAndroidTerminal() ||
    (connection === 'network_ip' && ipAddress !== null && mayConnect) ||
    (systemName !== null && canNativePrint())
  return isReached ? printer : undefined
}

export async function printKioskVoucher(printer: ReceiptPrinter, data: VoucherToPay): Promise<void> {
  await sendToPrinter(printer, { commands: voucherCommands(data), jobName: 'Tillora Kiosk Voucher' }, VOUCHER)
}

/** Some 45 squares of 5 dots fit the narrow paper. */
const QR_DOTS = 5

function voucherCommands(data: VoucherToPay): string {
  const { voucher, totals, madeAt } = data
  return [
    slipTitle(data.branchName.toUpperCase()),
    slipLine('Self-Service Kiosk Voucher'),
    slipLine(`${data.terminalCode} · ${slipDate(madeAt)}`),
    rule(),
    large(slipLine(voucher.code.split('').join(' '))),
    qrCode(voucherContent(data), QR_DOTS),
    large('PAY AT COUNTER\n'),
    slipLine('Order goes to kitchen only after payment'),
    slipLine(`Voucher valid until ${clockTime(voucher.expiresAt)}`),
    ESC_POS.ALIGN_LEFT,
    rule(),
    slipRows([
      ['Customer:', data.customerName],
      ['Type:', data.type],
    ]),
    rule(),
    ...voucher.lines.map(
      (line) =>
        slipPair(`${line.quantity}× ${line.name}`, formatReceiptMoney(lineAmount(line))) +
        slipLine(wishesOf(line)),
    ),
    rule(),
    totals.vatRate ? slipPair('Subtotal (excl)', formatReceiptMoney(totals.subtotal)) : '',
    totals.vatRate ? slipPair(`VAT ${totals.vatRate}%`, formatReceiptMoney(totals.taxAmount)) : '',
    large(slipPair('TOTAL DUE', formatReceiptMoney(totals.total))),
    SLIP_END,
  ].join('')
}
