import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import type { Combo } from './combos'
import type { ProductLook } from './useProductLooks'

/** What both ways of laying out the tiles need. */
export interface TilesProps {
  products: readonly CatalogueRow[]
  combos: readonly Combo[]
  categoryColors: Readonly<Record<string, string>>
  lookOf: (row: CatalogueRow) => ProductLook
  onProduct: (row: CatalogueRow) => void
  onCombo: (combo: Combo) => void
  onBack?: () => void
}
