import { inLanes } from './inLanes'
import { askShop, type Shop, type ShopCall } from './shop'

/*
 * What a web shop has on sale, and which of it is which product here.
 */

/** Something that can be ordered. A variation is sold by itself, and its product is only what it is one of. */
export interface ShopItem {
  id: number
  parentId: number | null
  name: string
  sku: string | null
  /** Sold out and in no list of the shop: that is how it is hidden from here. */
  isHidden: boolean
}

export interface ShopCatalogue {
  items: ShopItem[]
  /** All products, those that only hold variations too. */
  products: number
  variableProducts: number
  /** What holds others and can't be ordered itself. */
  holders: Pick<ShopItem, 'name' | 'sku'>[]
}

interface Listed {
  id: number
  name?: string
  sku?: string
  type?: string
  catalog_visibility?: string
  stock_status?: string
  attributes?: { option?: string }[]
}

/** As many as a shop gives at a time, and as many calls as a small server takes side by side. */
const PAGE = 100
const CALLS_AT_ONCE = 5

/** Reads a whole list of the shop, however long it is. */
async function readAll(
  shop: Shop,
  calls: ShopCall[],
  operation: string,
  path: string,
  fields: string,
): Promise<Listed[]> {
  const read = (page: number) =>
    askShop<Listed[]>(
      shop,
      calls,
      operation,
      `${path}?per_page=${PAGE}&page=${page}&orderby=id&order=asc&_fields=${fields}`,
    )
  const first = await read(1)
  const pages = Math.ceil(Number(first.headers.get('x-wp-total') ?? 0) / PAGE)
  const others = Array.from({ length: Math.max(0, pages - 1) }, (_, at) => at + 2)
  const rest = await inLanes(CALLS_AT_ONCE, others, async (page) => (await read(page)).reply)
  return [...first.reply, ...rest.flat()]
}

/** Some shops name a variation by its choices alone, others by its product too. */
function variationName(product: string, { name = '', attributes = [] }: Listed): string {
  const choices = attributes.flatMap(({ option }) => option || []).join(', ')
  if (choices) return `${product} - ${choices}`
  return name.startsWith(product) ? name : `${product} - ${name}`
}

export async function readCatalogue(shop: Shop, calls: ShopCall[]): Promise<ShopCatalogue> {
  const products = await readAll(
    shop,
    calls,
    'products.list',
    'products',
    'id,name,sku,type,catalog_visibility,stock_status',
  )
  const itemOf = ({ id, name = '', sku, catalog_visibility, stock_status }: Listed): ShopItem => ({
    id,
    parentId: null,
    name,
    sku: sku || null,
    isHidden: catalog_visibility === 'hidden' && stock_status === 'outofstock',
  })
  const variable = products.filter(({ type }) => type === 'variable')
  const variations = await inLanes(CALLS_AT_ONCE, variable, async ({ id, name = '', sku }) => {
    const path = `products/${id}/variations`
    const found = await readAll(shop, calls, 'variations.list', path, 'id,name,sku,attributes')
    return found.map((variation) => ({
      ...itemOf(variation),
      parentId: id,
      name: variationName(name, variation),
      // One without a code of its own answers with that of its product.
      sku: variation.sku === sku ? null : variation.sku || null,
    }))
  })
  const isHolder = ({ type }: Listed) => type === 'variable' || type === 'grouped'
  const single = products.filter((product) => !isHolder(product)).map(itemOf)
  return {
    items: [...single, ...variations.flat()],
    products: products.length,
    variableProducts: variable.length,
    holders: products.filter(isHolder).map(itemOf),
  }
}

export interface Goods {
  id: string
  name: string
  sku: string | null
}

export interface Match<Product extends Goods> {
  item: ShopItem
  product: Product
  via: 'sku' | 'name'
}

/** Shops write some names as they stand in a page. */
export const plain = (text: string | null) =>
  text?.replaceAll('&amp;', '&').trim().replace(/\s+/g, ' ').toLowerCase() ?? ''

/** By the code first, then by the name. What two products share says nothing of either. */
export function matchGoods<Product extends Goods>(
  items: readonly ShopItem[],
  products: readonly Product[],
): Match<Product>[] {
  const matches: Match<Product>[] = []
  const matched = new Set<ShopItem | Product>()
  for (const via of ['sku', 'name'] as const) {
    const open = only(items, via, matched)
    for (const [text, product] of only(products, via, matched)) {
      const item = open.get(text)
      if (!item || !product) continue
      matches.push({ item, product, via })
      matched.add(item).add(product)
    }
  }
  return matches
}

/** Null for a text that several have. */
function only<Named extends { name: string; sku: string | null }>(
  all: readonly Named[],
  by: 'sku' | 'name',
  matched: ReadonlySet<unknown>,
): Map<string, Named | null> {
  const found = new Map<string, Named | null>()
  for (const one of all) {
    const text = plain(one[by])
    if (text && !matched.has(one)) found.set(text, found.has(text) ? null : one)
  }
  return found
}
