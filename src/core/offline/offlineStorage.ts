import { type IDBPDatabase, type IDBPTransaction, openDB } from 'idb'
import { withTimeout } from '@/shared/withTimeout'
import { askToPersist, freeRoom, isNoRoom, noteFullDisk } from './diskRoom'
import { copyChanges, forgetCopies, hasCopies, readCopies, type StoredChange } from './secondPlace'

export const OFFLINE_DB_NAME = 'tillora_offline'
const OFFLINE_DB_VERSION = 10
const OFFLINE_REPAIR_VERSION_KEY = 'tillora_offline_repair_version'

/**
 * Opening takes some 100 ms on a busy machine. Longer than this means that another window holds on to the database, and a till must
 * learn that it can't write while the customer still stands there.
 */
const OPEN_LIMIT_MS = 5000

const SCHEMA = {
  PENDING_SALES: { name: 'pending_sales', key: 'id', indexes: ['created_at', 'branch_id'] },
  PRODUCTS_CACHE: { name: 'products_cache', key: 'id', indexes: ['branch_id', 'cached_at'] },
  BRANCH_DATA: { name: 'branch_data', key: 'branch_id', indexes: [] },
  RECEIPT_TEMPLATES: { name: 'receipt_templates', key: 'id', indexes: ['customer_id'] },
  KITCHEN_TICKETS: {
    name: 'kitchen_tickets',
    key: 'client_ticket_id',
    indexes: ['client_sale_id', 'status', 'created_at'],
  },
  SYNC_EVENTS: { name: 'sync_events', key: 'id', indexes: ['entity_type', 'status', 'updated_at'] },
  USERS_CACHE: { name: 'users_cache', key: 'user_id', indexes: ['customer_id', 'branch_id', 'cached_at'] },
  SALES_HISTORY: { name: 'sales_history', key: 'id', indexes: ['branch_id', 'trading_date', 'created_at'] },
  SALE_ITEMS_HISTORY: { name: 'sale_items_history', key: 'sale_id', indexes: [] },
  PAYMENT_LEGS: { name: 'payment_legs', key: 'id', indexes: ['sale_id'] },
  DRAWER_PAYOUTS_CACHE: {
    name: 'drawer_payouts_cache',
    key: 'id',
    indexes: ['branch_id', 'terminal_id', 'trading_date'],
  },
  DAY_END_CLOSURES_CACHE: {
    name: 'day_end_closures_cache',
    key: 'id',
    indexes: ['branch_id', 'trading_date'],
  },
  CASH_SESSIONS_CACHE: {
    name: 'cash_sessions_cache',
    key: 'id',
    indexes: ['branch_id', 'terminal_id', 'status'],
  },
  CASH_RECON_CACHE: { name: 'cash_recon_cache', key: 'id', indexes: ['session_id', 'created_at'] },
  CATALOG_EXTRAS: { name: 'catalog_extras', key: 'key', indexes: ['branch_id', 'entity', 'cached_at'] },
  PATRON_POINTS_CACHE: {
    name: 'patron_points_cache',
    key: 'patron_id',
    indexes: ['customer_id', 'updated_at'],
  },
  PATRON_ACCOUNT_BALANCE_CACHE: {
    name: 'patron_account_balance_cache',
    key: 'patron_id',
    indexes: ['customer_id', 'updated_at'],
  },
  LOYALTY_PENDING_QUEUE: {
    name: 'loyalty_pending_queue',
    key: 'client_id',
    indexes: ['patron_id', 'status', 'created_at'],
  },
  VOUCHER_REDEMPTION_CACHE: {
    name: 'voucher_redemption_cache',
    key: 'voucher_code',
    indexes: ['status', 'redeemed_at_local'],
  },
  TERMINAL_SHIFT_CLOSURES: {
    name: 'terminal_shift_closures_cache',
    key: 'client_closure_id',
    indexes: ['branch_id', 'terminal_id', 'trading_date', 'status'],
  },
  DAY_END_TOMBSTONES: {
    name: 'day_end_tombstones_cache',
    key: 'key',
    indexes: ['branch_id', 'trading_date', 'created_at'],
  },
  /** What a till has to remember by itself, of whatever kind. */
  TILL_NOTES: { name: 'till_notes', key: 'id', indexes: ['kind'] },
  /** What the backend has taken, for the day on which it has lost it. */
  SENT_SALES: { name: 'sent_sales', key: 'id', indexes: ['sent_at'] },
} as const

