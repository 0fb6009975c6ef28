import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { normalizeBarcode } from '@/shared/barcodes'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { matchBarcode, rowOfProduct } from './findByBarcode'
import { type BarcodePlace, keptBarcodes, type ProductBarcode, productBarcodes } from './productBarcodes'

const NO_BARCODES: ProductBarcode[] = []

/** The codes of the products in view and out of it, for the check of what was scanned. */
export function useProductCodes(catalogue: readonly CatalogueRow[], place: BarcodePlace) {
  const { data: kept } = useQuery(keptBarcodes(place))
  const { data: barcodes = kept ?? NO_BARCODES } = useQuery(productBarcodes(place))

  const codesOf = useCallback(
    (productId: string): string[] => {
      const product = rowOfProduct(catalogue, productId)?.product
      const own = [product?.barcode, ...(product?.variants ?? []).map((variant) => variant.barcode)]
      const further = barcodes.flatMap((row) => (row.product_id === productId ? row.barcode : []))
      return [...new Set([...own, ...further].map(normalizeBarcode))].filter((code) => code)
    },
    [catalogue, barcodes],
  )
  const ownerOf = useCallback(
    (code: string) => {
      const product = matchBarcode(catalogue, barcodes, code)?.row.product
      if (product) return { id: product.id, name: product.name }
      const elsewhere = barcodes.find(({ barcode }) => normalizeBarcode(barcode) === code)
      return elsewhere ? { id: elsewhere.product_id, name: 'another product' } : null
    },
    [catalogue, barcodes],
  )
  return { codesOf, ownerOf }
}
