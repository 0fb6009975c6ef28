/*
 * Checks that OfflineStorage keeps queued records through damage, repairs and lost databases, and
 * that its bulk writes and range reads hold. The storage talks to an in-memory IndexedDB, whose
 * globals must be there first because importing the storage module already opens a connection.
 * Tests meet in two places only, the global indexedDB and localStorage, which carries the noted
 * version and the copies of queued records. A second OfflineStorage plays a restart or another
 * window, and a new IDBFactory plays a browser that has lost the database.
 */
import 'fake-indexeddb/auto'
import { IDBFactory } from 'fake-indexeddb'
import { type IDBPDatabase, openDB } from 'idb'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { readDiskState } from './diskRoom'
import { OfflineStorage, requestIndexedDBRepair, STORES } from './offlineStorage'

const DATABASE = 'tillora_offline'
const VERSION_KEY = 'tillora_offline_repair_version'
const SALE = { id: 'sale-1', branch_id: 'b1', created_at: '2027-01-01T08:00:00Z' }

const connections: IDBPDatabase[] = []

/** A database as an earlier release, or an accident, left it behind. */
async function existingDatabase(version: number, stores: string[]): Promise<IDBPDatabase> {
  const db = await openDB(DATABASE, version, {
    upgrade(upgrading) {
      for (const store of stores) upgrading.createObjectStore(store, { keyPath: 'id' })
    },
  })
  // This connection doesn't listen for versionchange, so it blocks every upgrade for as long as it
  // stays open.
  connections.push(db)
  if (stores.includes(STORES.PENDING_SALES)) await db.put(STORES.PENDING_SALES, SALE)
  return db
}

beforeEach(() => {
  // Both go together: an empty database beside leftover copies would be filled with the previous
  // test's sales on its first opening.
  globalThis.indexedDB = new IDBFactory()
  localStorage.clear()
})

afterEach(async () => {
  // What was written last is copied to its second place once others have had their turn.
  await new Promise((resolve) => setTimeout(resolve))
  vi.restoreAllMocks()
  // Taking the entries out with splice leaves the list empty for the next test.
  for (const db of connections.splice(0)) db.close()
})

describe('what waits in the queue outlives', () => {
  // Version 10 opens as it is, lacks required stores and goes to 11. Version 12 refuses the
  // request for 10, is opened without a number and goes to 13; 'abc' counts as 0 and takes the
  // same way. 1e300 is no safe integer, so 10 is requested and the upgrade from 8 adds the stores.
  it.each([
    ['a database that lost a store it needs', 10, null],
    ['a repaired database whose noted version was wiped', 12, null],
    ['a noted version that is no number', 12, 'abc'],
    ['a noted version that no browser accepts', 8, '1e300'],
  ])('%s', async (_, version, noted) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const db = await existingDatabase(version, [STORES.PENDING_SALES, STORES.PRODUCTS_CACHE])
    db.close()
    // Must precede the constructor, which reads the noted version at once.
    if (noted) localStorage.setItem(VERSION_KEY, noted)

    const storage = new OfflineStorage()
    expect(await storage.getAll(STORES.PENDING_SALES)).toEqual([SALE])
    // Not part of what is checked on opening: the read itself finds the store missing.
    await storage.set(STORES.TERMINAL_SHIFT_CLOSURES, { client_closure_id: 'z1' })
    expect(await storage.getAll(STORES.PATRON_POINTS_CACHE)).toEqual([])
    // The next start has to ask for the version that the repair reached.
    expect(Number(localStorage.getItem(VERSION_KEY))).toBeGreaterThan(version)
    expect(await new OfflineStorage().getAll(STORES.PENDING_SALES)).toEqual([SALE])
  })

  it('a browser that throws the database away, as some do on a full disk', async () => {
    const till = new OfflineStorage()
    const later = { ...SALE, id: 'sale-2' }
    await till.bulkSet(STORES.PENDING_SALES, [SALE, later, { ...SALE, id: 'sale-3' }])
    // The copies have to follow updates and deletions too, or sale-3 would come back and sale-2
    // would lose its attempt.
    await till.update(STORES.PENDING_SALES, ['sale-2'], () => ({ ...later, attempts: 1 }))
    await till.delete(STORES.PENDING_SALES, 'sale-3')
    await till.set(STORES.TERMINAL_SHIFT_CLOSURES, { client_closure_id: 'z1' })
    await till.set(STORES.PRODUCTS_CACHE, { id: 'p1' })
    // Copies are made in a timer after the write has ended. This closure is the last record to be
    // copied, so the sales are there by then as well.
    await vi.waitFor(() =>
      expect(localStorage.getItem('tillora.copy.terminal_shift_closures_cache/z1')).toBeTruthy(),
    )

    globalThis.indexedDB = new IDBFactory()
    const restarted = new OfflineStorage()
    expect(await restarted.getAll(STORES.PENDING_SALES)).toEqual([SALE, { ...later, attempts: 1 }])
    expect(await restarted.getAll(STORES.TERMINAL_SHIFT_CLOSURES)).toEqual([{ client_closure_id: 'z1' }])
    // Products can be fetched again, so they get no copy.
    expect(await restarted.getAll(STORES.PRODUCTS_CACHE)).toEqual([])
    expect(readDiskState().isFull).toBe(true)
  })

  it('a repair in another window', async () => {
    const till = new OfflineStorage()
    await till.set(STORES.PENDING_SALES, SALE)
    // Notes version 11. Opening at 11 makes the first window drop its connection at 10, and its
    // next read reopens at 11.
    requestIndexedDBRepair()
    await new OfflineStorage().set(STORES.PENDING_SALES, { ...SALE, id: 'sale-2' })
    expect(await till.getAll(STORES.PENDING_SALES)).toHaveLength(2)
  })

  it('a window that does not let go: the write fails in time, and works once the window has closed', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    // The database must keep running while the clock stands still, so no other timers are faked.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const stubborn = await existingDatabase(8, [STORES.PENDING_SALES])
    const storage = new OfflineStorage()
    // The expectation is attached before the clock moves, so the rejection never goes unhandled.
    const refused = expect(storage.set(STORES.PENDING_SALES, { ...SALE, id: 'sale-2' })).rejects.toThrow(
      'Timed out',
    )
    await vi.advanceTimersByTimeAsync(5000)
    await refused
    // The cleanup after each test waits for a real setTimeout.
    vi.useRealTimers()

    stubborn.close()
    await storage.set(STORES.PENDING_SALES, { ...SALE, id: 'sale-3' })
    // No sale-2: the refused write gave up before its transaction began, and isn't made up for
    // later.
    expect(await storage.getAll<typeof SALE>(STORES.PENDING_SALES)).toMatchObject([SALE, { id: 'sale-3' }])
  })
})