type Schema = typeof SCHEMA
export type StoreName = Schema[keyof Schema]['name']

export const STORES = Object.fromEntries(
  Object.entries(SCHEMA).map(([constant, { name }]) => [constant, name]),
) as { [Constant in keyof Schema]: Schema[Constant]['name'] }

/** Without these a terminal can't close a sale or a day: a database that lacks one is repaired before use. */
const REPAIR_SET: StoreName[] = [
  STORES.PENDING_SALES,
  STORES.DAY_END_CLOSURES_CACHE,
  STORES.TERMINAL_SHIFT_CLOSURES,
  STORES.DAY_END_TOMBSTONES,
]

/** What waits here exists nowhere else. Everything in the other stores can be fetched or worked out again. */
export const ONLY_COPY: ReadonlySet<StoreName> = new Set<StoreName>([
  STORES.PENDING_SALES,
  STORES.TERMINAL_SHIFT_CLOSURES,
  STORES.LOYALTY_PENDING_QUEUE,
  STORES.VOUCHER_REDEMPTION_CACHE,
  STORES.TILL_NOTES,
])

type Connection = IDBPDatabase
type WritableStore = ReturnType<typeof writeTransaction>['store']
type OfflineRecord = object

function storedVersion(): number {
  try {
    const version = Number(localStorage.getItem(OFFLINE_REPAIR_VERSION_KEY))
    return Number.isSafeInteger(version) ? version : 0
  } catch {
    return 0
  }
}

const requestedVersion = () => Math.max(OFFLINE_DB_VERSION, storedVersion())

function rememberVersion(version: number): void {
  if (version <= requestedVersion()) return
  try {
    localStorage.setItem(OFFLINE_REPAIR_VERSION_KEY, String(version))
  } catch {
    // The next start then finds a newer database than it asks for, and takes it as it is.
  }
}

/** Makes the next opening go through an upgrade, which creates what is missing. */
export function requestIndexedDBRepair(): void {
  rememberVersion(requestedVersion() + 1)
}

/** An upgrade only ever adds: whatever state the database is in, unsent sales may still be in it. */
function createMissingStores(db: Connection): void {
  for (const { name, key, indexes } of Object.values(SCHEMA)) {
    if (db.objectStoreNames.contains(name)) continue
    const store = db.createObjectStore(name, { keyPath: key, autoIncrement: name === STORES.PENDING_SALES })
    for (const field of indexes) store.createIndex(field, field)
  }
}

/** The browser has thrown the database away. What existed nowhere else comes back from its second place. */
function putBack(transaction: IDBPTransaction<unknown, string[], 'versionchange'>): void {
  if (!hasCopies()) return
  noteFullDisk()
  for (const store of ONLY_COPY) {
    // A record that can't be put back must not keep the others out.
    for (const record of readCopies(store))
      transaction
        .objectStore(store)
        .put(record)
        .catch(() => {})
  }
}

export async function initOfflineDB(version = requestedVersion()): Promise<Connection> {
  try {
    const db = await openDB(OFFLINE_DB_NAME, version, {
      upgrade(db, oldVersion, _newVersion, transaction) {
        createMissingStores(db)
        if (oldVersion === 0) putBack(transaction)
      },
    })
    rememberVersion(db.version)
    return db
  } catch (error) {
    if (!isNamed(error, 'VersionError')) throw error
    // A repair once raised the version, and the note of it is gone. The sales in it are not.
    const db = await openDB(OFFLINE_DB_NAME)
    rememberVersion(db.version)
    return db
  }
}

const isNamed = (error: unknown, name: string) => (error as Error | null)?.name === name

