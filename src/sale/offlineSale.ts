import { newId } from '@/shared/ids'
import { unsentLines } from './cart/cart'
import { productIdOf } from './cart/cartLine'
import { type KitchenTicket, kitchenTicket } from './kitchenTicket'
import { type LoyaltyAward, loyaltyAward } from './loyaltyAward'
import { buyerOf, type ReceiptBuyer, type ReceiptItem, receiptItems } from './receiptData'
import type { SaleItemRow, SaleSyncPayload } from './saleRows'
import type { SaleSnapshot } from './saleSnapshot'

/**
 * A sale as it waits on the device. The queue adds its own fields and keeps these as they are. A record may be
 * read by a later version than wrote it, after weeks in a drawer: whoever takes one from the store passes it
 * through `readOfflineSale`, and a field that changes its meaning raises the format.
 */
export interface OfflineSaleRecord extends SaleSyncPayload {
  format: typeof FORMAT
  /** For printing the receipt again. */
  receipt_items: ReceiptItem[]
  receipt_buyer?: ReceiptBuyer
  loyalty: LoyaltyAward | null
  /** Set once the receipt has been printed. */
  receipt: { printed: true; printed_at: string } | null
  /** Null when the kitchen knows of every line. */
  kitchen_ticket: KitchenTicket | null
}

/** 1 has ids on its rows. Records without a format are older. */
const FORMAT = 1

interface QueuedSaleDetails {
  /** Given by the till; the backend gives the sale another one. Null until the till knows that it has to. */
  orderNumber: string | null
  queuedAt: Date
}

export function offlineSaleRecord(
  rows: SaleSyncPayload,
  snapshot: SaleSnapshot,
  { orderNumber, queuedAt }: QueuedSaleDetails,
): OfflineSaleRecord {
  const unsent = unsentLines(snapshot.cart)
  const ticket = kitchenTicket(
    {
      branchId: snapshot.session.branch_id,
      saleId: snapshot.clientSaleId,
      orderNumber,
      tableNumber: snapshot.selectedTable?.table_number,
      orderType: snapshot.orderType,
      waiterName: snapshot.activeWaiter?.full_name,
      sentAt: queuedAt,
    },
    unsent,
  )
  return {
    ...rows,
    format: FORMAT,
    sale: { ...rows.sale, order_number: orderNumber, created_at: queuedAt.toISOString() },
    receipt_items: receiptItems(snapshot.cart),
    receipt_buyer: buyerOf(snapshot.selectedPatron),
    loyalty: loyaltyAward(snapshot, orderNumber),
    receipt: null,
    kitchen_ticket:
      unsent.length > 0
        ? {
            ...ticket,
            // One ticket a sale, however often it is queued.
            client_ticket_id: `ticket_${snapshot.clientSaleId}`,
            client_sale_id: snapshot.clientSaleId,
            status: 'queued',
          }
        : null,
  }
}

/**
 * Brings a stored sale to today's form, and leaves everything else in the record alone. Ids that it has to make
 * are new each time, so the caller stores what it gets before it sends any of it.
 */
export function readOfflineSale<Stored extends object>(stored: Stored): Stored & OfflineSaleRecord {
  const record = stored as Stored & OfflineSaleRecord
  if (record.format >= FORMAT) return record
  const { sale } = record
  const withId = <Row extends object>(row: Row) => ({ id: newId(), ...row })
  // Only split payments had rows of their own.
  const whole = { payment_method: sale.payment_method, amount: sale.total_amount ?? 0, tendered: null }
  const payments: Omit<OfflineSaleRecord['pos_payments'][number], 'id'>[] = record.pos_payments?.length
    ? record.pos_payments
    : [whole]
  return {
    ...record,
    format: FORMAT,
    client_sale_id: record.client_sale_id ?? sale.client_sale_id,
    sale: { ...sale, order_status: 'pending' },
    sale_items: namedItems(record).map((item) => ({
      ...withId(item),
      ...(item.modifiers && { modifiers: item.modifiers.map(withId) }),
    })),
    order_items: (record.order_items ?? []).map((row) =>
      withId({ ...row, product_id: productIdOf(row.product_id) }),
    ),
    pos_payments: payments.map(withId),
    discount: record.discount ? withId(record.discount) : null,
    tip: record.tip ? withId(record.tip) : null,
    stock_unit_ids: record.stock_unit_ids ?? [],
    quote_ids: record.quote_ids ?? [],
    open_sale_id: record.open_sale_id ?? null,
    receipt_items: record.receipt_items ?? [],
    loyalty: record.loyalty ?? null,
    receipt: record.receipt ?? null,
    kitchen_ticket: record.kitchen_ticket ?? null,
  }
}

/** Quoted texts were stored as products that don't exist, which no table takes; the receipt has their names. */
function namedItems({ sale_items: items = [], receipt_items: receipt = [] }: Partial<OfflineSaleRecord>) {
  let line = 0
  return items.map((item): SaleItemRow => {
    const isComboChoice = item.combo_id && item.product_id !== item.combo_id
    const name = isComboChoice ? null : receipt[line++]?.name
    return {
      ...item,
      product_id: productIdOf(item.product_id),
      product_name: item.product_name ?? name ?? null,
    }
  })
}
