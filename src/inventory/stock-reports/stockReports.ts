import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { sastClock, sastDateString } from '@/shared/tradingDay'
import { contains } from '@/ui/dataTable/backendRows'

export interface BranchChoice {
  id: string
  name: string
}

/** What all reports are narrowed to, and what stands on their paper. */
export interface StockReportScope {
  tenantId: string
  organisation: string
  logoUrl: string | undefined
  /** Without one, all branches are meant. */
  branchId: string | undefined
  branch: string | undefined
  branches: readonly BranchChoice[]
  /** Local days, both of them included. */
  from: string
  to: string
}

export const companyLogo = (tenantId: string) => ({
  queryKey: ['customers', tenantId, 'stock-reports'],
  async queryFn() {
    const { data } = await backendClient
      .from('customers')
      .select('name, logo_url')
      .eq('id', tenantId)
      .maybeSingle()
      .throwOnError()
    return data
  },
})

const argumentsOf = ({ tenantId, branchId, from, to }: StockReportScope) => ({
  _tenant_id: tenantId,
  _from: from,
  _to: to,
  _branch_id: branchId,
})

const keyOf = ({ tenantId, branchId, from, to }: StockReportScope) => [tenantId, branchId, from, to]

/** Oldest first. */
export const postedCounts = (scope: StockReportScope) => ({
  queryKey: ['stocktakes', 'posted-counts', ...keyOf(scope)],
  queryFn: () =>
    readAllPages((first, last) =>
      backendClient
        .rpc('posted_counts', argumentsOf(scope), { get: true })
        .order('posted_at')
        .order('id')
        .range(first, last),
    ),
})

/** The largest loss first. */
export const stockLosses = (scope: StockReportScope) => ({
  queryKey: ['stocktakes', 'losses', ...keyOf(scope)],
  queryFn: () =>
    readAllPages((first, last) =>
      backendClient
        .rpc('stock_losses', argumentsOf(scope), { get: true })
        .order('loss')
        .order('shortage')
        .order('product_id')
        .range(first, last),
    ),
})

/** Newest first. */
export const countCoverage = (scope: StockReportScope) => ({
  queryKey: ['stocktakes', 'coverage', ...keyOf(scope)],
  async queryFn() {
    const counts = await readAllPages((first, last) =>
      backendClient
        .rpc('count_coverage', argumentsOf(scope), { get: true })
        .order('started_at', { ascending: false })
        .order('id')
        .range(first, last),
    )
    return counts.map((count) => ({ ...count, ...coverageOf(count) }))
  },
})

interface Count {
  lines: number
  counted: number
  started_at: string
  completed_at: string | null
}

const MINUTE_MS = 60_000

export function coverageOf({ lines, counted, started_at, completed_at }: Count) {
  return {
    percent: lines > 0 ? (counted * 100) / lines : 0,
    minutes: completed_at && Math.round((Date.parse(completed_at) - Date.parse(started_at)) / MINUTE_MS),
  }
}

/** Most negative first. */
export const negativeStock = ({ branches, branchId }: StockReportScope) => {
  const wanted = branchId ? [branchId] : branches.map(({ id }) => id)
  return {
    queryKey: ['branch_stock', 'negative', wanted],
    queryFn: () =>
      readAllPages((first, last) =>
        backendClient
          .rpc('stock_list', undefined, { get: true })
          .select('id, branch_name, product_name, sku, quantity')
          .in('branch_id', wanted)
          .lt('quantity', 0)
          .order('quantity')
          .order('id')
          .range(first, last),
      ),
    enabled: wanted.length > 0,
  }
}

export interface CardProduct {
  id: string
  name: string
  sku: string | null
}

const SUGGESTIONS = 15

/** Products that are no longer sold have a past, too. */
export async function searchCardProducts(tenantId: string, text: string): Promise<CardProduct[]> {
  const { data } = await backendClient
    .from('products')
    .select('id, name, sku')
    .eq('customer_id', tenantId)
    .or([contains('name', text), contains('sku', text)].join())
    .order('name')
    .order('id')
    .limit(SUGGESTIONS)
    .throwOnError()
  return data
}

export interface CardPlace {
  branchId: string
  productId: string
  from: string
  to: string
}

/** A product's movements at a branch in their order, and what it has there now; null where it has no stock record. */
export const recordCard = (place: CardPlace) => ({
  queryKey: ['stock_movements', 'card', place],
  async queryFn() {
    const { branchId, productId, from, to } = place
    const [movements, { data: stock }] = await Promise.all([
      readAllPages((first, last) =>
        backendClient
          .rpc(
            'get_stock_item_record_card',
            {
              p_branch_id: branchId,
              p_product_id: productId,
              p_from: `${from}T00:00:00`,
              p_to: `${to}T23:59:59.999999`,
            },
            { get: true },
          )
          .range(first, last),
      ),
      backendClient
        .from('branch_stock')
        .select('quantity')
        .match({ branch_id: branchId, product_id: productId })
        .maybeSingle()
        .throwOnError(),
    ])
    return { movements: withBalance(movements), onHand: stock?.quantity ?? null }
  },
})

/** The balance begins at nothing with the period: it says how much has changed since, and not what is on the shelf. */
export function withBalance<Movement extends { quantity: number | null; balance_after: number | null }>(
  movements: readonly Movement[],
) {
  let balance = 0
  return movements.map((movement) => {
    balance += movement.quantity ?? 0
    // Sums of parts of a kilogram would end in long tails.
    balance = Number(balance.toFixed(6))
    return { ...movement, balance, isUnapplied: movement.balance_after === null }
  })
}

/** A moment for files and paper, whose rows are sorted by it, too. */
export const moment = (at: string | null) =>
  at ? `${sastDateString(at).replaceAll('-', '/')}, ${sastClock(at).slice(11, 19)}` : ''
