/*
 * Prints what the open sale comes to at this moment. It gathers the till's lines, totals and table
 * into one bill and hands it to the printer; when that fails, the same bill is downloaded as text.
 * The till is only read here, so the bill can be asked for again after more is ordered.
 */
import { backendNow } from '@/device/backendClock'
import { downloadReceiptAsText, printReceipt } from '@/printing/receipts/printReceipt'
import { addressOnReceipt } from '@/printing/receiptTemplate'
import { type ReceiptData, receiptItems } from '@/sale/receiptData'
import { timeDocumentNumber } from '@/shared/ids'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'

/** What the table owes so far. Nothing is written down: the sale goes on. */
export async function printProformaBill(till: Till): Promise<void> {
  const { receiptTemplate: template, branchData, session, vatRate } = till.read().place
  if (!template) {
    notify.error('Receipt template not configured')
    return
  }
  const totals = till.readTotals()
  // Built outside the try because the fallback needs it too. A discount of 0 becomes undefined, as
  // does a missing table.
  const bill: ReceiptData = {
    businessName: template.business_name || till.read().place.businessName,
    vatRate,
    items: receiptItems(till.cart.readCart().lines),
    subtotal: totals.subtotal,
    vatAmount: totals.taxAmount,
    discountAmount: totals.discountAmount || undefined,
    total: totals.total,
    receiptNumber: timeDocumentNumber('PRO'),
    date: backendNow(),
    tableNumber: till.read().sale.selectedTable?.table_number ?? undefined,
    isProforma: true,
  }
  try {
    // Address and logo go to the printer alone; the text download gets the plain bill.
    await printReceipt({
      ...bill,
      ...addressOnReceipt(template, branchData, session?.branch_id),
      logoUrl: (template.show_logo && template.logo_url) || undefined,
    })
    notify.success('Proforma bill printed')
  } catch (error) {
    console.warn('[POS] bill not printed:', error)
    downloadReceiptAsText(bill)
    notify.info('Proforma downloaded (printer not available)')
  }
}
