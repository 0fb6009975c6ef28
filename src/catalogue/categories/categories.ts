import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, readRow } from '@/core/writes'
import { z } from '@/shared/zod'

export type ProductCategory = Row<'product_categories'>

/** Of a category that was given none. */
export const USUAL_COLOUR = '#3b82f6'

export const categoriesQuery = (tenantId: string) => ({
  queryKey: ['product_categories', tenantId, 'page'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('product_categories')
        .select('*')
        .eq('customer_id', tenantId)
        .order('display_order')
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

/** Null for that of another company. */
export async function readCategory(tenantId: string, id: string): Promise<ProductCategory | null> {
  const category = await readRow('product_categories', id)
  return category?.customer_id === tenantId ? category : null
}

export const categorySchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  description: z.string(),
  color: z.string(),
})

/** How many products lose their category with it. */
export async function countProductsIn(categoryId: string): Promise<number> {
  const { count } = await backendClient
    .from('products')
    .select('id', { count: 'exact', head: true })
    .eq('category_id', categoryId)
    .throwOnError()
  return count ?? 0
}
