import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { searchTextOf } from '@/terminal/catalogue/catalogueView'

/** More than one screen of them is no answer. */
const MOST_MATCHES = 24

/** By a part of the name or of any number that the product goes by. */
export function matchProducts(catalogue: readonly CatalogueRow[], search: string): CatalogueRow[] {
  const wanted = search.trim().toLowerCase()
  const matches: CatalogueRow[] = []
  if (!wanted) return matches
  for (const row of catalogue) {
    if (searchTextOf(row.product).includes(wanted) && matches.push(row) === MOST_MATCHES) break
  }
  return matches
}

/** The whole number and nothing else. What is in view comes first. */
export const findByPlu = (plu: string, ...lists: (readonly CatalogueRow[])[]): CatalogueRow | undefined =>
  lists.flatMap((rows) => rows.find(({ product }) => product.plu_code === plu) ?? [])[0]
