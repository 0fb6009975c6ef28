/*
 * Finds products for a sales line and works out what each brings into it: price without VAT, VAT
 * rate, discount and available stock. searchGoods runs the search first, then reads stock and
 * prices for the ids found, and lineOf joins them per product. Whether VAT is charged is a
 * separate query, whose answer the caller passes in. The remaining queries serve the pickers of
 * batches and serial units and the names of units already picked. Paged reads sort down to the id,
 * because pages cut from an unsettled order could repeat or skip rows.
 */
import { type ProductChoice, searchProducts } from '@/catalogue/productChoices'
import { backendClient } from '@/core/backendClient'
import { readAllPages, readByIds } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { labelOf } from '@/inventory/lines/stockUnits'
import { isVatRegistered } from '@/printing/receiptBusiness'
import { resolveRetailPrice, vatRateOf } from '@/shared/prices'
import type { DocumentLine } from './documentLines'

/** Who sells, and to whom: by this a product has its price. */
export interface SalesTerms {
  tenantId: string
  /**
   * Null reads stock across branches and leaves out branch prices.
   */
  branchId: string | null
  /**
   * Null means no level prices and no general discount.
   */
  priceLevelId: string | null
}

/** What can be promised of each product: what lies there, less what is set aside for orders. */
export async function readAvailable(branchId: string | null, productIds: readonly string[]) {
  const rows = await readByIds(productIds, (ids, from, to) => {
    const query = backendClient
      .from('v_branch_available_stock')
      .select('product_id, available_quantity')
      .in('product_id', ids)
    // The branch filter is optional, but the order isn't: range cuts pages out of it.
    return (branchId ? query.eq('branch_id', branchId) : query).order('id').range(from, to)
  })
  // A product can have several rows, one for each branch when no branch is given, so they are
  // added up. Rows of 3 and 4 give 7, and a null quantity counts as 0. A product without rows is
  // missing from the map, and searchGoods reads that as 0.
  const available = new Map<string, number>()
  for (const { product_id, available_quantity } of rows) {
    available.set(product_id!, (available.get(product_id!) ?? 0) + (available_quantity ?? 0))
  }
  return available
}

/** Whoever isn't registered charges no VAT, and his prices hold none. */
export const chargesVatQuery = (tenantId: string, branchId: string | null) => ({
  queryKey: ['branches', 'charges-vat', tenantId, branchId],
  queryFn: async () => {
    // Both reads run at once, and throwOnError turns a failed one into a failed query. Otherwise
    // an error would look like a company or branch without a registration.
    const [company, branch] = await Promise.all([
      backendClient
        .from('customers')
        .select('is_vat_registered')
        .eq('id', tenantId)
        .maybeSingle()
        .throwOnError(),
      branchId
        ? backendClient
            .from('branches')
            .select('is_vat_registered')
            .eq('id', branchId)
            .maybeSingle()
            .throwOnError()
        : null,
    ])
    return isVatRegistered({ company: company.data, branch: branch?.data ?? null })
  },
})

async function readPrices({ branchId, priceLevelId }: SalesTerms, productIds: string[]) {
  // The level and its prices are read side by side, before it is known whether the level is
  // active. That saves a round trip; the prices of an inactive level are dropped below.
  const [listings, level, levelPrices] = await Promise.all([
    branchId
      ? backendClient
          .from('branch_products')
          .select('product_id, price')
          .eq('branch_id', branchId)
          .in('product_id', productIds)
          .throwOnError()
      : null,
    priceLevelId
      ? backendClient
          .from('price_levels')
          .select('default_discount_percent, is_active')
          .eq('id', priceLevelId)
          .maybeSingle()
          .throwOnError()
      : null,
    priceLevelId
      ? backendClient
          .from('product_price_level_prices')
          .select('product_id, price')
          .eq('price_level_id', priceLevelId)
          .in('product_id', productIds)
          .throwOnError()
      : null,
  ])
  // The default covers a read that was skipped for want of a branch or level: its rows are
  // undefined and give an empty map. A null price is kept in the map, and lineOf treats it like a
  // missing one.
  const byProduct = (rows: { product_id: string; price: number | null }[] = []) =>
    new Map(rows.map(({ product_id, price }) => [product_id, price]))
  // An inactive or missing level counts as no level: neither its prices nor its discount apply.
  const isActive = level?.data?.is_active === true
  return {
    ofBranch: byProduct(listings?.data),
    ofLevel: byProduct(isActive ? levelPrices?.data : []),
    generalDiscount: (isActive && level.data?.default_discount_percent) || 0,
  }
}

export interface Goods {
  product: ProductChoice
  /**
   * Summed over branches if the terms name none, and 0 where no stock row was found.
   */
  available: number
  /** What the product brings into its line. */
  line: Pick<
    DocumentLine,
    | 'product_id'
    | 'description'
    | 'unit_price_excl'
    | 'vat_rate'
    | 'tracking_mode'
    | 'sku'
    | 'unit_ids'
    | 'batch_id'
  > &
    Partial<Pick<DocumentLine, 'discount_percent'>>
}

