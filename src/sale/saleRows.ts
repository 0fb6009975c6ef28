import type { Insert } from '@/core/writes'
import { newId } from '@/shared/ids'
import { unsentLines } from './cart/cart'
import { type CartLine, type CartLineModifier, isRefundLine, packSize, productOf } from './cart/cartLine'
import { lineAmount } from './cart/totals'
import { kitchenText } from './kitchenTicket'
import { customerName, type PaidOrder, paidOrder } from './openOrder'
import type { SaleSnapshot } from './saleSnapshot'
import { amountDue, type Tender } from './tender'

/*
 * The rows of a sale, built once and sent as they are, at once or from the queue. Each row has its id from here on: an
 * attempt without an answer may have landed, and the next one must not write them again.
 */

/** A row that has its id, and gets its sale when the backend has given the sale one. */
type RowOfSale<
  Table extends 'sale_items' | 'order_items' | 'order_discounts' | 'pos_payments' | 'waiter_tips',
> = Omit<Insert<Table>, 'sale_id'> & { id: string }

export type SaleHeader = Insert<'sales'> & { branch_id: string; client_sale_id: string }
/** The kitchen's part of an open order or a web order names its line: another till may have sent that since. */
export type KitchenRow = RowOfSale<'order_items'> & { line?: string; woo_order_id?: string }
export type SaleItemModifier = CartLineModifier & { id: string }
export type SaleItemRow = RowOfSale<'sale_items'> & { modifiers?: SaleItemModifier[] }

/** Everything that the backend must hold before the sale counts as arrived. */
export interface SaleSyncPayload {
  client_sale_id: string
  /** Always pending: stock, points and ledger follow the completion, which comes last and finds all rows. */
  sale: SaleHeader
  sale_items: SaleItemRow[]
  /** What the kitchen has not been told of yet. */
  order_items: KitchenRow[]
  pos_payments: RowOfSale<'pos_payments'>[]
  discount: RowOfSale<'order_discounts'> | null
  tip: RowOfSale<'waiter_tips'> | null
  /** Serialised units that leave with the sale, to be marked as sold with it. */
  stock_unit_ids: string[]
  /** Quotes that this sale settles. */
  quote_ids: string[]
  /** Held orders that it bills. Missing in sales of an earlier release, as the next two. */
  held_order_ids?: string[]
  /** Orders of the web shop that it rings up. Missing in sales of an earlier release. */
  woo_order_ids?: string[]
  /** Refunds that it pays out, in goods or money. */
  refund_ids?: string[]
  /** What was taken off refund vouchers for it. */
  redemption_ids?: string[]
  /** The open order that this sale completes, instead of being a new row. */
  open_sale_id: string | null
  /** What the till knew of it. Missing in sales of an earlier release. */
  open_order?: PaidOrder | null
}

/** A past day that is being entered now. */
export interface HistoricalCapture {
  client_session_id: string
  effective_trading_date: string
  activated_by: string | null
  reason: string
}

export interface SaleToRecord {
  snapshot: SaleSnapshot
  tender: Tender
  userId: string | null
  orderNumber: string | null
  invoiceNumber?: string | null
  isSandbox: boolean
  capture?: HistoricalCapture | null
}

