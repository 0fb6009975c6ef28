import { queryOptions } from '@tanstack/react-query'
import { readProductList } from '@/catalogue/products/products'
import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { resolveRetailPrice } from '@/shared/prices'
import { z } from '@/shared/zod'

export type LabelTemplate = Row<'barcode_labels'>

export const LABEL_TYPES = [
  { value: 'shelf', label: 'Shelf Edge' },
  { value: 'product', label: 'Product Sticker' },
  { value: 'custom', label: 'Custom' },
]

/** The lines of a label, from top to bottom. */
export const LABEL_LINES = [
  { name: 'show_name', label: 'Product Name', tag: 'Name' },
  { name: 'show_barcode', label: 'Barcode / SKU', tag: 'Barcode' },
  { name: 'show_price', label: 'Price', tag: 'Price' },
  { name: 'show_date', label: 'Date', tag: 'Date' },
] as const

export const labelTemplateSchema = z.object({
  name: z.string(),
  label_type: z.string(),
  width_mm: z.nullable(z.number()),
  height_mm: z.nullable(z.number()),
  show_name: z.boolean(),
  show_barcode: z.boolean(),
  show_price: z.boolean(),
  show_date: z.boolean(),
})

export const NEW_LABEL_TEMPLATE = {
  name: '',
  label_type: 'shelf',
  width_mm: 50,
  height_mm: 30,
  show_name: true,
  show_barcode: true,
  show_price: true,
  show_date: false,
}

export const labelTemplates = (tenantId: string) =>
  queryOptions({
    queryKey: ['barcode_labels', tenantId],
    queryFn: () =>
      readAllPages((from, to) =>
        backendClient
          .from('barcode_labels')
          .select('*')
          .eq('tenant_id', tenantId)
          .order('created_at')
          .order('id')
          .range(from, to),
      ),
  })

export interface LabelledProduct {
  id: string
  name: string
  sku: string | null
  barcode: string | null
  /** What the till asks. */
  price: number
}

/** What is on sale, at the prices that the branch's tills ask; without a branch, at the company's own. */
export const labelledProducts = (place: PartialPlace) =>
  queryOptions({
    queryKey: ['products', place.tenantId, place.branchId, 'labels'],
    queryFn: async (): Promise<LabelledProduct[]> => {
      const products = await readProductList(place)
      return products
        .filter(({ is_active: isActive }) => isActive)
        .map((product) => ({
          id: product.id,
          name: product.name,
          sku: product.sku,
          barcode: product.barcode,
          price: resolveRetailPrice(product, product.branch_price),
        }))
        .sort((one, other) => one.name.localeCompare(other.name))
    },
  })
