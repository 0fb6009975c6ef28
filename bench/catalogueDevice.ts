/*
 * What the page of `catalogue.ts` runs: a till that fetches its catalogue, and one that opens with it.
 */
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { categoriesOf, sortCatalogue } from '@/terminal/catalogue/catalogueView'
import { cacheOfflineCatalog } from '@/terminal/catalogue/offlineCatalog'
import { readStoredCatalogue } from '@/terminal/catalogue/storedCatalogue'

const since = (start: number) => Math.round(performance.now() - start)

/** Until the till could sell without a line. Pictures and the rest follow, at the speed of the storage's own line. */
export function download(branchId: string, tenantId: string): Promise<number> {
  const start = performance.now()
  return new Promise((resolve, reject) => {
    const onProgress = (phase: string) => phase === 'products' && resolve(since(start))
    cacheOfflineCatalog({ branchId, tenantId, onProgress }).catch(reject)
  })
}

/** What stands between opening the till and drawing its grid, and the same records read from the disk alone. */
export async function open(branchId: string) {
  const start = performance.now()
  const rows = sortCatalogue(await readStoredCatalogue(branchId), 'manual')
  categoriesOf(rows)
  const readyMs = since(start)
  const bareStart = performance.now()
  await offlineStorage.getByIndex(STORES.PRODUCTS_CACHE, 'branch_id', branchId)
  return { rows: rows.length, readyMs, readMs: since(bareStart) }
}
