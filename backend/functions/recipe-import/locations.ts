import type { Sql } from '../../db/database'
import { firstByKey, type ImportRequest, nameKey } from './data'

export interface Seeded {
  locations: number
  rows: number
}

/** The places where branches keep their stock, and a shelf for each ingredient in each of them. */
export async function writeLocations(
  sql: Sql,
  tenantId: string,
  branchIds: readonly string[],
  locations: ImportRequest['locations'],
  ingredientIds: readonly string[],
): Promise<Seeded> {
  const named = locations.map((location) => ({
    ...location,
    name: location.name.trim() || location.code.trim() || 'Stock',
  }))
  const wanted = JSON.stringify([...firstByKey(named, ({ name }) => nameKey(name)).values()])
  const given = `json_populate_recordset(null::stock_locations, $1) new cross join unnest($2::uuid[]) branch`
  const { affected: added } = await sql.query(
    `insert into stock_locations (tenant_id, branch_id, name, code, kind)
     select $3, branch, new.name, nullif(trim(new.code), ''), new.kind from ${given}
     where not exists (select from stock_locations l where l.branch_id = branch and lower(l.name) = lower(new.name))`,
    [wanted, branchIds, tenantId],
  )
  // A branch that has chosen where its sales come from, or its deliveries go, keeps its choice.
  for (const use of ['is_default_sales', 'is_default_grv']) {
    await sql.query(
      `update stock_locations set ${use} = true
       where id in (
         select distinct on (branch) l.id
         from ${given} join stock_locations l on l.branch_id = branch and lower(l.name) = lower(new.name)
         where new.${use} and l.is_active
           and not exists (select from stock_locations other where other.branch_id = branch and other.${use})
         order by branch, l.created_at, l.id)`,
      [wanted, branchIds],
    )
  }
  const { affected: rows } = await sql.query(
    `insert into stock_location_inventory (branch_id, location_id, product_id)
     select branch, l.id, product
     from ${given} join stock_locations l on l.branch_id = branch and lower(l.name) = lower(new.name)
     cross join unnest($3::uuid[]) product
     on conflict (location_id, product_id) do nothing`,
    [wanted, branchIds, ingredientIds],
  )
  // Without it a sale is on record and takes nothing off the shelf.
  await sql.query(
    `insert into branch_stock (branch_id, product_id)
     select branch, product from unnest($1::uuid[]) branch cross join unnest($2::uuid[]) product
     on conflict (branch_id, product_id) do nothing`,
    [branchIds, ingredientIds],
  )
  return { locations: added, rows }
}
