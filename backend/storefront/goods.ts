import { groupBy } from '../../src/shared/groupBy'
import type { Database, Sql } from '../db/database'
import { matchGoods, plain, readCatalogue, type ShopCatalogue, type ShopItem } from './catalogue'
import { inLanes } from './inLanes'
import type { ShopJob } from './jobs'
import { askShop, type Shop, type ShopCall, ShopError } from './shop'

/*
 * Products, prices and stock on their way to a web shop. What a job says is only which product has changed: how it stands is
 * read when the shop is told, so the last one told is always true.
 */

interface Shown {
  productId: string
  wcProductId: number | null
  wcParentId: number | null
  isShown: boolean
  isSold: boolean
  name: string
  sku: string
  description: string | null
  price: number | null
  units: number | null
}

const readGoods = async (db: Pick<Sql, 'query'>, storeId: string, jobs: readonly ShopJob[]) => {
  const { rows } = await db.query<Shown & { behaviour: string }>(
    `select product_id as "productId", wc_product_id::float8 as "wcProductId", wc_parent_id::float8 as "wcParentId",
       is_shown as "isShown", is_sold as "isSold", name, sku, description, price::float8, units,
       (select out_of_stock_behaviour from woocommerce_stores where id = $1) as behaviour
     from internal.goods_for_shop($1, $2)`,
    [storeId, jobs.map(({ subject }) => subject)],
  )
  return new Map(rows.map((row) => [row.productId, row]))
}

type ReadGoods = NonNullable<ReturnType<Awaited<ReturnType<typeof readGoods>>['get']>>

/** What the branch doesn't sell any more stays in the shop, where nobody finds it and nobody can order it. */
function changeOf(goods: ReadGoods): { change: Record<string, unknown>; isShown: boolean } {
  const { isSold, behaviour, price, wcParentId, name } = goods
  const units = isSold ? goods.units : 0
  const mayWait = isSold && behaviour === 'backorder'
  const isShown = isSold && (units !== 0 || mayWait)
  return {
    isShown,
    change: {
      regular_price: price ? String(price) : '',
      sale_price: '',
      ...(units === null
        ? { manage_stock: false, stock_status: 'instock' }
        : { manage_stock: true, stock_quantity: units, backorders: mayWait ? 'yes' : 'no' }),
      ...(wcParentId === null && {
        name,
        // What the owner has hidden himself stays hidden.
        ...(isShown ? !goods.isShown && { catalog_visibility: 'visible' } : { catalog_visibility: 'hidden' }),
      }),
    },
  }
}

interface BatchItem {
  id: number
  error?: { message?: string }
}

interface BatchReply {
  update?: BatchItem[]
  create?: BatchItem[]
}

const CALLS_AT_ONCE = 4

const refusalOf = ({ error }: BatchItem) => error && (error.message ?? 'The store refused it.')

/** Tells a shop how products stand that are linked to its own. */
export async function tellGoods(
  shop: Shop,
  calls: ShopCall[],
  jobs: readonly ShopJob[],
  db: Database,
  storeId: string,
): Promise<Map<string, string>> {
  const goods = await readGoods(db, storeId, jobs)
  const linked = jobs.flatMap((job) => {
    const found = goods.get(job.subject)
    // The link, or the product, has gone since.
    return found?.wcProductId ? [{ job, goods: found, wcId: found.wcProductId, ...changeOf(found) }] : []
  })
  const errors = new Map<string, string>()
  const lists = groupBy(linked, ({ goods }) => goods.wcParentId)
  await inLanes(CALLS_AT_ONCE, [...lists], async ([parent, told]) => {
    const [list, operation] = parent
      ? [`products/${parent}/variations`, 'variations.batch']
      : ['products', 'products.batch']
    const body = { update: told.map(({ wcId, change }) => ({ id: wcId, ...change })) }
    try {
      const { reply } = await askShop<BatchReply>(shop, calls, operation, `${list}/batch`, {
        method: 'POST',
        body,
      })
      const refused = new Map((reply.update ?? []).map((each) => [each.id, refusalOf(each)]))
      for (const { job, wcId } of told) {
        const error = refused.get(wcId)
        if (error) errors.set(job.id, error)
      }
    } catch (error) {
      // Its product has gone from the shop: that concerns no other.
      if (!(parent && error instanceof ShopError && error.status === 404)) throw error
      for (const { job } of told) errors.set(job.id, error.message)
    }
  })
  await db.query(
    `update woocommerce_product_links as link set
       sync_state = case when told.error is null then 'synced' else 'failed' end,
       last_pushed_at = case when told.error is null then now() else last_pushed_at end,
       published = case when told.error is null then "isShown" else published end
     from jsonb_to_recordset($2) as told("productId" uuid, "isShown" boolean, error text)
     where store_id = $1 and link.product_id = "productId"`,
    [
      storeId,
      JSON.stringify(
        linked.map(({ job, isShown }) => ({ productId: job.subject, isShown, error: errors.get(job.id) })),
      ),
    ],
  )
  return errors
}

