import { clockTime } from '@/shared/clockTime'
import { roundCents } from '@/shared/money'
import { readEachSaleOfWindow } from '@/terminal/cashup/cashUpWindow'
import type { Drawer } from '@/terminal/cashup/drawer'
import { normaliseTenderMethod } from '@/terminal/cashup/expectedTenders'
import { getSalesItemsForCashUpWindow, type SoldItem } from '@/terminal/cashup/soldItems'

interface Tally {
  count: number
  total: number
}

export interface SoldProduct {
  name: string
  quantity: number
  revenue: number
}

/** What one till has sold in its shift, until the time at which the drawer was read. */
export interface ShiftReport {
  drawer: Drawer
  /** By how each sale was paid; what several people paid in several ways is split. */
  methods: Record<'cash' | 'card' | 'split' | 'other', Tally>
  refunds: Tally
  /** Receipts that sell something: averages go by them, and not by those that only give money back. */
  orders: number
  products: SoldProduct[]
  hours: (Tally & { hour: string })[]
}

interface ShiftSale {
  created_at: string
  payment_method?: string | null
  total: number
  tip: number
  waiterId: string | null
}

const windowOf = ({ shift, countedAt }: Drawer) =>
  [shift.branchId, shift.openedAt, countedAt, null, shift.terminalId] as const

export async function readShiftSales(drawer: Drawer): Promise<ShiftSale[]> {
  const { copies, waiting } = await readEachSaleOfWindow(...windowOf(drawer))
  const queued = waiting.map(({ sale, created_at }) => ({
    ...sale,
    created_at: sale.created_at ?? created_at,
  }))
  return [...copies, ...queued].map((sale) => ({
    created_at: sale.created_at,
    payment_method: sale.payment_method,
    total: Number(sale.total_amount ?? 0),
    tip: Number(sale.tip_amount ?? 0),
    waiterId: sale.waiter_id ?? null,
  }))
}

export async function readShiftReport(drawer: Drawer): Promise<ShiftReport> {
  const sales = await readShiftSales(drawer)
  const lines = await getSalesItemsForCashUpWindow(...windowOf(drawer))
  const credits = lines.filter(({ items }) => items.every(({ subtotal }) => subtotal <= 0)).length
  return {
    drawer,
    methods: countMethods(sales),
    orders: drawer.txCount - credits,
    hours: hoursOf(sales),
    ...soldAndReturned(lines),
  }
}

const nothing = (): Tally => ({ count: 0, total: 0 })

function add(tally: Tally, amount: number): void {
  tally.count++
  tally.total = roundCents(tally.total + amount)
}

export function countMethods(sales: readonly ShiftSale[]): ShiftReport['methods'] {
  const methods = { cash: nothing(), card: nothing(), split: nothing(), other: nothing() }
  for (const { payment_method, total } of sales) {
    const bucket = normaliseTenderMethod(payment_method) ?? 'split'
    add(methods[bucket === 'cash' || bucket === 'card' || bucket === 'split' ? bucket : 'other'], total)
  }
  return methods
}

function hoursOf(sales: readonly ShiftSale[]): ShiftReport['hours'] {
  const hours = new Map<string, Tally>()
  // In the order of the shift, which may go on after midnight.
  for (const { created_at, total } of sales.toSorted(
    (a, b) => Date.parse(a.created_at) - Date.parse(b.created_at),
  )) {
    const hour = `${clockTime(created_at).slice(0, 2)}:00`
    const tally = hours.get(hour) ?? nothing()
    hours.set(hour, tally)
    add(tally, total)
  }
  return [...hours].map(([hour, tally]) => ({ hour, ...tally }))
}

/** Goods that came back stand below zero on the sale that paid them out. */
function soldAndReturned(sales: readonly { items: SoldItem[] }[]): Pick<ShiftReport, 'refunds' | 'products'> {
  const refunds = nothing()
  const products = new Map<string, SoldProduct>()
  for (const { items } of sales) {
    const returned = items.filter(({ subtotal }) => subtotal < 0)
    if (returned.length > 0) add(refunds, -returned.reduce((sum, { subtotal }) => sum + subtotal, 0))
    for (const { product_id, product_name, quantity, subtotal } of items) {
      if (subtotal < 0) continue
      const key = product_id ?? product_name
      const product = products.get(key) ?? { name: product_name, quantity: 0, revenue: 0 }
      products.set(key, product)
      product.quantity += quantity
      product.revenue = roundCents(product.revenue + subtotal)
    }
  }
  return { refunds, products: [...products.values()].sort((a, b) => b.revenue - a.revenue) }
}
