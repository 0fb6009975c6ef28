import { backendClient } from '@/core/backendClient'
import { type CsvCell, toCsv } from '@/shared/csv'
import { sastDateString, sastTimeString } from '@/shared/tradingDay'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { ReportScope } from '../report/report'

export type SaleKind = 'all' | 'invoices' | 'credits' | 'tips'

interface Wanted extends Pick<ReportScope, 'from' | 'to'> {
  branchIds: readonly string[]
  /** Whose sales; empty for everybody's. */
  person: string
  kind?: SaleKind
}

/** The receipts that reports count, one by one. */
export const salesOf =
  ({ from, to, branchIds, person, kind }: Wanted) =>
  () => {
    let query = backendClient
      .from('sales')
      .select(
        `id, branch_id, order_number, created_at, order_type, payment_method, payment_status, subtotal, discount_amount,
         loyalty_discount_amount, tax_amount, tip_amount, total_amount, table_number, customer_name, notes,
         offline_sync_status, is_sandbox, branch:branches(name), cashier:profiles!user_id(full_name),
         waiter:profiles!waiter_id(full_name), payments:pos_payments(payment_method, amount),
         items:sale_items(product_name, quantity, unit_price, subtotal),
         refunds!paid_sale_id(refund_number, reason, original:sales!original_sale_id(order_number))`,
      )
      .in('branch_id', branchIds)
      .gte('trading_date', from)
      .lte('trading_date', to)
      .eq('payment_status', 'completed')
      .eq('order_status', 'completed')
      .eq('is_historical', false)
    // Test sales show where a store is looked at by itself.
    if (branchIds.length > 1) query = query.eq('is_sandbox', false)
    if (person) query = query.or(`waiter_id.eq.${person},and(waiter_id.is.null,user_id.eq.${person})`)
    if (kind === 'invoices') return query.gte('total_amount', 0)
    if (kind === 'credits') return query.lt('total_amount', 0)
    return kind === 'tips' ? query.neq('tip_amount', 0) : query
  }

/** What each waiter was given with these receipts. */
export const tipsOf =
  ({ from, to, branchIds, person }: Omit<Wanted, 'kind'>) =>
  () => {
    let query = backendClient
      .from('waiter_tips')
      .select(
        `id, sale_id, created_at, tip_amount, tip_type, is_pooled, waiter:profiles!waiter_id(full_name),
         sale:sales!inner(order_number)`,
      )
      .in('branch_id', branchIds)
      // A tip is never older than its sale, and this is what the index knows.
      .gte('created_at', `${from}T00:00:00+02:00`)
      .gte('sale.trading_date', from)
      .lte('sale.trading_date', to)
      .eq('sale.payment_status', 'completed')
      .eq('sale.order_status', 'completed')
      .eq('sale.is_historical', false)
    if (branchIds.length > 1) query = query.eq('sale.is_sandbox', false)
    return person ? query.eq('waiter_id', person) : query
  }

export type ListedTip = RowOf<ReturnType<typeof tipsOf>>

export const tipDescriptionOf = ({ tip_type, is_pooled }: Pick<ListedTip, 'tip_type' | 'is_pooled'>) =>
  `Tip (${tip_type || 'cash'})${is_pooled ? ' — Pooled' : ''}`

export type ListedSale = RowOf<ReturnType<typeof salesOf>>

export const referenceOf = ({ id, order_number }: { id: string; order_number: string | null }) =>
  order_number || id.slice(0, 8)

/** Whoever served the customer; else whoever stood at the till. */
export const sellerOf = ({ waiter, cashier }: Pick<ListedSale, 'waiter' | 'cashier'>) =>
  waiter?.full_name || cashier?.full_name || '—'

export const discountOf = (sale: Pick<ListedSale, 'discount_amount' | 'loyalty_discount_amount'>) =>
  Number(sale.discount_amount) + Number(sale.loyalty_discount_amount)

const CARDS = ['card', 'credit_card', 'debit_card']

