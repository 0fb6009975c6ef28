import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import type { Sql } from '../../../db/database'
import { ORDERED_ALONE } from '../../kiosk/goods'
import type { Place } from '../../runtime/terminals'
import type { ModifierCatalogue } from '../../terminals/modifierCatalogue'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

interface Catalog {
  branchProducts: Row<'branch_products'>[]
  products: Row<'products'>[]
  variants: Row<'product_variants'>[]
  departments: Row<'department_groups'>[]
  modifierCatalog: ModifierCatalogue
}

interface VersionedCatalog extends Catalog {
  /** Counts what has changed for the branch's tills. Empty where nothing ever has. */
  version: string
  /** It is still that version: every list is empty. */
  unchanged?: boolean
  /**
   * The lists hold these products alone, those that the branch still sells; all others are as in the known version.
   * Departments and questions are whole.
   */
  changedProducts?: string[]
  /** The tables beside the products that have changed since. */
  changedLists?: string[]
}

interface Changes {
  products: string[]
  lists: string[]
}

export default terminalAction({
  openToKiosks: true,
  fields: z.object({
    /** The `version` of the last reply, from who still has all of it. */
    knownVersion: z.string().nullish(),
    /** From who can put what has changed into what he has. Tills of an earlier release take every reply for the whole. */
    onlyChanges: z.boolean().nullish(),
  }),
  async run({ sql, place, fields }): Promise<VersionedCatalog> {
    // Before the rows: what changes meanwhile is told once more, and never left out.
    const count = await countAt(sql, place.branchId)
    // A device that was a kiosk has less than a till needs.
    const kind = place.isKiosk ? 'kiosk-' : ''
    const version = count && kind + count
    if (place.terminalId && count) await noteVersion(sql, place.terminalId, count)
    const known = fields.knownVersion ?? ''
    if (version && version === known) return { ...NOTHING, version, unchanged: true }
    const knownCount = known.startsWith(kind) ? known.slice(kind.length) : ''
    const changes = fields.onlyChanges ? await changesSince(sql, place, knownCount) : null
    const catalog = await readCatalog(sql, place, changes?.products)
    return {
      ...catalog,
      version,
      ...(changes && { changedProducts: changes.products, changedLists: changes.lists }),
    }
  },
})

async function countAt(sql: Sql, branchId: string): Promise<string> {
  const { rows } = await sql.query<{ version: string }>(
    'select version::text from catalogue_versions where branch_id = $1',
    [branchId],
  )
  return rows[0]?.version ?? ''
}

/** So reports can say which terminals sell by a new price. One that never hears the answer asks again. */
async function noteVersion(sql: Sql, terminalId: string, count: string): Promise<void> {
  await sql.query(
    'update terminals set catalogue_version = $2 where id = $1 and catalogue_version is distinct from $2',
    [terminalId, count],
  )
}

/** Null where nobody knows any more: then the till needs everything. */
async function changesSince(
  sql: Sql,
  { branchId, isKiosk }: Pick<Place, 'branchId' | 'isKiosk'>,
  count: string,
): Promise<Changes | null> {
  const { rows } = await sql.query<Changes & { isKnown: boolean }>(
    `select
       coalesce(bool_or(version = known), false) as "isKnown",
       array(
         select distinct product from internal.catalogue_changes, unnest(product_ids) product
         where branch_id = $1 and version > known) as products,
       array(
         select distinct list from internal.catalogue_changes, unnest(lists) list
         where branch_id = $1 and version > known) as lists
     from (select $2::bigint as known) till
     left join internal.catalogue_changes on branch_id = $1 and version = known
     group by known`,
    [branchId, /^\d{1,18}$/.test(count) ? count : '0'],
  )
  const { isKnown, products, lists } = rows[0]!
  // A department that tills hide takes its products off the guests' menu.
  const isMenuNew = isKiosk && lists.includes('department_groups')
  return isKnown && !isMenuNew ? { products, lists } : null
}

async function readCatalog(
  sql: Sql,
  { branchId, tenantId, isKiosk }: { branchId: string; tenantId: string; isKiosk: boolean },
  only?: string[],
): Promise<Catalog> {
  const ofTenant = <Row>(query: string) => jsonRows<Row>(sql, query, [tenantId])
  const ofBranch = <Row>(query: string) => jsonRows<Row>(sql, query, [branchId])
  const ofProducts = <Row>(query: string) => jsonRows<Row>(sql, query, [branchId, only ?? null])
  const listings = `select l.* from branch_products l join products p on p.id = l.product_id
    where l.branch_id = $1 and l.is_available and ($2::uuid[] is null or l.product_id = any ($2))
      and ${isKiosk ? ORDERED_ALONE : 'true'}`
  const listed = `(select product_id from (${listings}) as offered)`
  const products = await ofProducts<Row<'products'>>(
    `select ${isKiosk ? SHOWN_TO_GUESTS : '*'} from products where is_active and id in ${listed} order by id`,
  )
  const stations = await stationsAt(sql, branchId, tenantId)
  return {
    branchProducts: await ofProducts(`${listings} order by l.id`),
    products: products.map((product) => ({
      ...product,
      kitchen_station_id: stations.get(product.kitchen_station_id) ?? null,
    })),
    // They are sold by their barcodes alone.
    variants: isKiosk
      ? []
      : await ofProducts(
          `select * from product_variants where is_active and product_id in ${listed} order by id`,
        ),
    departments: await ofTenant(
      'select * from department_groups where tenant_id = $1 and is_active and show_on_pos order by sort_order, name, id',
    ),
    modifierCatalog: {
      productModifierGroups: await ofProducts(
        `select * from product_modifier_groups where product_id in ${listed} order by created_at, id`,
      ),
      modifierGroups: await ofTenant(
        'select * from modifier_groups where tenant_id = $1 and is_active order by id',
      ),
      modifierItems: await ofTenant(
        `select * from modifier_items
         where is_active and group_id in (select id from modifier_groups where tenant_id = $1 and is_active)
         order by id`,
      ),
      branchModifierGroups: await ofBranch(
        'select * from branch_modifier_groups where branch_id = $1 order by id',
      ),
      branchModifierItems: await ofBranch(
        'select * from branch_modifier_items where branch_id = $1 order by id',
      ),
    },
  }
}

/** Which of the branch's stations makes what a product's station makes: slips go to its printer. */
async function stationsAt(
  sql: Sql,
  branchId: string,
  tenantId: string,
): Promise<ReadonlyMap<string | null, string | null>> {
  const { rows } = await sql.query<{ id: string; here: string | null }>(
    `select station.id, internal.station_at($1, station.id) as here
     from kitchen_stations as station join branches on branches.id = branch_id where customer_id = $2`,
    [branchId, tenantId],
  )
  return new Map(rows.map(({ id, here }) => [id, here]))
}

/** Without costs, margins and suppliers: everybody can take a kiosk apart. */
const SHOWN_TO_GUESTS = `id, customer_id, tenant_id, sku, name, description, is_active, category_id, category,
  department_group_id, product_group_id, kitchen_station_id, display_order, image_url, barcode, base_price, retail_incl,
  price, vat_type, sold_unit, allow_decimal_qty, tracking_mode, meal_type, removable_ingredients, created_at`

const NOTHING: Catalog = {
  branchProducts: [],
  products: [],
  variants: [],
  departments: [],
  modifierCatalog: {
    productModifierGroups: [],
    modifierGroups: [],
    modifierItems: [],
    branchModifierGroups: [],
    branchModifierItems: [],
  },
}
