import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'

type Fields = Partial<Omit<CatalogueRow, 'product'>> & { product?: Partial<CatalogueRow['product']> }

/** A product as the till's catalogue has it, for tests. Its id is its name. */
export function catalogueRow(name: string, price = 10, { product, ...listing }: Fields = {}): CatalogueRow {
  return {
    id: `listing-${name}`,
    branch_id: 'branch',
    product_id: name,
    price,
    ...listing,
    product: {
      id: name,
      name,
      vat_type: 'standard',
      tracking_mode: 'none',
      kitchen_station_id: null,
      modifier_groups: [],
      variants: [],
      ...product,
    },
  } as unknown as CatalogueRow
}
