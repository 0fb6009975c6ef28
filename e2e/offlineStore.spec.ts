/*
 * Runs the offline storage module in a real browser page and checks that queued sales outlive a
 * reload, an upgrade of the database by a second window and a write that exceeds the quota. An
 * init script puts the bundled module into every page of the context as the global `store`, so
 * each load starts a new instance over the same origin's data. The steps build on one another:
 * sale-1 must be stored before the second window adds sale-2.
 */
import { expect, test } from '@playwright/test'
import type * as OfflineStore from '../src/core/offline/offlineStorage'
import { bundleForPage } from './support/bundle'

/**
 * A type only: the global exists in the page, so `store` can be used just inside functions that
 * are handed to `evaluate`.
 */
declare const store: typeof OfflineStore

const ADDRESS = 'http://localhost:5450/'

test('unsent sales survive a reload, an upgrade and a full disk', async ({ context, page }) => {
  // Nothing listens there: the page needs an origin of its own, not a server.
  await context.route(`${ADDRESS}**`, (route) => route.fulfill({ contentType: 'text/html', body: 'till' }))
  await context.addInitScript({ content: await bundleForPage('core/offline/offlineStorage.ts', 'store') })
  const unsentSales = () =>
    page.evaluate(async () => {
      const sales = await store.offlineStorage.getAll<{ id: string }>(store.STORES.PENDING_SALES)
      return sales.map(({ id }) => id)
    })

  const devtools = await context.newCDPSession(page)
  await devtools.send('Storage.overrideQuotaForOrigin', {
    origin: new URL(ADDRESS).origin,
    quotaSize: 2_000_000,
  })
  await page.goto(ADDRESS)
  await page.evaluate(() => store.offlineStorage.set(store.STORES.PENDING_SALES, { id: 'sale-1' }))
  await page.reload()
  expect(await unsentSales()).toEqual(['sale-1'])

  // This window holds the database open while the other one upgrades it.
  const otherWindow = await context.newPage()
  await otherWindow.goto(ADDRESS)
  await otherWindow.evaluate(async () => {
    store.requestIndexedDBRepair()
    await new store.OfflineStorage().set(store.STORES.PENDING_SALES, { id: 'sale-2' })
  })
  expect(await unsentSales()).toEqual(['sale-1', 'sale-2'])

  const outcome = await page.evaluate(async () => {
    const { offlineStorage, STORES } = store
    const products = (size: number) =>
      Array.from({ length: 100 }, (_, id) => ({
        id,
        branch_id: 'b1',
        picture: crypto.getRandomValues(new Uint8Array(size)),
      }))
    await offlineStorage.bulkSet(STORES.PRODUCTS_CACHE, products(1))
    // A hundred pictures of 50 000 bytes are 5 000 000, over the quota of 2 000 000. The
    // replacement must fail as a whole: had its removals stayed, fewer than 100 products would be
    // counted below.
    const failure = await offlineStorage
      .replaceByIndex(STORES.PRODUCTS_CACHE, 'branch_id', 'b1', products(50_000))
      .then(
        () => null,
        (error: Error) => error.name,
      )
    return { failure, products: (await offlineStorage.getAll(STORES.PRODUCTS_CACHE)).length }
  })
  expect(outcome).toEqual({ failure: 'QuotaExceededError', products: 100 })
  expect(await unsentSales()).toEqual(['sale-1', 'sale-2'])
})
