import { replaceEqualDeep } from '@tanstack/react-query'
import type { Row } from '@/core/writes'
import { groupBy } from '@/shared/groupBy'
import { resolveRetailPrice } from '@/shared/prices'
import { type ModifierGroup, modifierGroupsByProduct } from './modifierGroups'
import type { PosCatalog } from './posCatalog'

export interface CatalogueProduct extends Row<'products'> {
  variants: Row<'product_variants'>[]
  /** Absent while nobody has said which there are. A product without any has an empty list. */
  modifier_groups?: ModifierGroup[]
}

/** What a branch sells, as the till shows it: the branch's listing with the product in it. */
export interface CatalogueRow extends Omit<Row<'branch_products'>, 'price'> {
  /** What the till asks, VAT included. */
  price: number
  product: CatalogueProduct
}

/** The backend has answered: the branch has nothing to sell. A new shop begins so, and a device may still know better. */
export class NothingListedError extends Error {}

/** Listings of products that are gone or switched off fall away. */
export function joinCatalogue(
  listings: readonly Row<'branch_products'>[],
  products: readonly CatalogueProduct[],
): CatalogueRow[] {
  const byId = new Map(products.map((product) => [product.id, product]))
  return listings.flatMap((listing) => {
    const product = byId.get(listing.product_id)
    return product ? [{ ...listing, price: resolveRetailPrice(product, listing.price), product }] : []
  })
}

export function productsOf({ products, variants, modifierCatalog }: PosCatalog): CatalogueProduct[] {
  const variantsOf = groupBy(variants, ({ product_id }) => product_id)
  const groupsOf = modifierCatalog && modifierGroupsByProduct(modifierCatalog)
  return products.map((product) => ({
    ...product,
    variants: variantsOf.get(product.id) ?? [],
    ...(groupsOf && { modifier_groups: groupsOf.get(product.id) ?? [] }),
  }))
}

/** Where nobody could say which modifiers a product has, those that the device knows still hold. */
export function keepKnownModifiers(rows: CatalogueRow[], known: readonly CatalogueRow[]): CatalogueRow[] {
  if (rows.every(({ product }) => product.modifier_groups)) return rows
  const groupsOf = new Map(known.map(({ product_id, product }) => [product_id, product.modifier_groups]))
  return rows.map((row) => {
    const modifier_groups = row.product.modifier_groups ?? groupsOf.get(row.product_id)
    return modifier_groups ? { ...row, product: { ...row.product, modifier_groups } } : row
  })
}

/** Comparing these takes a slow till some 10 ms. */
const ROWS_IN_TURN = 250

/**
 * The new rows, each as the same object as before where nothing changed: the till then draws only what is new. When
 * nothing changed at all, the old list itself. The cashier has a turn in between.
 */
export async function reuseRows(known: CatalogueRow[], rows: CatalogueRow[]): Promise<CatalogueRow[]> {
  const before = new Map(known.map((row) => [row.id, row]))
  const merged: CatalogueRow[] = []
  for (const row of rows) {
    merged.push(replaceEqualDeep(before.get(row.id), row) as CatalogueRow)
    if (merged.length % ROWS_IN_TURN === 0) await new Promise((resolve) => setTimeout(resolve))
  }
  const isSame = merged.length === known.length && merged.every((row) => before.get(row.id) === row)
  return isSame ? known : merged
}
