import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'
import { listingPrice, type PricedProduct, resolveRetailPrice } from '@/shared/prices'

/** What a branch lists of one product. */
export interface Listing {
  is_available: boolean
  /** With VAT. Without one, or with 0, the branch asks what the product costs. */
  price: number | null
  /** None is the department's. */
  button_color: string | null
  button_size: string | null
}

export const NORMAL_SIZE = 'normal'

export const listingsQuery = (productId: string) =>
  queryOptions({ queryKey: ['branch-products', productId, 'stores'], queryFn: () => readListings(productId) })

/** By branch. */
export async function readListings(productId: string): Promise<ReadonlyMap<string, Listing>> {
  const listings = await readAllPages((from, to) =>
    backendClient
      .from('branch_products')
      .select('branch_id, is_available, price, button_color, button_size')
      .eq('product_id', productId)
      .order('id')
      .range(from, to),
  )
  return new Map(listings.map(({ branch_id, ...listing }) => [branch_id, listing]))
}

/** What somebody has changed and not saved yet, by branch. */
export type ListingChanges = ReadonlyMap<string, Partial<Listing>>

export const NO_CHANGES: ListingChanges = new Map()

/** As the till has it: a branch without a listing doesn't sell the product. */
export const standing = (product: PricedProduct, listing?: Listing): Listing => ({
  is_available: listing?.is_available ?? false,
  price: resolveRetailPrice(product, listing?.price),
  button_color: listing?.button_color || null,
  button_size: listing?.button_size || NORMAL_SIZE,
})

/** Notes a change at each of the branches. What then stands as it is stored is no change. */
export function changeAt(
  changes: ListingChanges,
  branchIds: readonly string[],
  change: Partial<Listing>,
  storedAt: (branchId: string) => Listing,
): ListingChanges {
  const next = new Map(changes)
  for (const id of branchIds) {
    const stored = storedAt(id)
    const left = Object.entries({ ...next.get(id), ...change }).filter(
      ([column, value]) => value !== stored[column as keyof Listing],
    )
    if (left.length > 0) next.set(id, Object.fromEntries(left))
    else next.delete(id)
  }
  return next
}

/** All of them, or none. A field that was emptied goes back to the product's price. */
export async function saveListings(
  product: PricedProduct & { id: string },
  changes: ListingChanges,
): Promise<number> {
  const rows = Array.from(changes, ([branch_id, change]) => ({
    branch_id,
    ...change,
    ...('price' in change && { price: change.price ?? listingPrice(product) }),
  }))
  const { data } = await backendClient
    .rpc('change_listings', { _product_id: product.id, _changes: rows as unknown as Json })
    .throwOnError()
  return data
}

export async function resetListing(productId: string, branchId: string): Promise<void> {
  await backendClient.rpc('reset_listing', { _product_id: productId, _branch_id: branchId }).throwOnError()
}
