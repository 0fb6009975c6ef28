import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'

/** What goes with most orders. */
const EXTRAS = /drink|juice|coffee|tea|fries|chips|side|sweet|dessert|cake|muffin|cookie|pastr/i

const OFFERED = 4
/** Fewer would look as if the kitchen were out of everything. */
const ENOUGH = 3

/** What the guest may have forgotten, of what he was looking at last. */
export function forgottenExtras(
  shown: readonly CatalogueRow[],
  inCart: ReadonlySet<string>,
): readonly CatalogueRow[] {
  const others = shown.filter(({ product }) => !inCart.has(product.id))
  const extras = others.filter(({ product }) => EXTRAS.test(`${product.category ?? ''}\n${product.name}`))
  return (extras.length >= ENOUGH ? extras : others).slice(0, OFFERED)
}
