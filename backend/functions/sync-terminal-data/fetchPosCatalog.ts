import { z } from 'zod'
import type { TerminalActions } from '../../../src/terminal/proxy/actions'
import { terminalAction } from './action'
import { jsonRows } from './rows'

type Catalog = TerminalActions['fetch_pos_catalog']['reply']
type Modifiers = Catalog['modifierCatalog']

export const fetchPosCatalog = terminalAction<'fetch_pos_catalog'>({
  fields: z.object({}),
  async run({ sql, place }) {
    const ofBranch = <Row>(query: string) => jsonRows<Row>(sql, query, [place.branchId])
    const ofTenant = <Row>(query: string) => jsonRows<Row>(sql, query, [place.customerId])
    const listed = `(select product_id from branch_products where branch_id = $1 and is_available)`
    return {
      branchProducts: await ofBranch<Catalog['branchProducts'][number]>(
        'select * from branch_products where branch_id = $1 and is_available',
      ),
      products: await ofBranch<Catalog['products'][number]>(
        `select * from products where is_active and id in ${listed}`,
      ),
      variants: await ofBranch<Catalog['variants'][number]>(
        `select * from product_variants where is_active and product_id in ${listed}`,
      ),
      departments: await ofTenant<Catalog['departments'][number]>(
        'select * from department_groups where tenant_id = $1 and is_active and show_on_pos order by sort_order, name',
      ),
      modifierCatalog: {
        productModifierGroups: await ofBranch<Modifiers['productModifierGroups'][number]>(
          `select * from product_modifier_groups where product_id in ${listed}`,
        ),
        modifierGroups: await ofTenant<Modifiers['modifierGroups'][number]>(
          'select * from modifier_groups where tenant_id = $1 and is_active',
        ),
        modifierItems: await ofTenant<Modifiers['modifierItems'][number]>(
          `select * from modifier_items
           where is_active and group_id in (select id from modifier_groups where tenant_id = $1 and is_active)`,
        ),
        branchModifierGroups: await ofBranch<Modifiers['branchModifierGroups'][number]>(
          'select * from branch_modifier_groups where branch_id = $1',
        ),
        branchModifierItems: await ofBranch<Modifiers['branchModifierItems'][number]>(
          'select * from branch_modifier_items where branch_id = $1',
        ),
      },
    }
  },
})
