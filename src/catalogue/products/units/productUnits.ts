/*
 * Reads the units of a product, and holds the rules and starting values that `UnitForm` works
 * with.
 */
import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { z } from '@/shared/zod'

export type ProductUnit = Row<'product_units'>

export const unitsQuery = (productId: string) => ({
  queryKey: ['product_units', productId],
  async queryFn(): Promise<ProductUnit[]> {
    const { data } = await backendClient
      .from('product_units')
      .select('*')
      .eq('product_id', productId)
      .order('sort_order')
      .order('created_at')
      .throwOnError()
    return data
  },
})

/**
 * A null sell_price means that the unit has no price of its own, while 0 is accepted as one. A
 * quantity of 0.5 is refused, 1.5 is not.
 */
export const productUnitSchema = z.object({
  unit_name: z.string().check(z.trim(), z.minLength(1, 'Unit name is required')),
  quantity_per_unit: z.number('Quantity required').check(z.minimum(1, 'Enter 1 or more')),
  sell_price: z.nullable(z.number().check(z.minimum(0, 'Enter 0 or more'))),
  barcode: z.string(),
  is_base_unit: z.boolean(),
  is_sell_unit: z.boolean(),
  is_purchase_unit: z.boolean(),
})

export const NEW_UNIT = { quantity_per_unit: 1, is_sell_unit: true }
