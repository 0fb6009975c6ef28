import { backendClient } from '@/core/backendClient'
import { addDays, type TradingDate } from '@/shared/tradingDay'

export interface Sold {
  total: number
  count: number
}

export interface StoreSales extends Sold {
  id: string
  name: string
  code: string
  /** Out of 100. Null where nobody has measured it, or where only managers may know. */
  health: number | null
  risk: string | null
}

export interface CompanySales {
  branches: StoreSales[]
  days: (Sold & { date: TradingDate })[]
  /** How many sales of each. */
  order_types: Record<string, number>
  /** The same days of the period before, a day that goes on up to the same hour. */
  before: Sold
}

export async function readCompanySales(
  tenantId: string,
  from: TradingDate,
  to: TradingDate,
  periodDays: number,
): Promise<CompanySales> {
  const { data } = await backendClient
    .rpc('company_sales', { _customer_id: tenantId, _from: from, _to: to, _days: periodDays })
    .throwOnError()
  return data as unknown as CompanySales
}

const add = (one: Sold, other: Sold | undefined): Sold => ({
  total: one.total + (other?.total ?? 0),
  count: one.count + (other?.count ?? 0),
})

/** Today, which is read again and again, with the days before it. */
export function joinSales(today: CompanySales, earlier: CompanySales): CompanySales {
  const storesBefore = new Map(earlier.branches.map((store) => [store.id, store]))
  const order_types = { ...earlier.order_types }
  for (const [type, count] of Object.entries(today.order_types)) {
    order_types[type] = (order_types[type] ?? 0) + count
  }
  return {
    branches: today.branches.map((store) => ({ ...store, ...add(store, storesBefore.get(store.id)) })),
    days: [...earlier.days, ...today.days],
    order_types,
    before: add(today.before, earlier.before),
  }
}

export const sumOf = (sold: readonly Sold[]): Sold => sold.reduce<Sold>(add, { total: 0, count: 0 })

export const averageOf = ({ total, count }: Sold): number => (count === 0 ? 0 : total / count)

/** A day on which nothing was sold is a day too: without it the line would run on from its neighbours. */
export function eachDay(days: CompanySales['days'], until: TradingDate, periodDays: number) {
  const sold = new Map(days.map((day) => [day.date, day]))
  return Array.from({ length: periodDays }, (_, place) => {
    const date = addDays(until, place + 1 - periodDays)
    return sold.get(date) ?? { date, total: 0, count: 0 }
  })
}