type Prices = Awaited<ReturnType<typeof readPrices>>

/**
 * The price that the same client pays at the till. Without VAT it keeps all its decimals: rounded, one in ten goods would
 * be invoiced a cent off its price on the shelf.
 */
function lineOf(product: ProductChoice, prices: Prices, chargesVat: boolean): Goods['line'] {
  const { id, name, sku, vat_type, tracking_mode } = product
  // A price the level sets for this product and the general discount exclude each other. With a
  // general discount of 10, a product that has a level price gets 0 and one without gets 10. With
  // no general discount the field is left out of the line.
  const { ofBranch, ofLevel, generalDiscount } = prices
  const levelPrice = ofLevel.get(id)
  // The level's price goes first. Only a null or missing one falls through to the retail price, so
  // a level price of 0 stands.
  const priceIncl = levelPrice ?? resolveRetailPrice(product, ofBranch.get(id))
  // A fraction here, but the line wants percent, hence the times 100 below. At 0.15, a price of
  // 45.50 becomes 39.5652… without VAT, which leads back to 45.50. Rounded to 39.57 it would lead
  // to 45.51. Without VAT the divisor is 1 and the price stays as it is.
  const vatRate = chargesVat ? vatRateOf(vat_type) : 0
  return {
    product_id: id,
    description: sku ? `${name} (${sku})` : name,
    unit_price_excl: priceIncl / (1 + vatRate),
    vat_rate: vatRate * 100,
    // What the level asks by name has its discount in it.
    ...(generalDiscount > 0 && { discount_percent: levelPrice == null ? generalDiscount : 0 }),
    tracking_mode: tracking_mode ?? 'none',
    sku,
    unit_ids: [],
    batch_id: null,
  }
}

export async function searchGoods(terms: SalesTerms, chargesVat: boolean, text: string): Promise<Goods[]> {
  // The search has to finish first, since stock and prices are asked by the ids it finds. Its
  // order is kept in the result.
  const products = await searchProducts(terms.tenantId, text)
  const ids = products.map(({ id }) => id)
  const [available, prices] = await Promise.all([readAvailable(terms.branchId, ids), readPrices(terms, ids)])
  return products.map((product) => ({
    product,
    available: available.get(product.id) ?? 0,
    line: lineOf(product, prices, chargesVat),
  }))
}

export type Batch = Pick<
  Row<'stock_batches'>,
  'id' | 'batch_number' | 'expiry_date' | 'quantity_remaining' | 'cost_per_unit'
>

interface Shelf {
  tenantId: string
  branchId: string | null
  productId: string
}

/** The first to expire stands first. */
export const batchesQuery = ({ tenantId, branchId, productId }: Shelf) => ({
  queryKey: ['stock_batches', 'picker', tenantId, branchId, productId],
  queryFn: () =>
    readAllPages((from, to) => {
      const query = backendClient
        .from('stock_batches')
        .select('id, batch_number, expiry_date, quantity_remaining, cost_per_unit')
        .eq('tenant_id', tenantId)
        .eq('product_id', productId)
        .eq('status', 'active')
      // Without a branch, the tenant's active batches of this product from any branch are listed.
      // Those without an expiry date come last, and the id settles equal dates.
      return (branchId ? query.eq('branch_id', branchId) : query)
        .order('expiry_date', { nullsFirst: false })
        .order('id')
        .range(from, to)
    }),
})

/** What came first stands first. */
export const unitsQuery = ({ tenantId, branchId, productId }: Shelf, returnedBy?: string) => ({
  queryKey: ['stock_units', 'picker', tenantId, branchId, productId, returnedBy],
  queryFn: () =>
    readAllPages((from, to) => {
      const units = backendClient
        .from('stock_units')
        .select('id, serial_number, unit_number, condition')
        .eq('tenant_id', tenantId)
        .eq('product_id', productId)
      // Goods coming back are units sold to that client, whichever branch they are recorded at.
      // Otherwise the units in stock at the given branch are offered. The key includes returnedBy,
      // so the two lists don't share a cache entry.
      const offered = returnedBy
        ? units.eq('status', 'sold').eq('client_id', returnedBy)
        : units.eq('status', 'in_stock').eq('branch_id', branchId ?? '')
      return offered
        .order('received_at', { nullsFirst: false })
        .order('serial_number')
        .order('id')
        .range(from, to)
    }),
  enabled: Boolean(branchId),
})

export const unitNamesQuery = (ids: readonly string[]) => ({
  queryKey: ['stock_units', 'names', ids],
  queryFn: async () => {
    const units = await readByIds(ids, (chunk, from, to) =>
      backendClient
        .from('stock_units')
        .select('id, serial_number, unit_number')
        .in('id', chunk)
        .order('id')
        .range(from, to),
    )
    // A unit that wasn't found has no entry, so callers need a fallback for its name.
    return new Map(units.map((unit) => [unit.id, labelOf(unit)]))
  },
  enabled: ids.length > 0,
})