/** Kept for one run: it may take a minute to read. */
const catalogues = new WeakMap<Shop, Promise<ShopCatalogue>>()

/**
 * Brings products into a shop that has none linked to them. Those that are there already are linked: also what was made by a
 * call whose answer was lost.
 */
export async function offerGoods(
  shop: Shop,
  calls: ShopCall[],
  jobs: readonly ShopJob[],
  db: Database,
  storeId: string,
): Promise<Map<string, string>> {
  const goods = await readGoods(db, storeId, jobs)
  const open = jobs.flatMap((job) => {
    const found = goods.get(job.subject)
    return found && !found.wcProductId && found.isSold ? [{ ...found, id: job.subject, job }] : []
  })
  if (open.length === 0) return new Map()
  if (!catalogues.has(shop)) catalogues.set(shop, readCatalogue(shop, calls))
  const { items, holders } = await catalogues.get(shop)!
  const { rows } = await db.query<{ id: number }>(
    'select wc_product_id::float8 as id from woocommerce_product_links where store_id = $1',
    [storeId],
  )
  const taken = new Set(rows.map(({ id }) => id))
  const free = items.filter(({ id }) => !taken.has(id))
  const matches = matchGoods(free, open)
  await linkGoods(db, storeId, matches)

  const matched = new Set(matches.map(({ product }) => product))
  const errors = new Map<string, string>()
  // A name or code that several share may be any of them, and a copy is harder to take back than to add.
  const there = new Set(
    [...free, ...holders].flatMap(({ name, sku }) => [`name ${plain(name)}`, `sku ${plain(sku)}`]),
  )
  const missing = open.filter((product) => {
    if (matched.has(product)) return false
    if (!there.has(`sku ${plain(product.sku)}`) && !there.has(`name ${plain(product.name)}`)) return true
    errors.set(product.job.id, `The store has other products like "${product.name}". Link it by hand.`)
    return false
  })
  if (missing.length === 0) return errors
  const create = missing.map((product) => {
    const { change } = changeOf(product)
    return { type: 'simple', sku: product.sku, description: product.description ?? '', ...change }
  })
  const { reply } = await askShop<BatchReply>(shop, calls, 'products.create', 'products/batch', {
    method: 'POST',
    body: { create },
  })
  const made = missing.flatMap((product, at) => {
    const answer = reply.create?.[at]
    const refusal = answer ? refusalOf(answer) : 'The store did not say whether it took it.'
    if (refusal) errors.set(product.job.id, refusal)
    if (refusal || !answer) return []
    const { name, sku } = product
    const isHidden = !changeOf(product).isShown
    return [{ product, item: { id: answer.id, parentId: null, name, sku, isHidden } satisfies ShopItem }]
  })
  items.push(...made.map(({ item }) => item))
  await linkGoods(db, storeId, made)
  return errors
}

/** Says which product of the shop is which here. What was linked otherwise before follows. */
export async function linkGoods(
  sql: Pick<Sql, 'query'>,
  storeId: string,
  links: readonly { product: { id: string }; item: ShopItem }[],
): Promise<void> {
  await sql.query(
    `insert into woocommerce_product_links (
       tenant_id, branch_id, store_id, product_id, wc_product_id, wc_parent_id, wc_sku, sync_state, published)
     select customer_id, branches.id, store.id, "productId", link.id, "parentId", sku, 'linked', not "isHidden"
     from jsonb_to_recordset($2) as link("productId" uuid, id bigint, "parentId" bigint, sku text, "isHidden" boolean)
     join woocommerce_stores as store on store.id = $1
     join branches on branches.id = branch_id
     on conflict (store_id, product_id) do update set
       wc_product_id = excluded.wc_product_id, wc_parent_id = excluded.wc_parent_id, wc_sku = excluded.wc_sku,
       sync_state = excluded.sync_state, published = excluded.published`,
    [storeId, JSON.stringify(links.map(({ product, item }) => ({ productId: product.id, ...item })))],
  )
}
