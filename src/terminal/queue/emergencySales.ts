import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { isQueuedSale, type PendingQueueItem, type QueuedSale, readQueue } from '@/device/queue/queueRecords'
import { storedList } from '@/shared/stored'

/*
 * Where sales wait while the device's store takes nothing. They are uploaded from here too: a full disk has room
 * again only once something has been sent.
 */

const STORAGE_KEY = 'tillora.emergencyOfflineSales'

const readList = () => storedList<unknown>(STORAGE_KEY)

const isWhole = (sale: unknown): sale is QueuedSale =>
  Boolean((sale as QueuedSale | null)?.id) && isQueuedSale(sale as QueuedSale)

const readEmergencySales = () => readList().filter(isWhole)

function writeList(sales: unknown[]): void {
  if (sales.length > 0) localStorage.setItem(STORAGE_KEY, JSON.stringify(sales))
  else localStorage.removeItem(STORAGE_KEY)
}

/** Throws when there is no room here either. */
export function addEmergencySale(sale: QueuedSale): void {
  writeList([...readEmergencySales().filter(({ id }) => id !== sale.id), sale])
}

export function removeEmergencySales(ids: readonly string[]): void {
  // Read anew: the till may have added another sale since.
  if (readList().length > 0) writeList(readEmergencySales().filter(({ id }) => !ids.includes(id)))
}

/** Moves the sales into the store. Throws, and keeps them here, when it still takes nothing. */
export async function drainEmergencyOfflineSales(): Promise<void> {
  const sales = readEmergencySales()
  await offlineStorage.bulkSet(STORES.PENDING_SALES, sales)
  removeEmergencySales(sales.map(({ id }) => id))
}

/** Everything on the device that may have to be sent, each operation once, however many copies there are. */
export async function readWholeQueue(): Promise<PendingQueueItem[]> {
  await drainEmergencyOfflineSales().catch((error) => {
    console.warn('[offlineQueue] the store takes no sales', error)
  })
  const left = readEmergencySales()
  const queue = await readQueue().catch((error) => {
    // Without the store these are all that can be saved. With nothing here the failure must be heard.
    if (left.length === 0) throw error
    return []
  })
  const stored = new Set(queue.map(({ id }) => id))
  return [...queue, ...left.filter(({ id }) => !stored.has(id))]
}
