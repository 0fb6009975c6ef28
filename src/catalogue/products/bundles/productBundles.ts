/*
 * Reads and writes the links between a parent product and its children, and holds the rules for a
 * new one. The schema checks the fields by themselves; linkChild then checks the pair against the
 * parent and the stored links before it saves.
 */
import { backendClient } from '@/core/backendClient'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import type { Product } from '../products'
import { RefusedValueError } from '../RefusedValueError'

async function readBundles(productId: string) {
  const { data } = await backendClient
    .from('product_bundles')
    .select('*, child:products!product_bundles_child_product_id_fkey(name)')
    .eq('parent_product_id', productId)
    .order('created_at')
    .throwOnError()
  return data
}

/**
 * Follows the select above, so a column or joined name changed there changes this type too.
 */
export type ProductBundle = Awaited<ReturnType<typeof readBundles>>[number]

export const bundlesQuery = (productId: string) => ({
  queryKey: ['product_bundles', productId],
  queryFn: () => readBundles(productId),
})

export const bundleSchema = z.object({
  child_product_id: z.string().check(z.minLength(1, 'Select product')),
  child_quantity: z.number('Quantity required').check(z.minimum(1, 'Enter 1 or more')),
  auto_deduct_child: z.boolean(),
  auto_break_down: z.boolean(),
})

export const NEW_BUNDLE = { child_quantity: 1, auto_deduct_child: true }

/** Two products that hold each other have no stock of their own to take from: selling either would move none. */
export const linkChild =
  (parent: Pick<Product, 'id' | 'name' | 'customer_id'>) =>
  async (change: RecordChange<z.output<typeof bundleSchema>>) => {
    const childId = change.values.child_product_id
    if (childId === parent.id) throw new RefusedValueError('child_product_id', 'A product can’t hold itself')
    // Looks for the same pair the other way round. If Case already holds Single, adding Case under
    // Single finds that row and is refused. A failed read throws, so it never passes for "no such
    // link".
    const { data: opposite } = await backendClient
      .from('product_bundles')
      .select('id')
      .eq('parent_product_id', childId)
      .eq('child_product_id', parent.id)
      .limit(1)
      .throwOnError()
    if (opposite.length > 0)
      throw new RefusedValueError('child_product_id', `This already holds ${parent.name}`)
    // The tenant and the parent come from the product on the card, not from the form's values.
    return saveRow('product_bundles', { tenant_id: parent.customer_id, parent_product_id: parent.id })(change)
  }
