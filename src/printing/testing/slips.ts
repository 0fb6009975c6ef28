/*
 * Builds each kind of slip from the sample data and appends its pictures to the page under a
 * heading, one for each paper width. The width travels through the saved terminal settings, which
 * are changed before each build and put back at the end. The module starts this as soon as it
 * loads, and also hangs printReceipt, setActivePrinter and the sample receipt on window.
 */
import { readTerminalSettings, saveTerminalSettings } from '@/device/settings/terminalSettings'
import { setActivePrinter } from '../activePrinter'
import { buildEscposLogoRaster } from '../escpos/escposRaster'
import { slipPicture } from '../paper/slipPicture'
import { printReceipt } from '../receipts/printReceipt'
import { generateReceiptCommands } from '../receipts/receiptCommands'
import { buildPayoutSlipCommands } from '../slips/payoutSlip'
import { buildVoucherSlipCommands } from '../slips/voucherSlip'
import { buildWalletSlipCommands } from '../slips/walletSlip'
import { FULL_RECEIPT, PAYOUT, VOUCHER, WALLET_PAYMENT } from './samples'

/*
 * Shows every slip as it leaves a printer, at all widths: /src/printing/testing/slips.html of the development server.
 */

const SLIPS: Record<string, () => string> = {
  // Every entry is a function, because the commands have to be built anew after each change of the
  // saved width; a ready string would be fixed at the width that held on loading.
  Receipt: () => generateReceiptCommands(FULL_RECEIPT),
  'Credit note': () =>
    generateReceiptCommands({
      ...FULL_RECEIPT,
      isRefund: true,
      originalOrderNumber: 'ORD-261231-0101',
      refundReason: 'Wrong milk',
    }),
  'Proforma bill': () =>
    generateReceiptCommands({
      ...FULL_RECEIPT,
      isProforma: true,
      tableNumber: '7',
      paymentMethod: undefined,
    }),
  'Sale on account': () => generateReceiptCommands({ ...FULL_RECEIPT, paymentMethod: 'account' }),
  'Pay-out': () => buildPayoutSlipCommands(PAYOUT),
  'Refund voucher': () => buildVoucherSlipCommands(VOUCHER),
  'Remainder voucher': () => buildVoucherSlipCommands({ ...VOUCHER, kind: 'remainder' }),
  'Wallet payment': () => buildWalletSlipCommands(WALLET_PAYMENT),
}

async function showAll(): Promise<void> {
  const logo = await buildEscposLogoRaster(FULL_RECEIPT.logoUrl)
  // Remembered before the loop overwrites it, since these are the settings that the rest of the
  // app reads on this device.
  const { receiptWidth } = readTerminalSettings()
  for (const [name, build] of Object.entries(SLIPS)) {
    const pictures = [32, 42, 48].map((width) => {
      // Must come before build(), which is given no width of its own; slipPicture gets the same
      // number, so that the text and the paper match.
      saveTerminalSettings({ receiptWidth: width })
      return slipPicture((name === 'Receipt' ? logo : '') + build(), width)
    })
    document.body.insertAdjacentHTML('beforeend', `<h2>${name}</h2>${pictures.join('')}`)
  }
  saveTerminalSettings({ receiptWidth })
}

declare global {
  interface Window {
    /** For measuring and for browser tests. */
    printing?: object
  }
}

// Set before the pictures are begun, so a browser test needn't wait for them.
window.printing = { printReceipt, setActivePrinter, receipt: FULL_RECEIPT }
void showAll()
