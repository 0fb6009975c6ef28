import type { ActionReply } from '@/device/terminalProxy'
import type { ReceiptBuyer, ReceiptData, ReceiptItem } from '@/sale/receiptData'
import { businessOf, shortNumber } from '../completion/saleReceipt'
import type { PlaceSlice } from '../till/till'

type ReadSale = ActionReply<'read_sale'>

/** What a receipt needs of a sale that is over, whether the backend has it or this device alone. */
export interface StoredSale {
  sale: Pick<ReadSale['sale'], 'id' | 'created_at'> &
    Partial<
      Pick<
        ReadSale['sale'],
        | 'order_number'
        | 'invoice_number'
        | 'subtotal'
        | 'tax_amount'
        | 'discount_amount'
        | 'loyalty_discount_amount'
        | 'tip_amount'
        | 'total_amount'
        | 'payment_method'
        | 'table_number'
        | 'effective_trading_date'
        | 'payment_status'
      >
    >
  items: ReceiptItem[]
  buyer?: ReceiptBuyer
  /** The first refund that it paid out, which makes it a credit note. */
  refund?: { order_number: string | null; reason: string | null }
}

/** As `read_sale` answers it. What was chosen for a combo stands on its line, without a price of its own. */
export const fromBackend = ({ sale, lines, paidRefunds, buyer }: ReadSale): StoredSale => ({
  sale,
  buyer: buyer ?? undefined,
  refund: paidRefunds[0],
  items: lines
    .filter(({ part_of }) => !part_of)
    .map(({ name, quantity, unit_price, subtotal, barcode }) => ({
      // As the till that took it back has called it.
      name: subtotal < 0 ? `REFUND: ${name}` : name,
      quantity,
      unitPrice: unit_price,
      subtotal,
      barcode: barcode ?? undefined,
    })),
})

export const storedReceipt = (place: PlaceSlice, stored: StoredSale): ReceiptData =>
  receiptCopy(businessOf(place), stored)

/** The same receipt once more. It is marked as a copy, and opens no drawer. */
export function receiptCopy(
  business: ReturnType<typeof businessOf>,
  { sale, items, buyer, refund }: StoredSale,
): ReceiptData {
  const { effective_trading_date: capturedFor } = sale
  return {
    ...business,
    items,
    buyer,
    subtotal: sale.subtotal ?? 0,
    vatAmount: sale.tax_amount ?? 0,
    discountAmount: sale.discount_amount || undefined,
    tipAmount: sale.tip_amount || undefined,
    total: sale.total_amount ?? 0,
    receiptNumber: sale.invoice_number || sale.order_number || shortNumber(sale.id),
    orderNumber: sale.order_number ?? undefined,
    tableNumber: sale.table_number ?? undefined,
    // Noon, so that no time zone makes another day of it.
    date: new Date(capturedFor ? `${capturedFor.slice(0, 10)}T12:00:00+02:00` : sale.created_at),
    paymentMethod: sale.payment_method ?? undefined,
    ...(refund && {
      isRefund: true,
      originalOrderNumber: refund.order_number ?? undefined,
      refundReason: refund.reason ?? undefined,
    }),
    isDrawerOpen: true,
    copyLabel: sale.payment_status === 'voided' ? 'COPY OF A VOIDED SALE' : 'COPY',
  }
}
