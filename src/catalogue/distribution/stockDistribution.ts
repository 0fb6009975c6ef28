import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { PricedProduct } from '@/shared/prices'

export interface Store {
  id: string
  name: string
  code: string | null
  /** Where it stands in `sold` of each product. */
  place: number
}

export interface DistributedProduct extends PricedProduct {
  id: string
  name: string
  sku: string
  category_id: string | null
  department_group_id: string | null
  /** A 1 for each store that sells it. */
  sold: string
}

export interface Distribution {
  /** Those whose listings the user may change. */
  stores: readonly Store[]
  products: readonly DistributedProduct[]
}

export const distributionQuery = (tenantId: string) =>
  queryOptions({
    queryKey: ['branch-products', tenantId, 'distribution'],
    queryFn: () => readDistribution(tenantId),
  })

export async function readDistribution(tenantId: string): Promise<Distribution> {
  const { data } = await backendClient.rpc('product_distribution', { _customer_id: tenantId }).throwOnError()
  const { branches, products } = data as unknown as {
    branches: Omit<Store, 'place'>[]
    products: DistributedProduct[]
  }
  return { stores: branches.map((branch, place) => ({ ...branch, place })), products }
}

/** What one store's listings say of the price. `resolveRetailPrice` says what is asked. */
export const storePricesQuery = (branchId: string) =>
  queryOptions({
    queryKey: ['branch-products', branchId, 'prices'],
    async queryFn() {
      const listings = await readAllPages((from, to) =>
        backendClient
          .from('branch_products')
          .select('product_id, price')
          .eq('branch_id', branchId)
          .order('product_id')
          .range(from, to),
      )
      return new Map(listings.map(({ product_id, price }) => [product_id, price]))
    },
  })

/** What was ticked and isn't saved yet: by store and product, whether the store is to sell it. */
export type Ticks = ReadonlyMap<string, ReadonlyMap<string, boolean>>

export const NO_TICKS: Ticks = new Map()

export const isSold = (product: DistributedProduct, { place }: Store) => product.sold[place] === '1'

export const isTicked = (ticks: Ticks, product: DistributedProduct, store: Store): boolean =>
  ticks.get(store.id)?.get(product.id) ?? isSold(product, store)

/** Ticks products at stores, or unticks them. What then stands as it is stored is no change. */
export function tick(
  ticks: Ticks,
  products: readonly DistributedProduct[],
  stores: readonly Store[],
  wanted: boolean,
): Ticks {
  const next = new Map(ticks)
  for (const store of stores) {
    const atStore = new Map(ticks.get(store.id))
    for (const product of products) {
      if (isSold(product, store) === wanted) atStore.delete(product.id)
      else atStore.set(product.id, wanted)
    }
    if (atStore.size > 0) next.set(store.id, atStore)
    else next.delete(store.id)
  }
  return next
}

interface StoreChange {
  storeId: string
  wanted: boolean
  productIds: string[]
}

/** Somebody else may have stored the same meanwhile, or have taken the product off sale. */
export function changesOf({ stores, products }: Distribution, ticks: Ticks): StoreChange[] {
  if (ticks.size === 0) return []
  return stores.flatMap((store) => {
    const atStore = ticks.get(store.id)
    if (!atStore) return []
    return [true, false].map((wanted) => ({
      storeId: store.id,
      wanted,
      productIds: products
        .filter((product) => atStore.get(product.id) === wanted && isSold(product, store) !== wanted)
        .map(({ id }) => id),
    }))
  })
}

export const countOf = (changes: readonly StoreChange[]): number =>
  changes.reduce((sum, { productIds }) => sum + productIds.length, 0)

/** The backend lists some 15,000 products a second and gives up a request after 20 seconds. */
const LISTINGS_PER_REQUEST = 20_000

/**
 * Saves them, stores with the same products together. What has landed before a failure stays and is no change any more, so
 * saving again does the rest.
 */
export async function saveChanges(
  changes: readonly StoreChange[],
  onProgress: (saved: number) => void = () => {},
): Promise<number> {
  const alike = new Map<string, { wanted: boolean; productIds: string[]; storeIds: string[] }>()
  for (const { storeId, wanted, productIds } of changes) {
    if (productIds.length === 0) continue
    const key = `${wanted} ${productIds.join()}`
    const known = alike.get(key)
    if (known) known.storeIds.push(storeId)
    else alike.set(key, { wanted, productIds, storeIds: [storeId] })
  }
  let saved = 0
  for (const { wanted, productIds, storeIds } of alike.values()) {
    const atOnce = Math.max(1, Math.floor(LISTINGS_PER_REQUEST / productIds.length))
    for (let from = 0; from < storeIds.length; from += atOnce) {
      const part = storeIds.slice(from, from + atOnce)
      await backendClient
        .rpc('distribute_products', { _product_ids: productIds, _branch_ids: part, _is_available: wanted })
        .throwOnError()
      saved += productIds.length * part.length
      onProgress(saved)
    }
  }
  return saved
}
