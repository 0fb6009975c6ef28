import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { deleteRow, type Row, readRow, saveRow, updateExpected } from '@/core/writes'
import { isOwnPrice, listingPrice, resolveRetailPrice } from '@/shared/prices'
import type { RecordChange } from '@/ui/record/useRecordForm'
import type { NewProductValues, StockCardValues } from './productForm'

export type Product = Row<'products'>

/** The first words of the queries that show products, for whoever changes one. */
export const PRODUCT_QUERIES = ['products', 'pos-products', 'branch-products'] as const

const LISTED = [
  ...(['id', 'sku', 'name', 'description', 'category', 'barcode', 'image_url', 'cost_excl'] as const),
  ...(['retail_incl', 'base_price', 'vat_type', 'department_group_id', 'is_active', 'created_at'] as const),
]

export interface ProductListRow extends Pick<Product, (typeof LISTED)[number]> {
  /** What the branch's listing says; null in the list of the whole company. `resolveRetailPrice` says what is asked. */
  branch_price: number | null
  variant_count: number
  modifier_count: number
}

/** What the branch offers, or all products of the company, the newest first. */
export async function readProductList({ tenantId, branchId }: PartialPlace): Promise<ProductListRow[]> {
  const { data } = await backendClient
    .rpc('product_list', { _customer_id: tenantId ?? null, _branch_id: branchId ?? null })
    .throwOnError()
  return data as unknown as ProductListRow[]
}

export const readProduct = (id: string): Promise<Product | null> => readRow('products', id)

/** The other product of the company that has the SKU, or null. */
export async function findSkuOwner(
  tenantId: string,
  sku: string,
  except?: string,
): Promise<{ id: string; name: string } | null> {
  const { data } = await backendClient
    .rpc('check_sku_available', { _customer_id: tenantId, _sku: sku.trim(), _exclude_id: except ?? null })
    .throwOnError()
  const [answer] = data
  if (!answer || answer.available) return null
  return { id: answer.conflict_id, name: answer.conflict_name || 'another product' }
}

/** Lists products at branches, each at its own price. What is listed there already stays as it is. */
export async function listProducts(productIds: string[], branchIds: string[]): Promise<number> {
  if (productIds.length === 0 || branchIds.length === 0) return 0
  const { data } = await backendClient
    .rpc('list_products', { _product_ids: productIds, _branch_ids: branchIds })
    .throwOnError()
  return data
}

/** Saves a new product and lists it. A repeat after a lost answer adds nothing. */
export const createProduct =
  (tenantId: string, branchIds: string[]) =>
  async ({ changes, ...change }: RecordChange<NewProductValues>): Promise<Product> => {
    // Sent as nothing, it would count as set by hand.
    const { base_price, ...others } = changes
    const set = typeof base_price === 'number' ? { base_price } : {}
    const product = await saveRow('products', { customer_id: tenantId })({
      ...change,
      changes: { ...others, ...set },
    })
    await listProducts([product.id], branchIds)
    return product
  }

export interface OwnPrice {
  listingId: string
  branchName: string
  /** What its tills ask. */
  price: number
}

/** The branches that ask a price of their own for a product, as far as the caller may see them. */
export async function readOwnPrices({ id }: Pick<Product, 'id'>): Promise<OwnPrice[]> {
  // Its price may have changed since the caller read it, and the listings that followed would pass for the branches' own.
  const product = await readProduct(id)
  if (!product) return []
  const { data } = await backendClient
    .from('branch_products')
    .select('id, price, branches(name)')
    .eq('product_id', id)
    .order('id')
    .throwOnError()
  return data
    .filter(({ price }) => isOwnPrice(product, price))
    .map(({ id: listingId, price, branches }) => ({
      listingId,
      branchName: branches?.name ?? 'A branch',
      price: resolveRetailPrice(product, price),
    }))
    .sort((one, other) => one.branchName.localeCompare(other.branchName))
}

