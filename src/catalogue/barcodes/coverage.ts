import { queryOptions } from '@tanstack/react-query'
import type { PartialPlace } from '@/core/place'
import { type CsvCell, toCsv } from '@/shared/csv'
import { fetchProductsWithoutBarcode, getBarcodeCoverage, listProductBarcodes } from './barcodeOwner'

export const barcodesOf = (productId: string) =>
  queryOptions({
    queryKey: ['products', 'barcodes', productId],
    queryFn: () => listProductBarcodes(productId),
  })

export const coverageOf = ({ tenantId, branchId }: PartialPlace) =>
  queryOptions({
    queryKey: ['products', 'coverage', tenantId, branchId],
    queryFn: () => getBarcodeCoverage(tenantId!, branchId),
    enabled: Boolean(tenantId),
  })

export interface ProductWithoutBarcode {
  id: string
  name: string
  sku: string | null
  category: string | null
}

export const withoutBarcode = ({ tenantId, branchId }: PartialPlace) =>
  queryOptions({
    queryKey: ['products', 'without-barcode', tenantId, branchId],
    queryFn: async (): Promise<ProductWithoutBarcode[]> => {
      const products = await fetchProductsWithoutBarcode(tenantId!, branchId)
      return products.map(({ product_id: id, ...product }) => ({ id, ...product }))
    },
    enabled: Boolean(tenantId),
  })

export function withoutBarcodeFile(products: readonly ProductWithoutBarcode[]) {
  const lines: CsvCell[][] = products.map(({ name, sku, category }) => [name, sku, category])
  return {
    name: `products-without-barcode-${new Date().toISOString().slice(0, 10)}.csv`,
    csv: toCsv([['Product', 'SKU', 'Category'], ...lines], { quotes: true }),
  }
}
