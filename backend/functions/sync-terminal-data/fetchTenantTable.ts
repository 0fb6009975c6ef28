/*
 * Lets a terminal read one table by name, limited to the rows of its own branch or tenant. TABLES
 * is both the list of what may be read and the filter for each table, and a name that is not in it
 * is refused. Name and filter become part of the SQL text, while branch, tenant and day are bound
 * as parameters and reach the filters through the one-row relation `place`. The rows come back as
 * JSON objects without the secret columns.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import { jsonRows } from './rows'

/**
 * These pieces are text that goes behind `where`, so a filter may also carry its own `order by`
 * and `limit`. Further conditions have to stand before those.
 */
const atBranch = 'branch_id = place.branch'
const active = (tenant: string) => `${tenant} = place.tenant and is_active`
/**
 * Without a day this gives the 500 newest rows of all days, with one only rows of that day.
 * Descending order in Postgres starts with nulls, so without `nulls last` rows that lack the date
 * would take up the limit first. Filters that compare `trading_date = place.day` directly find
 * nothing when no day is asked for.
 */
const newest = (column: string) => `${atBranch} and (place.day is null or trading_date = place.day)
  order by ${column} desc nulls last limit 500`

/**
 * What a terminal may read, and which rows of it: `place` has its branch and tenant, and the trading day that was
 * asked for, if any. The till keeps the rows as they come, so each table has the filter of its own direct query.
 */
const TABLES: Record<string, string> = {
  accounting_books: active('customer_id'),
  branch_payment_methods: atBranch,
  branch_printers: atBranch,
  branch_trading_schedules: atBranch,
  branches: 'id = place.branch',
  combo_group_items: `group_id in (
    select g.id from combo_groups g join combos c on c.id = combo_id where c.tenant_id = place.tenant)`,
  combo_groups: 'combo_id in (select id from combos where tenant_id = place.tenant)',
  combos: active('tenant_id'),
  company_options: 'tenant_id = place.tenant',
  day_end_closure_tombstones: newest('created_at'),
  day_end_closures: newest('closed_at'),
  department_groups: active('tenant_id'),
  discount_rules: active('tenant_id'),
  drawer_payouts: `${atBranch} and trading_date = place.day`,
  floor_fixtures: atBranch,
  floor_plans: atBranch,
  floor_sections: atBranch,
  kitchen_stations: atBranch,
  loyalty_settings: 'customer_id = place.tenant',
  meal_types: active('tenant_id'),
  patron_accounts: 'customer_id = place.tenant order by created_at desc limit 10000',
  patrons: 'customer_id = place.tenant order by created_at desc limit 10000',
  pos_tables: atBranch,
  price_levels: active('tenant_id'),
  print_document_templates: 'customer_id = place.tenant',
  product_categories: active('customer_id'),
  product_price_level_prices: `price_level_id in (
    select id from price_levels where tenant_id = place.tenant and is_active) limit 10000`,
  promotions: active('tenant_id'),
  receipt_templates: 'customer_id = place.tenant',
  set_menu_items: 'set_menu_id in (select id from set_menus where tenant_id = place.tenant and is_active)',
  set_menus: active('tenant_id'),
  tax_codes: `is_active and book_id in (
    select id from accounting_books where customer_id = place.tenant and is_active)`,
  tenant_themes: 'tenant_id = place.tenant',
  terminal_settings: atBranch,
  terminal_shift_closures: newest('closed_at'),
  trading_day_overrides: newest('created_at'),
  units_of_measure: active('tenant_id'),
  v_terminal_shift_status: `${atBranch} and trading_date = place.day`,
  voucher_redemptions: `tenant_id = place.tenant and redeemed_at > now() - interval '90 days'
    order by redeemed_at desc limit 5000`,
  vouchers: `${active('tenant_id')} limit 5000`,
}

/** They open a kitchen's screens to whoever has them; a till has no use for them. */
const SECRETS = '{kds_access_token,kds_token_hash}'

export const fetchTenantTable = terminalAction<'fetch_tenant_table'>({
  fields: z.object({ table: z.string(), tradingDate: z.iso.date().nullish() }),
  async run({ sql, fields, place }) {
    const { table, tradingDate } = fields
    // This has to come before the query, which takes the table name as SQL text. `Object.hasOwn`
    // matters because a plain lookup would also find inherited names such as `constructor`.
    if (!Object.hasOwn(TABLES, table)) {
      throw new Refusal(`Terminals may not read ${table}`, { code: 'INVALID' })
    }
    // `to_jsonb` of the table's name turns a whole row into one object. Subtracting the array
    // drops the secret keys where a table has them and leaves other rows as they are. `place` has
    // exactly one row, so joining it without a condition multiplies nothing.
    const found = await jsonRows<{ row: Record<string, unknown> }>(
      sql,
      `with place as (select $1::uuid as branch, $2::uuid as tenant, $3::date as day)
       select to_jsonb(${table}) - '${SECRETS}'::text[] as row from place, ${table} where ${TABLES[table]}`,
      [place.branchId, place.customerId, tradingDate ?? null],
    )
    return { rows: found.map(({ row }) => row) }
  },
})
