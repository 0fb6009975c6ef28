/*
 * Reads a branch's catalogue from the backend in three separate parts: its available listings, the
 * active products behind them, and the tables that make up its modifiers. Each query is handed to
 * `readAllPages` as a function of a row range. Each order ends with `id`, because rows that sort
 * alike could otherwise change places between two pages and be skipped or read twice.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import type { CatalogueProduct } from './catalogueRows'
import type { ModifierCatalog } from './modifierGroups'

/*
 * The catalogue as the person who is signed in may read it. `!inner()` keeps a table's rows to those that belong to
 * the branch and adds no column to them.
 */

export const readListings = (branchId: string): Promise<Row<'branch_products'>[]> =>
  readAllPages((from, to) =>
    backendClient
      .from('branch_products')
      .select('*')
      .eq('branch_id', branchId)
      .eq('is_available', true)
      .order('id')
      .range(from, to),
  )

/**
 * The filter on `variants` thins out that list only: a product without an active variant still
 * comes, with an empty list. The filters on `branch_products` decide about the product itself,
 * because that join is inner.
 */
export const readListedProducts = (branchId: string): Promise<CatalogueProduct[]> =>
  readAllPages((from, to) =>
    backendClient
      .from('products')
      .select('*, variants:product_variants(*), branch_products!inner()')
      .eq('is_active', true)
      .eq('variants.is_active', true)
      .eq('branch_products.branch_id', branchId)
      .eq('branch_products.is_available', true)
      .order('id')
      .range(from, to),
  )

export async function readModifierCatalog(branchId: string): Promise<ModifierCatalog> {
  // The names must stand in the order of the reads below. If one read fails, the whole call fails,
  // so no caller gets half a set.
  const [productModifierGroups, modifierGroups, modifierItems, branchModifierGroups, branchModifierItems] =
    await Promise.all([
      readAllPages((from, to) =>
        backendClient
          .from('product_modifier_groups')
          .select('*, products!inner(branch_products!inner())')
          .eq('products.branch_products.branch_id', branchId)
          .order('created_at')
          .order('id')
          .range(from, to),
      ),
      readAllPages((from, to) =>
        backendClient.from('modifier_groups').select('*').eq('is_active', true).order('id').range(from, to),
      ),
      readAllPages((from, to) =>
        backendClient.from('modifier_items').select('*').eq('is_active', true).order('id').range(from, to),
      ),
      readAllPages((from, to) =>
        backendClient
          .from('branch_modifier_groups')
          .select('*')
          .eq('branch_id', branchId)
          .order('id')
          .range(from, to),
      ),
      readAllPages((from, to) =>
        backendClient
          .from('branch_modifier_items')
          .select('*')
          .eq('branch_id', branchId)
          .order('id')
          .range(from, to),
      ),
    ])
  return { productModifierGroups, modifierGroups, modifierItems, branchModifierGroups, branchModifierItems }
}
