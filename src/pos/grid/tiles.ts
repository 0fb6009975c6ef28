import type { LucideIcon } from 'lucide-react'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import type { Combo } from './combos'

/** What both ways of laying out the tiles need. */
export interface TilesProps {
  products: readonly CatalogueRow[]
  combos: readonly Combo[]
  categoryColors: Readonly<Record<string, string>>
  /** For products without a picture. */
  iconFor: (row: CatalogueRow) => LucideIcon
  onProduct: (row: CatalogueRow) => void
  onCombo: (combo: Combo) => void
  onBack?: () => void
}
