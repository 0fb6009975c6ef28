import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, readRow } from '@/core/writes'
import { z } from '@/shared/zod'

/** What certain customers pay, such as wholesale. */
export type PriceLevel = Row<'price_levels'>

export const priceLevelsQuery = (tenantId: string) => ({
  queryKey: ['price_levels', tenantId, 'page'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('price_levels')
        .select('*')
        .eq('tenant_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

/** Null for that of another company. */
export async function readPriceLevel(tenantId: string, id: string): Promise<PriceLevel | null> {
  const level = await readRow('price_levels', id)
  return level?.tenant_id === tenantId ? level : null
}

export const priceLevelSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  description: z.string().check(z.trim()),
  default_discount_percent: z.nullable(
    z.number().check(z.gte(0, 'Enter 0 or more'), z.lte(100, 'Enter 100 or less')),
  ),
  is_default: z.boolean(),
  is_active: z.boolean(),
})

/** The level that new customers get in place of this one, although both are marked for them. */
export const defaultBefore = (level: PriceLevel | null, levels: readonly PriceLevel[]) =>
  levels
    .filter(({ is_default, is_active }) => is_default && is_active)
    .filter((other) => other.id !== level?.id && (!level || other.created_at < level.created_at))
    .sort((one, other) => one.created_at.localeCompare(other.created_at))[0]

/** How many customers, members and clients alike, pay by the level. */
export async function countMembers(levelId: string): Promise<number> {
  const counts = await Promise.all(
    (['patrons', 'fin_customers'] as const).map((table) =>
      backendClient
        .from(table)
        .select('id', { count: 'exact', head: true })
        .eq('price_level_id', levelId)
        .throwOnError(),
    ),
  )
  return counts.reduce((sum, { count }) => sum + (count ?? 0), 0)
}

/** The products that have a price of their own in a level. */
export const levelPricesQuery = (levelId: string) => ({
  queryKey: ['product_price_level_prices', levelId],
  queryFn: async () => {
    const prices = await readAllPages((from, to) =>
      backendClient
        .from('product_price_level_prices')
        .select('id, price, product:products!inner(id, name, sku, base_price, retail_incl, vat_type)')
        .eq('price_level_id', levelId)
        .order('id')
        .range(from, to),
    )
    return prices.sort((one, other) => one.product.name.localeCompare(other.product.name))
  },
})

export type LevelPrice = Awaited<ReturnType<ReturnType<typeof levelPricesQuery>['queryFn']>>[number]

export const levelPricesSchema = z.object({
  items: z
    .array(
      z.object({
        id: z.string(),
        product_id: z.string().check(z.minLength(1, 'Choose a product')),
        asked: z.nullable(z.number()),
        // R0.00 is a price here.
        price: z.number('Enter a price').check(z.nonnegative('Enter 0 or more')),
      }),
    )
    .check(z.minLength(1, 'Choose a product')),
})

/** As many as the backend applies with one insert. What is sent beyond that would wait for its next round. */
const PRICES_A_REQUEST = 100

/**
 * Each is a scheduled change that is due now. Sent twice after a lost answer, it sets the same price again, so it needs no
 * id of its own.
 */
export async function setLevelPrices(
  { id, tenant_id }: Pick<PriceLevel, 'id' | 'tenant_id'>,
  items: readonly { product_id: string; price: number }[],
): Promise<void> {
  for (let from = 0; from < items.length; from += PRICES_A_REQUEST) {
    const changes = items.slice(from, from + PRICES_A_REQUEST).map(({ product_id, price }) => ({
      tenant_id,
      product_id,
      scope: 'price_level',
      price_level_id: id,
      new_price: price,
      // The backend's own clock: this one may be ahead of it.
      effective_at: 'now',
    }))
    await backendClient.from('price_change_queue').insert(changes).throwOnError()
  }
}
