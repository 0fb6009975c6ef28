import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'

/** The whole number and nothing else. What is in view comes first. */
export const findByPlu = (plu: string, ...lists: (readonly CatalogueRow[])[]): CatalogueRow | undefined =>
  lists.flatMap((rows) => rows.find(({ product }) => product.plu_code === plu) ?? [])[0]