const isStoreMissing = (error: unknown) => isNamed(error, 'NotFoundError')

const isConnectionLost = (error: unknown) =>
  isNamed(error, 'InvalidStateError') ||
  /connection.*(closing|closed|lost)/i.test(String((error as Error | null)?.message))

function writeTransaction(db: Connection, store: StoreName) {
  // Browsers call a write done before it is on the disk, and a power cut takes it back.
  const durability = ONLY_COPY.has(store) ? 'strict' : 'relaxed'
  return db.transaction(store, 'readwrite', { durability })
}

/** Notes what is written through it, for the second place. */
function noting(target: WritableStore, changes: StoredChange[]): WritableStore {
  const keyPath = String(target.keyPath)
  return new Proxy(target, {
    get(store, name) {
      if (name === 'put') {
        return (record: OfflineRecord) => {
          const key = (record as Record<string, IDBValidKey | undefined>)[keyPath]
          if (key !== undefined) changes.push([key, record])
          return store.put(record)
        }
      }
      if (name === 'delete') {
        return (key: IDBValidKey) => {
          changes.push([key, null])
          return store.delete(key)
        }
      }
      const value = Reflect.get(store, name, store)
      return typeof value === 'function' ? value.bind(store) : value
    },
  })
}

/** All of the work is kept, or none of it. */
async function write<Result>(
  db: Connection,
  store: StoreName,
  work: (store: WritableStore) => Promise<Result>,
): Promise<Result> {
  const transaction = writeTransaction(db, store)
  const changes: StoredChange[] = []
  const target = ONLY_COPY.has(store) ? noting(transaction.store, changes) : transaction.store
  // A record without its key throws at once, and the transaction's own end must still be heard.
  const attempt = async () => work(target)
  try {
    const [result] = await Promise.all([attempt(), transaction.done])
    // The till is freed for the next customer first.
    if (changes.length > 0) setTimeout(copyChanges, 0, store, changes)
    return result
  } catch (error) {
    try {
      transaction.abort()
    } catch {
      // It has ended by itself.
    }
    // What was asked of it only hears that it has ended, and not why.
    throw transaction.error ?? error
  }
}

/** On a full disk. A drawer is counted within days. */
const HISTORY_KEPT_MS = 3 * 24 * 60 * 60_000

/** Copying thousands of records for the database would hold up the cashier: after each such while others have a turn. */
const TURN_MS = 12

async function putAll(store: WritableStore, records: readonly OfflineRecord[]): Promise<void> {
  const writes: Promise<unknown>[] = []
  let turnStart = performance.now()
  for (const record of records) {
    // Async, so that a record that can't be stored fails beside the others, and none of theirs goes unheard.
    const writing = (async () => store.put(record))()
    writes.push(writing)
    if (performance.now() - turnStart < TURN_MS) continue
    // The transaction stays open as long as a write is under way.
    const failed = await writing.then(
      () => false,
      () => true,
    )
    if (failed) break
    turnStart = performance.now()
  }
  await Promise.all(writes)
}

async function deleteMatching<T extends OfflineRecord>(
  store: WritableStore,
  index: string,
  value: IDBValidKey,
  isOld?: (record: T) => boolean,
): Promise<number> {
  const matching = store.index(index)
  const keys = isOld
    ? (await matching.getAll(value)).filter(isOld).map((record) => record[String(store.keyPath)])
    : await matching.getAllKeys(value)
  await Promise.all(keys.map((key) => store.delete(key)))
  return keys.length
}

/** The terminal's local database. It repairs and reopens itself, and never deletes what it can't read. */
export class OfflineStorage {
  private dbPromise: Promise<Connection> | null = null
  private activeDb: Connection | null = null

  constructor() {
    // Every operation that needs the database meets the failure itself.
    this.openDB().catch(() => {})
  }

  get<T = OfflineRecord>(store: StoreName, key: IDBValidKey): Promise<T | undefined> {
    return this.withRetry((db) => db.get(store, key))
  }

