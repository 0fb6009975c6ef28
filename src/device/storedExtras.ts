import { offlineStorage, STORES } from '@/core/offline/offlineStorage'

export type ExtraRow = Record<string, unknown>

interface Origin {
  key: string
  entity: string
  /** The company or the branch to which the rows belong; both fields hold it. */
  scope_id: string
  branch_id: string
  cached_at: string
}

/** A single row, as older releases stored them. */
export interface OfflineExtraRow extends Origin {
  data: ExtraRow
}

/** What a download brought: single records of 10,000 members would take seconds to write and to read. */
interface ExtraPack extends Origin {
  rows: ExtraRow[]
}

type ExtraRecord = OfflineExtraRow | ExtraPack

/** Large enough to save time, small enough that copying one holds nobody up. */
const ROWS_IN_PACK = 1000

const rowsOf = (record: ExtraRecord) => ('rows' in record ? record.rows : [record.data])

/** Takes the rows as the whole truth about the entity, all at once. Gives the number that the device then holds. */
export async function replaceCatalogExtras(
  entity: string,
  scopeId: string,
  rows: readonly ExtraRow[],
): Promise<number> {
  const cached_at = new Date().toISOString()
  const packs: ExtraPack[] = []
  for (let start = 0; start < rows.length; start += ROWS_IN_PACK) {
    const key = `${entity}:${scopeId}:pack-${packs.length}`
    const origin = { key, entity, scope_id: scopeId, branch_id: scopeId, cached_at }
    packs.push({ ...origin, rows: rows.slice(start, start + ROWS_IN_PACK) })
  }
  const isOld = (record: ExtraRecord) => record.scope_id === scopeId
  await offlineStorage.replaceByIndex(STORES.CATALOG_EXTRAS, 'entity', entity, packs, isOld)
  return rows.length
}

/** For rows that have ceased to be true before the next download says so. */
export async function dropExtras(entity: string, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return
  const records = await offlineStorage.getByIndex<ExtraRecord>(STORES.CATALOG_EXTRAS, 'entity', entity)
  const isLeft = (row: ExtraRow) => !ids.includes(row.id as string)
  const keys = records.filter((record) => !rowsOf(record).every(isLeft)).map(({ key }) => key)
  await offlineStorage.update<ExtraRecord>(STORES.CATALOG_EXTRAS, keys, (record) =>
    record && 'rows' in record ? { ...record, rows: record.rows.filter(isLeft) } : null,
  )
}

/** A device that has moved holds rows of its old branch too, unless the scope is given. */
export async function readExtras<Row = ExtraRow>(entity: string, scopeId?: string | null): Promise<Row[]> {
  const records = await offlineStorage.getByIndex<ExtraRecord>(STORES.CATALOG_EXTRAS, 'entity', entity)
  return records.filter((record) => !scopeId || record.scope_id === scopeId).flatMap(rowsOf) as Row[]
}
