/*
 * Pairs the items of a linked web shop with the products of its branch and, unless it is a dry
 * run, stores the pairs as links. The ask step fetches the catalogue from the shop, and run takes
 * it up through answerOf before it reads products and links from the database. Items that have a
 * link are set aside, matchGoods works on the rest, and the reply counts and lists the outcome.
 */
import { z } from 'zod'
import { type Goods, matchGoods, readCatalogue, type ShopCatalogue } from '../../storefront/catalogue'
import { linkGoods } from '../../storefront/goods'
import { answerOf, askLinkedShop } from '../../storefront/linked'
import { serverFunction } from '../runtime/define'

interface Listed {
  wcId: number
  wcName: string
  wcSku: string | null
}

interface Reply {
  ok: true
  summary: {
    wcTotal: number
    wcLinkableTotal: number
    simpleCount: number
    variationsExpanded: number
    variableParents: number
    posTotal: number
    matched: number
    unmatched: number
    alreadyLinked: number
  }
  matched: (Listed & { posName: string; via: 'sku' | 'name' })[]
  unmatched: (Listed & { wcParentId: number | null })[]
}

/** Finds out which products of a web shop are which products of its branch. Links that are there stay. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ branchId: z.uuid(), dryRun: z.boolean() }),
  ask: (call) => askLinkedShop(call, call.input, readCatalogue),
  async run(call): Promise<Reply> {
    const { sql, input } = call
    const { linked, answer: catalogue } = await answerOf<ShopCatalogue>(call)
    // The ids are cast to float8 to arrive as numbers like those of the catalogue. Set.has
    // converts nothing, so "12" would not find 12.
    const { rows: products } = await sql.query<Goods & { wcId: number | null }>(
      `select products.id, name, sku, wc_product_id::float8 as "wcId"
       from branch_products as listing join products on products.id = listing.product_id
       left join woocommerce_product_links as link on link.product_id = products.id and store_id = $2
       where listing.branch_id = $1 and is_available and is_active`,
      [linked.branchId, linked.id],
    )
    // This reads every link of the store, also those to products that the query above leaves out
    // as inactive or unavailable. Their shop items are taken all the same and must not be matched
    // a second time.
    const { rows: links } = await sql.query<{ wcId: number }>(
      'select wc_product_id::float8 as "wcId" from woocommerce_product_links where store_id = $1',
      [linked.id],
    )
    const { items } = catalogue
    const there = new Set(items.map(({ id }) => id))
    const taken = new Set(links.map(({ wcId }) => wcId))
    const open = items.filter(({ id }) => !taken.has(id))
    // A link to what has gone from the shop links nothing.
    const free = products.filter(({ wcId }) => wcId === null || !there.has(wcId))
    const matches = matchGoods(open, free)
    if (!input.dryRun) await linkGoods(sql, linked.id, matches)

    const listed = ({ id, name, sku }: (typeof items)[number]): Listed => ({
      wcId: id,
      wcName: name,
      wcSku: sku,
    })
    // Membership goes by object identity, so the matches have to carry the very item objects that
    // were passed in as open.
    const matched = new Set(matches.map(({ item }) => item))
    const unmatched = open.filter((item) => !matched.has(item))
    // An item with a parent is a variation, and the remainder counts as simple: 7 items of which 4
    // have a parent give a simpleCount of 3.
    const variations = items.filter(({ parentId }) => parentId !== null).length
    return {
      ok: true,
      summary: {
        wcTotal: catalogue.products,
        wcLinkableTotal: items.length,
        simpleCount: items.length - variations,
        variationsExpanded: variations,
        variableParents: catalogue.variableProducts,
        posTotal: products.length,
        matched: matches.length,
        unmatched: unmatched.length,
        alreadyLinked: items.length - open.length,
      },
      matched: matches.map(({ item, product, via }) => ({ ...listed(item), posName: product.name, via })),
      unmatched: unmatched.map((item) => ({ ...listed(item), wcParentId: item.parentId })),
    }
  },
})