  /** In one go: thousands of single reads take seconds. A key without a record is left out. */
  async getEach<T = OfflineRecord>(store: StoreName, keys: readonly IDBValidKey[]): Promise<T[]> {
    const records = await this.withRetry((db) => {
      const source = db.transaction(store).store
      return Promise.all(keys.map((key) => source.get(key)))
    })
    return records.filter((record) => record !== undefined)
  }

  getAll<T = OfflineRecord>(store: StoreName): Promise<T[]> {
    return this.withRetry((db) => db.getAll(store))
  }

  getByIndex<T = OfflineRecord>(store: StoreName, index: string, value: IDBValidKey): Promise<T[]> {
    return this.withRetry((db) => db.getAllFromIndex(store, index, value))
  }

  /** As they were at one moment, but copied one by one: the page answers its user in between. */
  readInTurns<T extends OfflineRecord, Result>(
    store: StoreName,
    index: string,
    value: IDBValidKey,
    use: (record: T) => Result,
  ): Promise<Result[]> {
    return this.withRetry(async (db) => {
      const results: Result[] = []
      let cursor = await db.transaction(store).store.index(index).openCursor(value)
      while (cursor) {
        results.push(use(cursor.value))
        cursor = await cursor.continue()
      }
      return results
    })
  }

  /** Both bounds belong to the range; without an upper one it has no end. */
  getByRange<T = OfflineRecord>(
    store: StoreName,
    index: string,
    lower: IDBValidKey,
    upper?: IDBValidKey | null,
  ): Promise<T[]> {
    const openEnded = upper === undefined || upper === null || upper === ''
    const range = openEnded ? IDBKeyRange.lowerBound(lower) : IDBKeyRange.bound(lower, upper)
    return this.withRetry((db) => db.getAllFromIndex(store, index, range))
  }

  /** The first by that index, up to `upper`. */
  getFirst<T = OfflineRecord>(
    store: StoreName,
    index: string,
    upper: IDBValidKey,
    count: number,
  ): Promise<T[]> {
    return this.withRetry((db) => db.getAllFromIndex(store, index, IDBKeyRange.upperBound(upper), count))
  }

  /** The keys of the records, in the order of the index and up to the bound, without reading them. */
  getKeysUpTo(store: StoreName, index: string, upper?: IDBValidKey): Promise<IDBValidKey[]> {
    const range = upper === undefined ? undefined : IDBKeyRange.upperBound(upper)
    return this.withRetry((db) => db.getAllKeysFromIndex(store, index, range))
  }

  async set(store: StoreName, record: OfflineRecord): Promise<void> {
    if (ONLY_COPY.has(store)) void askToPersist()
    await this.write(store, (target) => target.put(record))
  }

  /**
   * Changes records as they stand at that moment, whatever other windows have made of them since they were read,
   * and all of them or none. A change that gives null deletes the record, one that gives nothing leaves it alone.
   * Returns what then stands under each key.
   */
  async update<T extends OfflineRecord>(
    store: StoreName,
    keys: readonly IDBValidKey[],
    change: (current: T | undefined, key: IDBValidKey) => T | null | undefined,
  ): Promise<(T | undefined)[]> {
    if (keys.length === 0) return []
    return this.write(store, (target) =>
      Promise.all(
        keys.map(async (key) => {
          const current = await target.get(key)
          const changed = change(current, key)
          if (changed === null) await target.delete(key)
          else if (changed) await target.put(changed)
          return changed === undefined ? current : (changed ?? undefined)
        }),
      ),
    )
  }

  delete(store: StoreName, key: IDBValidKey): Promise<void> {
    return this.write(store, (target) => target.delete(key))
  }

  async clear(store: StoreName): Promise<void> {
    await this.write(store, (target) => target.clear())
    if (ONLY_COPY.has(store)) forgetCopies(store)
  }

  async bulkSet(store: StoreName, records: readonly OfflineRecord[]): Promise<void> {
    if (records.length === 0) return
    await this.write(store, (target) => putAll(target, records))
  }

