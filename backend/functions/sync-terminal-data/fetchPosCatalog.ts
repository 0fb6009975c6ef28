import { z } from 'zod'
import type { TerminalActions } from '../../../src/terminal/proxy/actions'
import { terminalAction } from './action'
import { jsonRows } from './rows'

type Catalog = TerminalActions['fetch_pos_catalog']['reply']
type Modifiers = Catalog['modifierCatalog']

export const fetchPosCatalog = terminalAction<'fetch_pos_catalog'>({
  openToKiosks: true,
  fields: z.object({ knownVersion: z.string().nullish() }),
  async run({ sql, place, fields }) {
    const ofBranch = <Row>(query: string) => jsonRows<Row>(sql, query, [place.branchId])
    const ofTenant = <Row>(query: string) => jsonRows<Row>(sql, query, [place.tenantId])
    const listed = `(select product_id from branch_products where branch_id = $1 and is_available)`
    const catalog: Catalog = {
      branchProducts: await ofBranch<Catalog['branchProducts'][number]>(
        'select * from branch_products where branch_id = $1 and is_available order by id',
      ),
      products: await ofBranch<Catalog['products'][number]>(
        `select * from products where is_active and id in ${listed} order by id`,
      ),
      variants: await ofBranch<Catalog['variants'][number]>(
        `select * from product_variants where is_active and product_id in ${listed} order by id`,
      ),
      departments: await ofTenant<Catalog['departments'][number]>(
        'select * from department_groups where tenant_id = $1 and is_active and show_on_pos order by sort_order, name, id',
      ),
      modifierCatalog: {
        productModifierGroups: await ofBranch<Modifiers['productModifierGroups'][number]>(
          `select * from product_modifier_groups where product_id in ${listed} order by created_at, id`,
        ),
        modifierGroups: await ofTenant<Modifiers['modifierGroups'][number]>(
          'select * from modifier_groups where tenant_id = $1 and is_active order by id',
        ),
        modifierItems: await ofTenant<Modifiers['modifierItems'][number]>(
          `select * from modifier_items
           where is_active and group_id in (select id from modifier_groups where tenant_id = $1 and is_active)
           order by id`,
        ),
        branchModifierGroups: await ofBranch<Modifiers['branchModifierGroups'][number]>(
          'select * from branch_modifier_groups where branch_id = $1 order by id',
        ),
        branchModifierItems: await ofBranch<Modifiers['branchModifierItems'][number]>(
          'select * from branch_modifier_items where branch_id = $1 order by id',
        ),
      },
    }
    const version = await versionOf(catalog)
    return version === fields.knownVersion
      ? { ...NOTHING, version, unchanged: true }
      : { ...catalog, version }
  },
})

/** Tills ask every quarter of an hour, mostly for what they have: megabytes each time, for 10,000 products. */
async function versionOf(catalog: Catalog): Promise<string> {
  const text = new TextEncoder().encode(JSON.stringify(catalog))
  const digest = await crypto.subtle.digest('SHA-256', text)
  return btoa(String.fromCharCode(...new Uint8Array(digest)))
}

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
