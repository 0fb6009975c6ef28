/*
 * Reads a branch's latest finished count and works out, line by line, how far it is from the
 * system. lastCount finds the count, fetches its counted lines page by page and hands them to
 * variancesOf, which prices and grades them through riskOf and sorts by the size of the
 * percentage, whatever its sign.
 */
import { packCost } from '@/catalogue/recipes/recipeCosts'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

interface CountedLine {
  id: string
  system_qty: number | null
  counted_qty: number | null
  /** What one was worth when the count began. */
  cost_price: number | null
  products: { name: string; base_price: number | null } | null
}

export type Risk = 'high' | 'medium' | 'low' | 'ok'

/** In per cent of what the system had. */
const HIGH = 20
const MEDIUM = 10

/**
 * The sign is ignored and both limits are exclusive. The variance is needed as well, because a
 * percentage of 0 can also mean that the system had nothing.
 */
function riskOf(percent: number, variance: number): Risk {
  if (Math.abs(percent) > HIGH) return 'high'
  if (Math.abs(percent) > MEDIUM) return 'medium'
  return variance === 0 ? 'ok' : 'low'
}

/** How far a count and the system are apart, the worst first. */
export const variancesOf = (lines: readonly CountedLine[]) =>
  lines
    .map(({ id, system_qty, counted_qty, cost_price, products }) => {
      const system = system_qty ?? 0
      const counted = counted_qty ?? 0
      // Rounding removes floating point tails: 0.3 less 0.1 becomes 0.2 and not
      // 0.19999999999999998.
      const variance = Number((counted - system).toFixed(6))
      // A system quantity of zero or less offers no base to divide by, so such lines sort among
      // the last however large their impact.
      const percent = system > 0 ? (variance / system) * 100 : 0
      const cost = packCost({ cost_excl: cost_price, base_price: products?.base_price ?? null })
      return {
        id,
        product: products?.name ?? 'Unknown',
        system,
        counted,
        variance,
        percent,
        impact: Math.abs(variance) * cost,
        risk: riskOf(percent, variance),
      }
    })
    .toSorted((one, other) => Math.abs(other.percent) - Math.abs(one.percent))

export type Variance = ReturnType<typeof variancesOf>[number]

/** The branch's last count that somebody has finished, and what it found; null before the first. */
export const lastCount = (branchId: string) => ({
  queryKey: ['stocktakes', branchId, 'variance'],
  async queryFn() {
    const { data: count } = await backendClient
      .from('stocktakes')
      .select('id, stocktake_number, started_at')
      .eq('branch_id', branchId)
      .in('status', ['completed', 'posted'])
      .order('started_at', { ascending: false })
      .limit(1)
      .maybeSingle()
      .throwOnError()
    // Null and not undefined, which the query library does not accept as a result.
    if (!count) return null
    // Ordering by id keeps the pages from overlapping or skipping lines. Uncounted lines are left
    // out, or they would pass for a count of zero.
    const lines = await readAllPages((from, to) =>
      backendClient
        .from('stocktake_items')
        .select('id, system_qty, counted_qty, cost_price, products(name, base_price)')
        .eq('stocktake_id', count.id)
        .not('counted_qty', 'is', null)
        .order('id')
        .range(from, to),
    )
    return { ...count, variances: variancesOf(lines) }
  },
})