  /** All of them or none. */
  async deleteEach(store: StoreName, keys: readonly IDBValidKey[]): Promise<void> {
    if (keys.length === 0) return
    await this.write(store, (target) => Promise.all(keys.map((key) => target.delete(key))))
  }

  deleteByIndex(store: StoreName, index: string, value: IDBValidKey): Promise<number> {
    return this.write(store, (target) => deleteMatching(target, index, value))
  }

  /**
   * Swaps the old records for the new at once: a till that loses power half-way still has a catalogue. With `isOld`
   * only those of the value's records go for which it says yes.
   */
  replaceByIndex<T extends OfflineRecord = OfflineRecord>(
    store: StoreName,
    index: string,
    value: IDBValidKey,
    records: readonly OfflineRecord[],
    isOld?: (record: T) => boolean,
  ): Promise<{ removed: number; added: number }> {
    return this.write(store, async (target) => {
      const removed = await deleteMatching(target, index, value, isOld)
      await putAll(target, records)
      return { removed, added: records.length }
    })
  }

  private async write<Result>(
    store: StoreName,
    work: (target: WritableStore) => Promise<Result>,
  ): Promise<Result> {
    const attempt = () => this.withRetry((db) => write(db, store, work))
    try {
      return await attempt()
    } catch (error) {
      if (!isNoRoom(error) || !ONLY_COPY.has(store)) throw error
      await this.dropOldHistory().catch(() => {})
      return attempt()
    }
  }

  private async dropOldHistory(): Promise<void> {
    const oldest = new Date(Date.now() - HISTORY_KEPT_MS).toISOString()
    const ids = await this.getKeysUpTo(STORES.SALES_HISTORY, 'created_at', oldest)
    for (const store of [STORES.SALE_ITEMS_HISTORY, STORES.SALES_HISTORY]) await this.deleteEach(store, ids)
    await this.clear(STORES.SENT_SALES)
  }

  private openDB(version?: number): Promise<Connection> {
    const opening = this.connect(version)
    this.dbPromise = opening
    opening.then(
      (db) => {
        if (this.dbPromise === opening) this.activeDb = db
        else db.close()
      },
      () => this.forget(opening),
    )
    return opening
  }

  private async connect(version?: number): Promise<Connection> {
    let db = await initOfflineDB(version)
    const missing = REPAIR_SET.filter((store) => !db.objectStoreNames.contains(store))
    if (missing.length > 0) {
      console.warn(`[offlineStorage] schema repair required: ${missing.join(', ')}`)
      db.close()
      db = await initOfflineDB(db.version + 1)
    }
    // Another window may want to upgrade, and waits until this one lets go.
    for (const event of ['versionchange', 'close', 'abort'] as const) {
      db.addEventListener(event, () => this.drop(db))
    }
    return db
  }

  private drop(db: Connection): void {
    db.close()
    if (this.activeDb !== db) return
    this.activeDb = null
    this.dbPromise = null
  }

  private forget(opening: Promise<Connection>): void {
    if (this.dbPromise === opening) this.dbPromise = null
  }

  private async getDB(version?: number): Promise<Connection> {
    const opening = this.dbPromise ?? this.openDB(version)
    try {
      return await withTimeout(opening, OPEN_LIMIT_MS, 'opening the local database')
    } catch (error) {
      // Where the browser has thrown the database away meanwhile, it is never answered.
      this.forget(opening)
      throw error
    }
  }

  private async withRetry<Result>(operation: (db: Connection) => Promise<Result>): Promise<Result> {
    let db: Connection | undefined
    try {
      db = await this.getDB()
      return await operation(db)
    } catch (error) {
      // Without room it couldn't be opened again either.
      if (isNoRoom(error)) await freeRoom()
      const damaged = isStoreMissing(error)
      if (!damaged && !isConnectionLost(error)) throw error
      if (damaged) requestIndexedDBRepair()
      if (db) this.drop(db)
      return operation(await this.getDB(damaged && db ? db.version + 1 : undefined))
    }
  }
}

export const offlineStorage = new OfflineStorage()
