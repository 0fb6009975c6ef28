import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

const atBranch = 'branch_id = place.branch'
const active = (tenant: string) => `${tenant} = place.tenant and is_active`
const newest = (column: string) => `${atBranch} and (place.day is null or trading_date = place.day)
  order by ${column} desc nulls last limit 500`

/**
 * What a terminal may read, and which rows of it: `place` has its branch and tenant, and the trading day or product
 * that was asked for, if any. The till keeps the rows as they come, so each table has the filter of its own direct
 * query.
 */
const TABLES: Record<string, string> = {
  accounting_books: active('customer_id'),
  branch_payment_methods: atBranch,
  branch_printers: atBranch,
  branch_trading_schedules: atBranch,
  branch_stock: `${atBranch} and (place.product is null or product_id = place.product)`,
  branches: 'id = place.branch',
  cash_register_sessions: `${atBranch} and status = 'open' and created_at > now() - interval '7 days'
    order by opened_at desc`,
  combo_group_items: `group_id in (
    select g.id from combo_groups g join combos c on c.id = combo_id where c.tenant_id = place.tenant)`,
  combo_groups: 'combo_id in (select id from combos where tenant_id = place.tenant)',
  combos: `${active('tenant_id')} and internal.offers_combo(place.branch, combos.id)`,
  company_options: 'tenant_id = place.tenant',
  customer_app_settings: 'customer_id = place.tenant',
  day_end_closure_tombstones: newest('created_at'),
  day_end_closures: newest('closed_at'),
  department_groups: active('tenant_id'),
  discount_rules: active('tenant_id'),
  drawer_payouts: `${atBranch} and trading_date = place.day`,
  floor_fixtures: atBranch,
  floor_plans: atBranch,
  floor_sections: atBranch,
  held_orders: `${atBranch} and status in ('held', 'awaiting_cashier_payment')
    and internal.can_be_paid(held_orders) order by held_at desc`,
  kitchen_stations: atBranch,
  loyalty_settings: 'customer_id = place.tenant',
  meal_types: active('tenant_id'),
  patron_accounts: 'customer_id = place.tenant order by created_at desc limit 10000',
  patrons: 'customer_id = place.tenant order by created_at desc limit 10000',
  pos_tables: atBranch,
  price_levels: active('tenant_id'),
  print_document_templates: 'customer_id = place.tenant',
  product_barcodes: `product_id in (select id from products where customer_id = place.tenant and is_active)
    order by created_at, id`,
  product_categories: active('customer_id'),
  product_units: `is_active and is_sell_unit
    and product_id in (select id from products where customer_id = place.tenant)`,
  product_price_level_prices: `price_level_id in (
    select id from price_levels where tenant_id = place.tenant and is_active) limit 10000`,
  promotions: active('tenant_id'),
  receipt_templates: 'customer_id = place.tenant',
  set_menu_items: 'set_menu_id in (select id from set_menus where tenant_id = place.tenant and is_active)',
  set_menus: active('tenant_id'),
  stock_units: `${atBranch} and tenant_id = place.tenant and status = 'in_stock'
    and (place.product is null or product_id = place.product) order by received_at, id limit 5000`,
  tax_codes: `is_active and book_id in (
    select id from accounting_books where customer_id = place.tenant and is_active)`,
  tenant_themes: 'tenant_id = place.tenant',
  terminal_settings: atBranch,
  terminal_shift_closures: newest('closed_at'),
  trading_day_overrides: newest('created_at'),
  units_of_measure: active('tenant_id'),
  voucher_redemptions: `tenant_id = place.tenant and redeemed_at > now() - interval '90 days'
    order by redeemed_at desc limit 5000`,
  vouchers: `${active('tenant_id')} limit 5000`,
  yoco_config: active('tenant_id'),
  zapper_config: active('tenant_id'),
}

/** A kiosk's menu, its colours, and whether its orders go to a kitchen's screen. No people, no money, no other orders. */
const KIOSK_TABLES = [
  'branches',
  'department_groups',
  'kitchen_stations',
  'product_categories',
  'tenant_themes',
]

/** What opens a kitchen's screens to whoever has it, and when members were born. A till has no use for them. */
const SECRETS = ['kds_access_token', 'kds_token_hash', 'date_of_birth']

/** Who answers for a branch is no business of its guests. */
const PEOPLE = [
  'complaint_contact_name',
  'complaint_contact_email',
  'complaint_contact_phone',
  'contact_email',
]

export default terminalAction({
  openToKiosks: true,
  fields: z.object({
    table: z.string(),
    /** For tables that have a row for each day. */
    tradingDate: z.iso.date().nullish(),
    /** Narrows the stock, and the serial units in it. */
    productId: z.uuid().nullish(),
  }),
  async run({ sql, fields, place }) {
    const { table, tradingDate, productId } = fields
    if (!Object.hasOwn(TABLES, table)) {
      throw new Refusal(`Terminals may not read ${table}`, { code: 'INVALID' })
    }
    if (place.isKiosk && !KIOSK_TABLES.includes(table)) {
      throw new Refusal(`Kiosks may not read ${table}`, { code: 'NOT_FOR_KIOSKS' })
    }
    const found = await jsonRows<{ row: Record<string, unknown> }>(
      sql,
      `with place as (select $1::uuid as branch, $2::uuid as tenant, $3::date as day, $4::uuid as product)
       select to_jsonb(${table}) - $5::text[] as row from place, ${table} where ${TABLES[table]}`,
      [
        place.branchId,
        place.tenantId,
        tradingDate ?? null,
        productId ?? null,
        place.isKiosk ? [...SECRETS, ...PEOPLE] : SECRETS,
      ],
    )
    return { rows: found.map(({ row }) => row) }
  },
})
