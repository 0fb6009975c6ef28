import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import type { PartialPlace } from '@/core/place'
import { readAllPages } from '@/core/readPages'
import { updateExpected } from '@/core/writes'

/** Lines can be counted. */
const COUNTING: readonly string[] = ['in_progress', 'counting', 'draft']
/** Counted, and waiting for somebody who posts it. */
const REVIEWED: readonly string[] = ['completed', 'review']
/** A branch has one of these at a time. */
const OPEN = [...COUNTING, 'review']

export const isCounting = ({ status }: { status: string }) => COUNTING.includes(status)
export const isReviewed = ({ status }: { status: string }) => REVIEWED.includes(status)

const STATUS_LABELS: Record<string, string> = {
  in_progress: 'In Progress',
  completed: 'Completed',
  posted: 'Posted',
}

export const stocktakeStatus = (status: string) => STATUS_LABELS[status] ?? status

/** What a count asks for, as it was chosen when it began. */
export interface ScopeDetails {
  categories: string[]
  productId: string | null
  sampleSize: number
  blindOverride: boolean
  showSellPrice: boolean
  instructions: string
}

export type ScopeType = 'complete' | 'by_category' | 'single_item' | 'random_sample'

export interface NewStocktakeRequest extends ScopeDetails {
  branchId: string
  scopeType: ScopeType
  notes: string
}

const withBranch = () => backendClient.from('stocktakes').select('*, branches(name, code)')

export async function readStocktake(id: string) {
  const { data } = await withBranch().eq('id', id).maybeSingle().throwOnError()
  return data
}

export type Stocktake = NonNullable<Awaited<ReturnType<typeof readStocktake>>>

/** Counts of an earlier release tell nothing of what they asked for. */
export const detailsOf = ({ scope_details }: Pick<Stocktake, 'scope_details'>) =>
  (scope_details ?? {}) as Partial<ScopeDetails>

/** The open counts of a branch, or of all branches. */
export const openStocktakesQuery = ({ tenantId, branchId }: PartialPlace) => ({
  queryKey: ['stocktakes', tenantId, branchId, 'open'],
  enabled: Boolean(tenantId),
  queryFn: () =>
    readAllPages((from, to) => {
      const open = withBranch().eq('tenant_id', tenantId!).in('status', OPEN)
      return (branchId ? open.eq('branch_id', branchId) : open)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to)
    }),
})

export const pastStocktakesOf =
  ({ tenantId, branchId }: PartialPlace) =>
  () => {
    const past = withBranch().eq('tenant_id', tenantId!).in('status', ['completed', 'posted'])
    return branchId ? past.eq('branch_id', branchId) : past
  }

/** What the products of a branch are sorted under. */
export const categoriesQuery = (branchId: string) => ({
  queryKey: ['branch_products', branchId, 'categories'],
  queryFn: async () => {
    const rows = await readAllPages((from, to) =>
      backendClient
        .from('branch_products')
        .select('products(category)')
        .eq('branch_id', branchId)
        .eq('is_available', true)
        .order('id')
        .range(from, to),
    )
    const names = rows.map(({ products }) => products?.category?.trim() ?? '').filter(Boolean)
    return [...new Set(names)].sort((one, other) => one.localeCompare(other))
  },
})

/** The branch has a count that is still open. */
export class OpenCountError extends Error {
  override readonly name = 'OpenCountError'

  constructor(number: string | null) {
    super(`Stocktake ${number} is still in progress for this branch. Complete or cancel it first.`)
  }
}

const ALREADY_THERE = '23505'

/** Begins a count. Its lines come with it; a repeat after a lost answer finds what the first try has begun. */
export async function createStocktake(
  id: string,
  tenantId: string,
  userId: string | undefined,
  request: NewStocktakeRequest,
): Promise<{ id: string; number: string | null; lines: number }> {
  const { branchId, scopeType, notes, ...details } = request
  const { error } = await backendClient.from('stocktakes').insert({
    id,
    tenant_id: tenantId,
    branch_id: branchId,
    notes: notes || null,
    counted_by: userId ?? null,
    scope_type: scopeType,
    scope_details: details as unknown as Json,
  })
  const begun = (!error || error.code === ALREADY_THERE) && (await readStocktake(id))
  if (error && !begun) {
    if (error.code !== ALREADY_THERE) throw error
    const [open] = await openStocktakesQuery({ tenantId, branchId }).queryFn()
    throw open ? new OpenCountError(open.stocktake_number) : error
  }
  const { count } = await backendClient
    .from('stocktake_items')
    .select('id', { count: 'exact', head: true })
    .eq('stocktake_id', id)
    .throwOnError()
  return { id, number: begun ? begun.stocktake_number : null, lines: count ?? 0 }
}

/** Only from the status that the user sees: somebody may have posted or cancelled it. */
export const completeStocktake = ({ id, status }: Pick<Stocktake, 'id' | 'status'>) =>
  updateExpected(
    'stocktakes',
    id,
    { status },
    { status: 'completed', completed_at: new Date().toISOString() },
  )

export type UncountedDecision = 'block' | 'zero' | 'exclude'

const reply = (data: Json) => data as { error?: string; adjustments?: number; total_variance?: number }

function resultOf(data: Json) {
  const { error, ...result } = reply(data)
  if (error) throw new Error(error)
  return result
}

/** Repeats are harmless. */
export async function postStocktake(id: string, decision: UncountedDecision) {
  const { data } = await backendClient
    .rpc('post_stocktake', { p_stocktake_id: id, p_uncounted_decision: decision })
    .throwOnError()
  return resultOf(data) as { adjustments?: number; total_variance?: number; already_posted?: boolean }
}

export async function cancelStocktake(id: string, reason: string) {
  const { data } = await backendClient
    .rpc('cancel_stocktake', { p_stocktake_id: id, p_reason: reason })
    .throwOnError()
  resultOf(data)
}

/** What has moved of the products that nobody has counted. */
export const driftQuery = (id: string) => ({
  queryKey: ['stock_movements', 'drift', id],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient.rpc('get_stocktake_snapshot_drift', { p_stocktake_id: id }).range(from, to),
    ),
})

/** Goods that may lie on the shelf and aren't in stock yet: counted now, they come in a second time with their receipt. */
export const goodsOnTheWayQuery = (branchId: string) => ({
  queryKey: ['grv_headers', branchId, 'not received'],
  queryFn: async () => {
    const [vouchers, transfers] = await Promise.all([
      readAllPages((from, to) =>
        backendClient
          .from('grv_headers')
          .select('id, grv_number')
          .eq('branch_id', branchId)
          .eq('status', 'draft')
          .order('created_at')
          .order('id')
          .range(from, to),
      ),
      readAllPages((from, to) =>
        backendClient
          .from('transfer_headers')
          .select('id, transfer_number')
          .eq('to_branch_id', branchId)
          .eq('status', 'in_transit')
          .order('created_at')
          .order('id')
          .range(from, to),
      ),
    ])
    return {
      vouchers: vouchers.map(({ grv_number }) => grv_number ?? 'without a number'),
      transfers: transfers.map(({ transfer_number }) => transfer_number ?? 'without a number'),
    }
  },
})

/** Tills that have sold before, and may have sales of which nobody has heard since this moment. */
export const silentTillsQuery = (branchId: string, since: string) => ({
  queryKey: ['terminals', branchId, 'silent since', since],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('terminals')
        .select('id, terminal_code, last_activity')
        .eq('branch_id', branchId)
        .eq('is_active', true)
        .eq('kind', 'pos')
        .lt('last_activity', since)
        .order('terminal_code')
        .order('id')
        .range(from, to),
    ),
})
