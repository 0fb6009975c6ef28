import { answerInTime, isLineHanging } from '@/core/connectivity/patience'
import { askAtTill } from '@/device/terminalProxy'
import { downloadReceiptAsText, printReceipt } from '@/printing/receipts/printReceipt'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'
import { isWaitingHere, readOnDevice } from './deviceSales'
import type { FoundSale } from './findSales'
import { fromBackend, type StoredSale, storedReceipt } from './storedReceipt'

/** For a sale that this device doesn't know, somebody has to wait. */
const ANSWER_LIMIT_MS = 8000

export type ListedSale = Pick<FoundSale, 'id' | 'payment_status'>

/** A sale with its lines: as the backend has it, or this device while nobody answers. Null where neither knows it. */
export async function readStoredSale(branchId: string, sale: ListedSale): Promise<StoredSale | null> {
  const known = () => readOnDevice(branchId, sale.id)
  if (isWaitingHere(sale) || !navigator.onLine) return known()
  async function ask() {
    const options = { timeoutMs: ANSWER_LIMIT_MS }
    return fromBackend(await askAtTill('read_sale', branchId, { saleId: sale.id }, options))
  }
  if (isLineHanging()) return (await known()) ?? ask()
  const asking = ask()
  try {
    return await answerInTime(asking)
  } catch (error) {
    console.warn('[documents] sale taken from this device:', error)
    return (await known()) ?? asking
  }
}

/** Prints the receipt once more. The cashier hears how it went. */
export async function reprintInvoice(till: Till, sale: FoundSale): Promise<void> {
  const { place } = till.read()
  try {
    const stored = await readStoredSale(place.session!.branch_id!, sale)
    if (!stored?.items.length) {
      notify.error('No items found for this invoice')
      return
    }
    const receipt = storedReceipt(place, stored)
    try {
      await printReceipt(receipt)
      notify.success(`Receipt ${receipt.orderNumber ?? receipt.receiptNumber} reprinted`)
    } catch (error) {
      console.warn('[documents] receipt not printed:', error)
      downloadReceiptAsText(receipt)
      notify('Receipt downloaded (printer not available)')
    }
  } catch (error) {
    console.error('Reprint error:', error)
    notify.error('Failed to reprint receipt')
  }
}

/** The same from the list of documents, which shows what it prints. */
export async function reprintDocument(till: Till, sale: ListedSale): Promise<void> {
  const { place } = till.read()
  try {
    const stored = await readStoredSale(place.session!.branch_id!, sale)
    if (stored) await printReceipt(storedReceipt(place, stored))
    else notify.error('Sale not found in local cache')
  } catch (error) {
    console.error('[recall] reprint error', error)
    notify.error('Print failed', { description: failureText(error) })
  }
}
