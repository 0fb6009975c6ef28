import type { SaleItem } from '../sync-terminal-data/sales/syncSale'
import type { World } from './company'
import type { Product } from './goods'
import { cents } from './money'

/** A line of a bill; what comes back has an amount below zero. */
export interface Line {
  product: Product
  quantity: number
  amount: number
}

export const lineOf = (product: Product, quantity: number): Line => ({
  product,
  quantity,
  amount: cents(product.retail_incl * quantity),
})

export const totalOf = (lines: Line[]) => cents(lines.reduce((sum, { amount }) => sum + amount, 0))

/** Of prices that hold 15 % VAT. The robot reckons by itself, or it would repeat the mistakes that it looks for. */
export const vatOf = (lines: Line[]) =>
  cents((totalOf(lines.filter(({ product }) => product.vat_type === 'standard')) * 15) / 115)

interface Payment {
  method: 'cash' | 'card'
  session: string | null
  refundIds?: string[]
  tip?: number
}

/** A paid sale as the till sends it. */
export function saleItem(
  { branchId, terminalId, managerId }: Pick<World, 'branchId' | 'terminalId' | 'managerId'>,
  lines: Line[],
  { method, session, refundIds, tip = 0 }: Payment,
): SaleItem {
  const client_sale_id = `pos_${crypto.randomUUID()}`
  const total = totalOf(lines)
  const vat = vatOf(lines)
  return {
    client_sale_id,
    sale: {
      client_sale_id,
      branch_id: branchId,
      terminal_id: terminalId,
      user_id: managerId,
      cash_session_id: session,
      order_number: `ROBOT-${client_sale_id.slice(-4)}`,
      order_status: 'pending',
      payment_status: 'completed',
      payment_method: method,
      subtotal: cents(total - vat),
      tax_amount: vat,
      total_amount: total,
      tip_amount: tip,
    },
    sale_items: lines.map(({ product, quantity, amount }) => ({
      id: crypto.randomUUID(),
      product_id: product.id,
      product_name: product.name,
      quantity,
      unit_price: cents(amount / quantity),
      subtotal: amount,
    })),
    order_items: [],
    pos_payments: [{ id: crypto.randomUUID(), payment_method: method, amount: total }],
    discount: null,
    tip: tip ? { id: crypto.randomUUID(), branch_id: branchId, waiter_id: managerId, tip_amount: tip } : null,
    stock_unit_ids: [],
    quote_ids: [],
    open_sale_id: null,
    ...(refundIds && { refund_ids: refundIds }),
  }
}

/** Rings it up, and gives the sale's id and those of its lines. */
export async function sell(world: World, lines: Line[], payment: Payment) {
  const item = saleItem(world, lines, payment)
  const { saleId, warning } = await world.atTill('sync_sale', { item })
  return { saleId, warning, lineIds: item.sale_items.map(({ id }) => id), item }
}

/** Takes one piece of a line back and pays it out in cash. */
export async function giveBack(
  world: World,
  sale: { saleId: string; lineId: string; product: Product },
  session: string,
) {
  const refund = await world.visitor.call<{ refundId: string; totalAmount: number }>('process-pos-refund', {
    refundId: crypto.randomUUID(),
    branchId: world.branchId,
    originalSaleId: sale.saleId,
    reason: 'Quality issue',
    tender: 'cash',
    lines: [{ saleItemId: sale.lineId, quantity: 1 }],
    activeWaiterId: world.managerId,
    terminalAuth: world.till,
  })
  const back = { product: sale.product, quantity: 1, amount: -refund.totalAmount }
  const paid = await sell(world, [back], { method: 'cash', session, refundIds: [refund.refundId] })
  return { ...refund, paidSaleId: paid.saleId }
}