/** A product as its stock card begins: what older rows leave open is shown as it counts. */
export const stockCardRecord = (product: Product): Product => ({
  ...product,
  vat_type: product.vat_type ?? 'standard',
  sold_unit: product.sold_unit ?? 'each',
  base_unit: product.base_unit ?? 'each',
  pack_qty_base: product.pack_qty_base ?? 1,
  retail_incl: product.retail_incl ?? listingPrice(product),
})

/**
 * Saves what was changed on a stock card. Branches without a price of their own follow the new one by themselves; those in
 * `ending` give theirs up, so the user has agreed to that: a corrected description costs no branch its price.
 */
export async function saveStockCard(
  change: RecordChange<StockCardValues>,
  ending: readonly OwnPrice[] = [],
): Promise<Product> {
  const product = await saveRow('products')(change)
  if (ending.length === 0) return product
  const { data, error } = await backendClient
    .from('branch_products')
    .update({ price: listingPrice(product) })
    .in(
      'id',
      ending.map(({ listingId }) => listingId),
    )
    .select('id')
  const reached = new Set(data?.map(({ id }) => id))
  const kept = ending.filter(({ listingId }) => !reached.has(listingId)).map(({ branchName }) => branchName)
  if (kept.length > 0) {
    throw new Error(`The product is saved, but these branches keep their own price: ${kept.join(', ')}`, {
      cause: error,
    })
  }
  return product
}

export const setProductActive = (id: string, is_active: boolean): Promise<Product> =>
  updateExpected('products', id, {}, { is_active })

/** The code that it was added with. No other product gets it before it is taken back. */
export const removeOwnBarcode = ({ id, barcode }: Pick<Product, 'id' | 'barcode'>): Promise<Product> =>
  updateExpected('products', id, { barcode }, { barcode: null })

/** It was sold, or something of it is on the shelf: it can be switched off, and not deleted. */
export class ProductInUseError extends Error {
  override readonly name = 'ProductInUseError'
}

const IS_REFERRED_TO = '23503'

export async function deleteProduct({ id, name }: Pick<Product, 'id' | 'name'>): Promise<void> {
  try {
    await deleteRow('products', id)
  } catch (error) {
    if ((error as { code?: string }).code !== IS_REFERRED_TO) throw error
    const message = `"${name}" has been sold, or there is stock of it. Deactivate it instead.`
    throw new ProductInUseError(message, { cause: error })
  }
}

/** Takes a product out of what a branch offers. What is left of it on the shelf stays on record. */
export async function removeFromBranch(productId: string, branchId: string): Promise<void> {
  const { data: listings } = await backendClient
    .from('branch_products')
    .select('id')
    .eq('branch_id', branchId)
    .eq('product_id', productId)
    .throwOnError()
  for (const { id } of listings) await deleteRow('branch_products', id)
  await backendClient
    .from('branch_stock')
    .delete()
    .eq('branch_id', branchId)
    .eq('product_id', productId)
    .eq('quantity', 0)
    .select('id')
    .throwOnError()
}

/** What the company sells and lists nowhere, with the first names. Only head office is told. */
export async function readUnlistedProducts(tenantId: string): Promise<{ count: number; names: string[] }> {
  const { data, count } = await backendClient
    .rpc('unlisted_products', { _customer_id: tenantId }, { count: 'exact' })
    .order('name')
    .limit(NAMED_UNLISTED)
    .throwOnError()
  return { count: count ?? data.length, names: data.map(({ name }) => name) }
}

/** More of them say no more. */
const NAMED_UNLISTED = 5

/** Lists them at every open branch. Gives how many products and branches that were. */
export async function listUnlistedProducts(
  tenantId: string,
): Promise<{ products: number; branches: number }> {
  const { data } = await backendClient
    .rpc('list_unlisted_products', { _customer_id: tenantId })
    .single()
    .throwOnError()
  return data
}
