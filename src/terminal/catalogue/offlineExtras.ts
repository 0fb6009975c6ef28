/*
 * Copies the tables that a till needs beside its products into storage on the device, each table
 * replaced as a whole for its branch or tenant. A full run goes through the listed tables, then
 * the products named in combos, then the loyalty steps, and notes a failure without stopping. The
 * steps of a run share one reader that remembers its replies, so a table needed twice is fetched
 * once. A shorter run renews just the combos and passes its first failure on to the caller.
 */
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import type { TableName } from '@/core/writes'
import { type ExtraRow, replaceCatalogExtras } from '@/device/storedExtras'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { withTimeout } from '@/shared/withTimeout'
import { EXTRA_ENTITIES, type ExtraEntity, LOYALTY_ENTITIES, readAsUser } from './extraEntities'
import { cachePatronAccountBalances, cachePatronPoints, cacheRecentRedemptions } from './offlineLoyalty'
import { COMBO_PRODUCTS, readProductNames } from './productsByIds'

type ReportExtra = (
  entity: string,
  phase: 'start' | 'done' | 'error',
  count?: number,
  message?: string,
) => void

interface ExtrasRequest {
  branchId: string
  tenantId?: string | null
  onProgress?: ReportExtra
}

interface ExtrasResult {
  counts: Record<string, number>
  total: number
  /** Those that could not be read. The device keeps what it had of them. */
  errors: string[]
}

/** Ten thousand members on a bad line. */
const READ_LIMIT_MS = 60_000

const LOYALTY_STEPS = {
  patron_points: cachePatronPoints,
  patron_account_balances: cachePatronAccountBalances,
  voucher_redemptions_recent: cacheRecentRedemptions,
}

/**
 * The one added is the step for combo products: with 6 listed tables this gives 6 + 3 + 1 = 10. A
 * step added to the run must be counted here too, or the progress shown ends at the wrong number.
 */
export const EXTRAS_COUNT = EXTRA_ENTITIES.length + Object.keys(LOYALTY_STEPS).length + 1

/** Refreshes what a till needs beside its products, one table after the other. Never throws. */
export async function cacheOfflineExtras(request: ExtrasRequest): Promise<ExtrasResult> {
  const { branchId, tenantId, onProgress } = request
  const result: ExtrasResult = { counts: {}, total: 0, errors: [] }
  const read = tableReader(branchId, tenantId)

  const run = async (name: string, store: () => Promise<number>) => {
    onProgress?.(name, 'start')
    try {
      const count = await store()
      result.counts[name] = count
      result.total += count
      onProgress?.(name, 'done', count)
    } catch (error) {
      // A failed table still gets an entry, so the number of entities logged below includes the
      // failures.
      result.counts[name] = 0
      result.errors.push(name)
      onProgress?.(name, 'error', 0, error instanceof Error ? error.message : String(error))
    }
  }
  for (const { table, scope } of EXTRA_ENTITIES) {
    const scopeId = scope === 'branch' ? branchId : tenantId
    // The read ends before the replacement starts, so a failed read leaves the old rows. Without
    // an id nothing is touched, and the step counts as done with 0.
    await run(table, async () => (scopeId ? replaceCatalogExtras(table, scopeId, await read(table)) : 0))
  }
  await run(COMBO_PRODUCTS, async () => (tenantId ? keepComboProducts(tenantId, read) : 0))
  for (const [name, store] of Object.entries(LOYALTY_STEPS)) {
    await run(name, async () => (tenantId ? store(read as never) : 0))
  }

  const { counts, total, errors } = result
  const data = { total, entities: Object.keys(counts).length, errors }
  logTerminalActivity('sync', 'Offline extras cached', data, errors.length > 0 ? 'warn' : 'success')
  return result
}

async function keepComboProducts(tenantId: string, read: ReturnType<typeof tableReader>): Promise<number> {
  const ids = (await read('combo_group_items')).map(({ product_id }) => product_id as string)
  // Groups may share a product: ids a, b, a are looked up as a, b.
  return replaceCatalogExtras(COMBO_PRODUCTS, tenantId, await readProductNames([...new Set(ids)]))
}

/** For a change that can't wait for the next download of everything. */
export async function keepCombos(branchId: string, tenantId: string): Promise<void> {
  // A new reader each time, since an older one would repeat the replies it remembers.
  const read = tableReader(branchId, tenantId)
  for (const table of ['combos', 'combo_groups', 'combo_group_items'] as const) {
    await replaceCatalogExtras(table, tenantId, await read(table))
  }
  await keepComboProducts(tenantId, read)
}

/** Several steps need the members and the vouchers; a table that failed for one of them fails for all. */
export function tableReader(branchId: string, tenantId?: string | null) {
  const entities = new Map([...EXTRA_ENTITIES, ...LOYALTY_ENTITIES].map((entity) => [entity.table, entity]))
  const replies = new Map<TableName, Promise<ExtraRow[]>>()
  return (table: TableName): Promise<ExtraRow[]> => {
    const read = () => readEntity(entities.get(table)!, branchId, tenantId)
    const reply = replies.get(table) ?? withTimeout(read(), READ_LIMIT_MS, `reading ${table}`)
    // Kept while still pending, so that callers who overlap share one request.
    replies.set(table, reply)
    return reply
  }
}

function readEntity(entity: ExtraEntity, branchId: string, tenantId?: string | null): Promise<ExtraRow[]> {
  // Callers ask for a tenant's table only once they have a tenant id.
  const ownerId = entity.scope === 'branch' ? branchId : tenantId!
  const query = async () => ({ data: await readAsUser(entity, ownerId), error: null })
  return selectWithProxyFallback(entity.table, branchId, query as never)
}
