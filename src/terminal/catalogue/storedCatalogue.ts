import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Row } from '@/core/writes'
import { resolveRetailPrice } from '@/shared/prices'
import { type CatalogueRow, keepKnownModifiers, reuseRows } from './catalogueRows'
import { fromTable, type Table, toTable } from './table'

/*
 * The branch's catalogue on the device. 10,000 records of one product each take a till 6 s to write and 3 s to read;
 * the same rows in packs take a tenth of that.
 */

/** Tells the page that a download has finished. Its detail is a `CatalogueCached`. */
export const CATALOGUE_CACHED = 'tillora:offline-catalog-cached'

export interface CatalogueCached {
  branchId?: string
  products: number
  images: number
  users: number
  extras: number
}

/** Copying a pack takes some 10 ms: the till answers a tap in between. */
const ROWS_IN_PACK = 250

interface Pack {
  id: string
  branch_id: string
  cached_at: string
  /** Each row's `product` stands in the other table, in the same place. */
  listings: Table
  products: Table
  /** On the first one: what the backend calls the whole, if it is all that it gave, and how many rows that is. */
  version?: string
  size?: number
}

/** What older releases stored: one record for each product, as the till shows it or as the backend has it. */
interface OlderRecord extends Record<string, unknown> {
  id: string
  branch_id: string
  cached_at?: string
  product_id?: string
  product?: CatalogueRow['product']
  branch_price?: number | null
}

/** What this page knows to be on the device. Reading it anew would hold up a cashier for a third of a second. */
let known: KnownCatalogue | null = null

interface KnownCatalogue {
  branchId: string
  rows: CatalogueRow[]
  /** What the backend calls it, if these rows are all that it gave. */
  version?: string
}

/** Null where it has to be asked for as a whole. */
export const lastFetched = (branchId: string): KnownCatalogue | null =>
  known?.branchId === branchId && known.version ? { ...known } : null

/** For whoever doubts what the device has: the next download brings everything. */
export function distrustCatalogue(): void {
  if (known) known.version = undefined
}

let reading: { branchId: string; stored: Promise<KnownCatalogue> } | null = null

/** Whoever asks while it is being read gets the same rows. */
export async function readStoredCatalogue(branchId: string): Promise<CatalogueRow[]> {
  if (known?.branchId === branchId) return known.rows
  if (reading?.branchId !== branchId) reading = { branchId, stored: readFromDevice(branchId) }
  const current = reading
  try {
    const stored = await current.stored
    // What was stored meanwhile is newer.
    if (known?.branchId !== branchId) known = stored
    return known.rows
  } finally {
    if (reading === current) reading = null
  }
}

/** What was fetched, joined with what the device knows better. Nothing is stored yet. */
export async function mergeCatalogue(branchId: string, fetched: CatalogueRow[]): Promise<CatalogueRow[]> {
  const stored = await readStoredCatalogue(branchId).catch(() => [])
  return reuseRows(stored, keepKnownModifiers(fetched, stored))
}

const packsOf = (rows: readonly CatalogueRow[]) => Math.ceil(rows.length / ROWS_IN_PACK)

/** Swaps the branch's whole catalogue at once: until the last row is kept, the old one stands. */
export async function storeCatalogue(
  branchId: string,
  rows: CatalogueRow[],
  version?: string,
): Promise<void> {
  if (known?.branchId === branchId && known.rows === rows) {
    known.version = version
    return
  }
  const stored = lastFetched(branchId)?.rows
  // Of 10,000 products mostly one has changed. The packs of the others stay as they are.
  const isInPlace = stored && packsOf(stored) === packsOf(rows)
  const cached_at = new Date().toISOString()
  const packs: Pack[] = []
  for (let at = 0; at < packsOf(rows); at++) {
    const start = at * ROWS_IN_PACK
    const packed = rows.slice(start, start + ROWS_IN_PACK)
    const isSame =
      isInPlace &&
      Math.min(stored.length, start + ROWS_IN_PACK) === start + packed.length &&
      packed.every((row, place) => row === stored[start + place])
    if (isSame && at > 0) continue
    const listings = toTable(packed.map(({ product: _, ...listing }) => listing))
    const products = toTable(packed.map(({ product }) => product))
    const pack = { id: `${branchId}:${at}`, branch_id: branchId, cached_at, listings, products }
    packs.push(at === 0 ? { ...pack, version, size: rows.length } : pack)
  }
  if (isInPlace) await offlineStorage.bulkSet(STORES.PRODUCTS_CACHE, packs)
  else await offlineStorage.replaceByIndex(STORES.PRODUCTS_CACHE, 'branch_id', branchId, packs)
  known = { branchId, rows, version }
}

async function readFromDevice(branchId: string): Promise<KnownCatalogue> {
  let whole: Pick<Pack, 'version' | 'size'> = {}
  const stored = await offlineStorage.readInTurns(
    STORES.PRODUCTS_CACHE,
    'branch_id',
    branchId,
    (record: Pack | OlderRecord) => {
      if (!('listings' in record)) return record
      if ('size' in record) whole = record as Pack
      return rowsOfPack(record as Pack)
    },
  )
  const older = stored.filter((record): record is OlderRecord => !Array.isArray(record))
  if (older.length === 0) {
    const rows = (stored as CatalogueRow[][]).flat()
    // Somebody may have emptied the device while a page wrote what had changed.
    return { branchId, rows, version: whole.size === rows.length ? whole.version : undefined }
  }
  const rows = rowsOfOlderRecords(older)
  // A device that can't write now still sells.
  await storeCatalogue(branchId, rows).catch(() => {})
  return { branchId, rows }
}

function rowsOfPack({ listings, products }: Pack): CatalogueRow[] {
  const productOf = fromTable<CatalogueRow['product']>(products)
  return fromTable<CatalogueRow>(listings).map((row, at) => {
    row.product = productOf[at]!
    return row
  })
}

/** Older releases could keep a product twice. */
function rowsOfOlderRecords(records: OlderRecord[]): CatalogueRow[] {
  const newest = new Map<string, OlderRecord>()
  for (const record of records) {
    const productId = record.product_id ?? record.product?.id ?? record.id
    const present = newest.get(productId)
    if (!present || (record.cached_at ?? '') > (present.cached_at ?? '')) newest.set(productId, record)
  }
  return [...newest.values()].map(rowOf)
}

function rowOf(record: OlderRecord): CatalogueRow {
  if (record.product) return record as unknown as CatalogueRow
  const product = record as unknown as Row<'products'>
  return {
    ...(record as unknown as CatalogueRow),
    id: `${record.branch_id}-${record.id}`,
    product_id: record.id,
    price: resolveRetailPrice(product, record.branch_price),
    product: { ...product, variants: [] },
  }
}
