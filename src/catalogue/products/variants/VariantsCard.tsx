import { useMemo } from 'react'
import { deleteRow } from '@/core/writes'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import { OwnRows } from '../OwnRows'
import type { StockCardTabProps } from '../stockCardTabs'
import { useTillPrice } from '../useTillPrice'
import { type ProductVariant, variantPrice, variantPriceText, variantsQuery } from './productVariants'
import { VariantForm } from './VariantForm'

const columnsAt = (price: number): DataColumn<ProductVariant>[] => [
  { key: 'variant_name', header: 'Variant Name' },
  { key: 'sku', header: 'SKU', width: 105, hideOnPhone: true },
  { key: 'barcode', header: 'Barcode', width: 122, hideOnPhone: true, cell: ({ barcode }) => barcode },
  { key: 'size', header: 'Size', width: 70, hideOnPhone: 'entirely', cell: ({ size }) => size ?? '-' },
  { key: 'color', header: 'Color', width: 76, hideOnPhone: 'entirely', cell: ({ color }) => color ?? '-' },
  {
    key: 'price_adjustment',
    header: 'Price',
    numeric: true,
    width: 150,
    value: (variant) => variantPrice(price, variant.price_adjustment),
    cell: (variant) => variantPriceText(price, variant.price_adjustment),
  },
  { key: 'stock_quantity', header: 'Stock', numeric: true, width: 74, hideOnPhone: 'entirely' },
  { ...ACTIVE_COLUMN, width: 80 },
]

const REFRESHED = ['product_variants', 'products']

/** Sizes, colours and flavours that share a product's record. */
export default function VariantsCard(props: StockCardTabProps) {
  const { product } = props
  const price = useTillPrice(product)
  const removal = useSave(({ id }: ProductVariant) => deleteRow('product_variants', id), {
    success: 'Variant deleted successfully',
    failure: 'Failed to delete variant',
    refresh: REFRESHED,
  })

  async function remove(variant: ProductVariant) {
    const isAgreed = await confirm({
      title: `Delete "${variant.variant_name}"?`,
      consequence: 'Are you sure you want to delete this variant?',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removal.mutate(variant)
  }

  return (
    <OwnRows
      {...props}
      label="Product Variants"
      heading={`Product Variants: ${product.name}`}
      query={variantsQuery(product.id)}
      columns={useMemo(() => columnsAt(price), [price])}
      empty="No variants created yet"
      addLabel="Add Variant"
      onDelete={remove}
    >
      {(variant) => <VariantForm product={product} variant={variant} price={price} refresh={REFRESHED} />}
    </OwnRows>
  )
}