/** How much of a sale was paid in cash, by card and otherwise: a split one by its payments. */
export function tendersOf({ payment_method, total_amount, payments }: ListedSale) {
  const isSplit = payment_method?.toLowerCase() === 'split'
  const parts = isSplit ? payments : [{ payment_method, amount: total_amount }]
  const sum = (methods: readonly string[]) =>
    parts
      .filter((part) => methods.includes(part.payment_method?.toLowerCase() ?? ''))
      .reduce((total, { amount }) => total + Number(amount), 0)
  const cash = sum(['cash'])
  const card = sum(CARDS)
  return { cash, card, other: Number(total_amount) - cash - card }
}

/** How a sale is marked that was rung up without a line. Its slip may name another number. */
export function offlineMark({
  offline_sync_status,
  notes,
}: Pick<ListedSale, 'offline_sync_status' | 'notes'>) {
  const reference = notes?.match(/offline ref:\s*(\S+)/i)?.[1]
  if (reference) return `Captured offline • original ref: ${reference}`
  return offline_sync_status ? 'Captured offline and later synced' : null
}

export const isCredit = ({ total_amount }: Pick<ListedSale, 'total_amount'>) => Number(total_amount) < 0

export function descriptionOf(sale: ListedSale): string {
  if (!isCredit(sale)) return `${sale.order_type || 'Sale'} — ${sale.payment_method || 'N/A'}`
  const [refund] = sale.refunds
  const original = refund?.original?.order_number
  return `Credit Note — ${refund?.reason || 'No reason'}${original ? ` (Ref: ${original})` : ''}`
}

const HEADER =
  'Date,Type,Reference,Description,Subtotal,Discount,Tax,Tip,Total,Status,Cashier,Waiter,Table,Customer,Notes'
const QUOTED = ['Description', 'Notes']

/** Each receipt with its lines below it. Other programs read it, so its amounts are plain. */
export function journalCsv(sales: readonly ListedSale[]): string {
  const plain = (value: number) => Number(value).toFixed(2)
  const lines = sales.flatMap((sale): CsvCell[][] => [
    [
      `${sastDateString(sale.created_at)} ${sastTimeString(sale.created_at)}`,
      isCredit(sale) ? 'refund' : 'invoice',
      referenceOf(sale),
      descriptionOf(sale),
      plain(sale.subtotal),
      plain(discountOf(sale)),
      plain(sale.tax_amount),
      plain(sale.tip_amount),
      plain(sale.total_amount),
      'completed',
      sale.cashier?.full_name,
      sale.waiter?.full_name,
      sale.table_number,
      sale.customer_name,
      sale.notes,
    ],
    ...sale.items.map((item): CsvCell[] => [
      '',
      'line_item',
      '',
      `  ${item.product_name ?? 'Unknown'}`,
      ...['', '', '', ''],
      plain(item.subtotal),
      ...['', '', '', '', ''],
      `Qty: ${item.quantity} × R${plain(item.unit_price)}`,
    ]),
  ])
  return journalFile(lines)
}

/** The same file with each tip as a record of its own. */
export const tipsCsv = (tips: readonly ListedTip[]): string =>
  journalFile(
    tips.map((tip): CsvCell[] => {
      const amount = Number(tip.tip_amount).toFixed(2)
      return [
        `${sastDateString(tip.created_at)} ${sastTimeString(tip.created_at)}`,
        'tip',
        referenceOf({ id: tip.id, order_number: tip.sale.order_number }),
        tipDescriptionOf(tip),
        ...['0.00', '0.00', '0.00'],
        ...[amount, amount],
        'recorded',
        ...[tip.waiter?.full_name, tip.waiter?.full_name],
        ...['', '', ''],
      ]
    }),
  )

function journalFile(lines: readonly (readonly CsvCell[])[]): string {
  const names = HEADER.split(',')
  const quotes = names.map((name) => QUOTED.includes(name))
  const format = { byteOrderMark: false, lineEnd: '\n' } as const
  return [toCsv([names], format), toCsv(lines, { ...format, quotes })].join('\n')
}
