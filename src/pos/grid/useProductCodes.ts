import { useQuery } from '@tanstack/react-query'
import type { PartialPlace } from '@/core/place'
import { normalizeBarcode } from '@/shared/barcodes'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { matchBarcode } from './findByBarcode'
import { keptBarcodes, type ProductBarcode, productBarcodes } from './productBarcodes'

const NO_BARCODES: ProductBarcode[] = []

/** Which codes prove a product, and what any other code stands for. */
export function useProductCodes(catalogue: readonly CatalogueRow[], place: PartialPlace) {
  const { data: kept } = useQuery(keptBarcodes(place))
  const { data: barcodes = kept ?? NO_BARCODES } = useQuery(productBarcodes(place))
  return {
    codesOf({ id, barcode, variants }: CatalogueRow['product']): Set<string> {
      const further = barcodes.filter(({ product_id }) => product_id === id)
      const codes = [barcode, ...[...variants, ...further].map((known) => known.barcode)]
      return new Set(codes.map(normalizeBarcode).filter((code) => code))
    },
    find: (code: string) => matchBarcode(catalogue, barcodes, code),
    /** Also by a product that this branch doesn't sell. */
    isTaken: (code: string) => barcodes.some(({ barcode }) => normalizeBarcode(barcode) === code),
  }
}
