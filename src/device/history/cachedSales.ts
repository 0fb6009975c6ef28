import { safeTradingDate, type TradingDate } from '@/shared/tradingDay'
import { backendNow } from '../backendClock'
import type { ActionReply } from '../terminalProxy'

/** What a branch has sold and what moved in its drawers, as the backend sends it. */
export type SalesHistory = ActionReply<'pull_sales_delta'>

type SaleRow = SalesHistory['sales'][number]

/** A sale of the branch as this device remembers it. One that still waits here has the status "queued". */
export interface CachedSale extends SaleRow {
  /** As the backend has filed it; until then the day of its payment. */
  trading_date: TradingDate
}

/** The lines of a sale, kept beside it: a cash-up reads all sales and few of their lines. */
export interface CachedSaleItems {
  sale_id: string
  items: Record<string, unknown>[]
}

export type CachedPaymentLeg = SalesHistory['paymentLegs'][number]

/** Paid, and not taken back: known to the backend, or still waiting here. */
export const countsAsSold = ({ payment_status }: { payment_status?: string | null }): boolean =>
  payment_status === 'completed' || payment_status === 'queued'

/** Voided while it waited on a till. What was paid for it was not given back. */
export const isDiscarded = ({ payment_status, offline_sync_status }: CachedSale): boolean =>
  payment_status === 'voided' && offline_sync_status === 'discarded'

export type SaleToCache = Partial<SaleRow> & Pick<SaleRow, 'id' | 'branch_id'>

export function toCachedSaleRow(sale: SaleToCache): CachedSale {
  const created_at = sale.created_at || backendNow().toISOString()
  return {
    id: sale.id,
    branch_id: sale.branch_id,
    terminal_id: sale.terminal_id || null,
    order_number: sale.order_number || null,
    invoice_number: sale.invoice_number || null,
    total_amount: Number(sale.total_amount ?? 0),
    subtotal: Number(sale.subtotal ?? 0),
    tax_amount: Number(sale.tax_amount ?? 0),
    payment_method: sale.payment_method || null,
    payment_status: sale.payment_status ?? 'completed',
    created_at,
    updated_at: sale.updated_at ?? created_at,
    table_number: sale.table_number || null,
    customer_name: sale.customer_name || null,
    user_id: sale.user_id || null,
    waiter_id: sale.waiter_id || null,
    discount_amount: Number(sale.discount_amount ?? 0),
    tip_amount: Number(sale.tip_amount ?? 0),
    loyalty_points_earned: Number(sale.loyalty_points_earned ?? 0),
    loyalty_points_redeemed: Number(sale.loyalty_points_redeemed ?? 0),
    loyalty_discount_amount: Number(sale.loyalty_discount_amount ?? 0),
    client_sale_id: sale.client_sale_id || null,
    effective_trading_date: sale.effective_trading_date?.slice(0, 10) || null,
    is_historical_capture: Boolean(sale.is_historical_capture),
    offline_sync_status: sale.offline_sync_status || null,
    cash_session_id: sale.cash_session_id || null,
    trading_date:
      (sale.trading_date ?? sale.effective_trading_date)?.slice(0, 10) || safeTradingDate(created_at),
  }
}