describe('writing many records', () => {
  const products = (ids: string[]) => ids.map((id) => ({ id, branch_id: 'b1' }))

  it('replaces the catalogue of one branch and leaves the others', async () => {
    const storage = new OfflineStorage()
    await storage.bulkSet(STORES.PRODUCTS_CACHE, [...products(['a', 'b']), { id: 'x', branch_id: 'b2' }])
    const result = await storage.replaceByIndex(STORES.PRODUCTS_CACHE, 'branch_id', 'b1', products(['c']))
    expect(result).toEqual({ removed: 2, added: 1 })
    expect(await storage.getAll(STORES.PRODUCTS_CACHE)).toMatchObject([{ id: 'c' }, { id: 'x' }])
  })

  it('keeps the old catalogue whole when one new record is refused', async () => {
    const storage = new OfflineStorage()
    await storage.bulkSet(STORES.PRODUCTS_CACHE, products(['a', 'b']))
    // The record without an id sits in the middle, so c is already written when it fails. In the
    // replacement a and b are already deleted by then, and only the rollback brings them back.
    const broken = [...products(['c']), { branch_id: 'b1' }, ...products(['d'])]
    await expect(storage.set(STORES.PRODUCTS_CACHE, { branch_id: 'b1' })).rejects.toThrow()
    await expect(storage.bulkSet(STORES.PRODUCTS_CACHE, broken)).rejects.toThrow()
    await expect(storage.replaceByIndex(STORES.PRODUCTS_CACHE, 'branch_id', 'b1', broken)).rejects.toThrow()
    expect(await storage.getAll(STORES.PRODUCTS_CACHE)).toEqual(products(['a', 'b']))
  })
})

it('reads a range with both ends, and without an upper one', async () => {
  const storage = new OfflineStorage()
  // ISO days sort as text in the order of the calendar, which the range relies on.
  const days = ['2027-01-01', '2027-01-02', '2027-01-03', '2027-01-04']
  await storage.bulkSet(
    STORES.SALES_HISTORY,
    days.map((day) => ({ id: day, trading_date: day })),
  )
  const idsFrom = async (lower: string, upper?: string) => {
    const found = await storage.getByRange<{ id: string }>(STORES.SALES_HISTORY, 'trading_date', lower, upper)
    return found.map(({ id }) => id)
  }
  expect(await idsFrom('2027-01-02', '2027-01-03')).toEqual(days.slice(1, 3))
  expect(await idsFrom('2027-01-03')).toEqual(days.slice(2))
})
