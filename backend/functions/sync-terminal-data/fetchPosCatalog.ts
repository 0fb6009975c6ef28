/*
 * Answers a till or kiosk with what it needs to sell at its branch: available listings, the active
 * products behind them, variants, departments and modifiers. The query for the listings is nested
 * in those for products, variants and the products' modifier groups, so they all follow one choice
 * of goods. The result is hashed into a version. A caller that sends that version back gets empty
 * lists instead of the data, so it must still hold the earlier reply.
 */
import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import { ORDERED_ALONE } from '../kiosk/goods'
import type { ModifierCatalogue } from '../terminals/modifierCatalogue'
import { terminalAction } from './action'
import { jsonRows } from './rows'

/**
 * The version is a hash of exactly this object. A list added here is covered by it at once, and
 * every caller then fetches the catalogue anew.
 */
interface Catalog {
  branchProducts: Row<'branch_products'>[]
  products: Row<'products'>[]
  variants: Row<'product_variants'>[]
  departments: Row<'department_groups'>[]
  modifierCatalog: ModifierCatalogue
}

interface VersionedCatalog extends Catalog {
  version: string
  /** It is still that version: every list is empty. */
  unchanged?: boolean
}

export default terminalAction({
  openToKiosks: true,
  fields: z.object({
    /** The `version` of the last reply, from who still has all of it. */
    knownVersion: z.string().nullish(),
  }),
  async run({ sql, place, fields }): Promise<VersionedCatalog> {
    // Both helpers bind a single parameter, so `$1` is the branch in one and the tenant in the
    // other. A query moved from one to the other would compare the wrong id and find nothing.
    const ofBranch = <Row>(query: string) => jsonRows<Row>(sql, query, [place.branchId])
    const ofTenant = <Row>(query: string) => jsonRows<Row>(sql, query, [place.tenantId])
    // This text is nested in later queries, whose `$1` must therefore be the branch too. The
    // kiosk's join gives out only `l.*`, so the `order by id` added behind it means the listing's
    // id.
    const listings = place.isKiosk
      ? `select l.* from branch_products l join products p on p.id = l.product_id
         where l.branch_id = $1 and l.is_available and ${ORDERED_ALONE}`
      : 'select * from branch_products where branch_id = $1 and is_available'
    const listed = `(select product_id from (${listings}) as offered)`
    // Each list has a fixed order that ends with the id. Without it the same rows could come in
    // another order, and an unchanged catalogue would get a new version.
    const catalog: Catalog = {
      branchProducts: await ofBranch(`${listings} order by id`),
      products: await ofBranch(
        `select ${place.isKiosk ? SHOWN_TO_GUESTS : '*'} from products where is_active and id in ${listed} order by id`,
      ),
      // They are sold by their barcodes alone.
      variants: place.isKiosk
        ? []
        : await ofBranch(
            `select * from product_variants where is_active and product_id in ${listed} order by id`,
          ),
      departments: await ofTenant(
        'select * from department_groups where tenant_id = $1 and is_active and show_on_pos order by sort_order, name, id',
      ),
      modifierCatalog: {
        productModifierGroups: await ofBranch(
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
    // All queries have run by now, so a known version saves the transfer and not the reading. A
    // caller without a version sends null or nothing, which equals no hash, and gets the full
    // lists.
    const version = await versionOf(catalog)
    return version === fields.knownVersion
      ? { ...NOTHING, version, unchanged: true }
      : { ...catalog, version }
  },
})

/** Without costs, margins and suppliers: everybody can take a kiosk apart. */
const SHOWN_TO_GUESTS = `id, customer_id, tenant_id, sku, name, description, is_active, category_id, category,
  department_group_id, product_group_id, kitchen_station_id, display_order, image_url, barcode, base_price, retail_incl,
  price, vat_type, sold_unit, allow_decimal_qty, tracking_mode, meal_type, removable_ingredients, created_at`

/** Tills ask every quarter of an hour, mostly for what they have: megabytes each time, for 10,000 products. */
async function versionOf(catalog: Catalog): Promise<string> {
  const text = new TextEncoder().encode(JSON.stringify(catalog))
  const digest = await crypto.subtle.digest('SHA-256', text)
  // The digest has 32 bytes, few enough to spread into arguments, and becomes 44 characters of
  // base64.
  return btoa(String.fromCharCode(...new Uint8Array(digest)))
}

/**
 * Stands in for the lists when the caller is up to date. Empty lists beside `unchanged` mean "keep
 * what you have", not that the branch sells nothing.
 */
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