export function buildSaleRows(sale: SaleToRecord): SaleSyncPayload {
  const { snapshot, tender, userId } = sale
  const { cart, totals, activeWaiter, session, openOrder } = snapshot
  const unsent = unsentLines(cart)
  const sold = cart.filter((line) => !isRefundLine(line))
  return {
    client_sale_id: snapshot.clientSaleId,
    sale: saleHeader(sale),
    sale_items: saleItems(cart),
    order_items: kitchenRows(unsent).map((row, at) => {
      const { key: line, wooOrderId } = unsent[at]!
      return {
        ...row,
        ...((openOrder || wooOrderId) && { line }),
        ...(wooOrderId && { woo_order_id: wooOrderId }),
      }
    }),
    pos_payments: tender.parts.map(({ method, amount, tendered, tip }) => ({
      id: newId(),
      payment_method: method,
      amount,
      tendered: tendered ?? null,
      tip_amount: tip ?? null,
    })),
    discount:
      totals.discountAmount > 0
        ? {
            id: newId(),
            discount_type: 'fixed',
            discount_value: totals.discountAmount,
            reason: snapshot.discountReason ?? 'POS discount',
            applied_by: userId,
          }
        : null,
    tip:
      tender.tipAmount > 0 && activeWaiter
        ? {
            id: newId(),
            waiter_id: activeWaiter.id,
            branch_id: session.branch_id,
            tip_amount: tender.tipAmount,
            tip_type: tender.method === 'card' ? 'card' : 'cash',
            is_pooled: false,
          }
        : null,
    stock_unit_ids: [...new Set(sold.flatMap((line) => line.selectedUnitIds ?? []))],
    quote_ids: [...new Set(sold.flatMap((line) => line.quoteId ?? []))],
    held_order_ids: [...new Set(sold.flatMap((line) => line.heldOrderId ?? []))],
    woo_order_ids: [...new Set(sold.flatMap((line) => line.wooOrderId ?? []))],
    refund_ids: [...new Set(cart.flatMap(({ refund }) => refund?.id ?? []))],
    redemption_ids: snapshot.voucher ? [snapshot.voucher.redemptionId] : [],
    open_sale_id: openOrder?.id ?? null,
    open_order: openOrder ? paidOrder(cart, openOrder) : null,
  }
}

function saleHeader(sale: SaleToRecord): SaleHeader {
  const { snapshot, tender, capture } = sale
  const { totals, session, selectedTable, selectedPatron } = snapshot
  return {
    client_sale_id: snapshot.clientSaleId,
    branch_id: session.branch_id,
    terminal_id: session.terminal_id,
    user_id: sale.userId,
    waiter_id: snapshot.activeWaiter?.id ?? null,
    cash_session_id: snapshot.cashSessionId ?? null,
    order_number: sale.orderNumber,
    invoice_number: sale.invoiceNumber ?? null,
    order_type: snapshot.orderType,
    order_status: 'pending',
    table_id: selectedTable?.id ?? null,
    table_number: selectedTable?.table_number ?? null,
    patron_id: selectedPatron?.id ?? null,
    customer_name: customerName(selectedPatron, snapshot.openOrder),
    subtotal: totals.subtotal,
    tax_amount: totals.taxAmount,
    discount_amount: totals.discountAmount,
    loyalty_discount_amount: totals.loyaltyDiscount,
    tip_amount: tender.tipAmount,
    total_amount: amountDue(totals),
    payment_method: tender.method,
    payment_status: 'completed',
    is_sandbox: sale.isSandbox,
    ...(capture && {
      is_historical_capture: true,
      // The capture's own id is this device's; the backend's session row has another.
      hdc_session_id: null,
      hdc_activated_by: capture.activated_by,
      hdc_reason: `${capture.reason || 'Historical Day Capture'} [${capture.client_session_id}]`,
      effective_trading_date: capture.effective_trading_date,
    }),
  }
}

/** One row a line, in single units also where packs are sold, and one at no price for each choice of a combo. */
export function saleItems(lines: readonly CartLine[]): SaleItemRow[] {
  return lines.flatMap((line) => {
    const pack = packSize(line)
    const own: SaleItemRow = {
      id: newId(),
      product_id: productOf(line),
      combo_id: line.comboId ?? null,
      product_name: line.refundedName ?? line.name,
      quantity: Number((line.quantity * pack).toFixed(6)),
      unit_price: line.price / pack,
      subtotal: lineAmount(line),
      ...(line.modifiers?.length && {
        modifiers: line.modifiers.map((modifier) => ({ ...modifier, id: newId() })),
      }),
    }
    const choices = line.comboId ? (line.comboSelections ?? []) : []
    return [
      own,
      ...choices.map((choice) => ({
        id: newId(),
        product_id: choice.productId,
        combo_id: line.comboId,
        product_name: choice.productName ?? null,
        quantity: line.quantity,
        unit_price: 0,
        subtotal: 0,
      })),
    ]
  })
}

/** What the kitchen makes, in the units that were ordered. */
export function kitchenRows(lines: readonly CartLine[]): RowOfSale<'order_items'>[] {
  return lines.map((line) => ({
    id: newId(),
    product_id: productOf(line),
    quantity: line.quantity,
    unit_price: line.price,
    subtotal: lineAmount(line),
    status: 'pending',
    kitchen_station_id: line.kitchenStationId ?? null,
    notes: kitchenText(line),
  }))
}
