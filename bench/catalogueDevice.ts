/*
 * What the page of `catalogue.ts` runs: a till that fetches its catalogue, and one that opens with it.
 */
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

/** What stands between opening the till and drawing its grid. */
export async function open(branchId: string) {
  const start = performance.now()
  const rows = sortCatalogue(await readStoredCatalogue(branchId), 'manual')
  categoriesOf(rows)
  return { rows: rows.length, readyMs: since(start) }
}
