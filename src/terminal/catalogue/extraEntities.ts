import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { TableName } from '@/core/writes'
import type { ExtraRow } from '@/device/storedExtras'

/** What a till needs beside its products. The terminal's own road gives whole tables; this is how people read them. */
export interface ExtraEntity {
  table: TableName
  scope: 'branch' | 'tenant'
  /** The column that holds the branch or the company, in a linked table where the path says so. */
  owner: string
  /** `!inner()` narrows to rows whose parent belongs to the company, and adds no column. */
  select?: string
  /** Columns that must be true. */
  only?: string[]
  /** The newest of them; beyond this a device's memory matters more than the last row. */
  limit?: number
}

const ofBranch = (table: TableName, owner = 'branch_id'): ExtraEntity => ({ table, scope: 'branch', owner })

const ofTenant = (table: TableName, owner = 'tenant_id', more: Partial<ExtraEntity> = {}): ExtraEntity => ({
  table,
  scope: 'tenant',
  owner,
  only: ['is_active'],
  ...more,
})

const ALL = { only: [] }

export const EXTRA_ENTITIES: readonly ExtraEntity[] = [
  ofBranch('pos_tables'),
  ofBranch('floor_plans'),
  ofBranch('floor_sections'),
  ofBranch('floor_fixtures'),
  ofBranch('branch_payment_methods'),
  ofBranch('kitchen_stations'),
  { ...ofBranch('stock_units'), limit: 5000 },
  ofTenant('department_groups'),
  ofTenant('product_categories', 'customer_id'),
  ofTenant('meal_types'),
  ofTenant('combos'),
  ofTenant('combo_groups', 'combos.tenant_id', { ...ALL, select: '*, combos!inner()' }),
  ofTenant('combo_group_items', 'combo_groups.combos.tenant_id', {
    ...ALL,
    select: '*, combo_groups!inner(combos!inner())',
  }),
  ofTenant('product_barcodes', 'products.customer_id', { ...ALL, select: '*, products!inner()' }),
  ofTenant('product_units', 'products.customer_id', {
    select: '*, products!inner()',
    only: ['is_active', 'is_sell_unit'],
  }),
  ofTenant('price_levels'),
  ofTenant('product_price_level_prices', 'price_levels.tenant_id', {
    select: '*, price_levels!inner()',
    only: ['price_levels.is_active'],
    limit: 10_000,
  }),
  ofTenant('tax_codes', 'accounting_books.customer_id', {
    select: '*, accounting_books!inner()',
    only: ['is_active', 'accounting_books.is_active'],
  }),
  ofTenant('discount_rules'),
  ofTenant('promotions'),
  ofTenant('loyalty_settings', 'customer_id', ALL),
  ofTenant('vouchers', 'tenant_id', { limit: 5000 }),
  ofTenant('patrons', 'customer_id', { ...ALL, limit: 10_000 }),
  ofTenant('print_document_templates', 'customer_id', ALL),
  ofTenant('tenant_themes', 'tenant_id', ALL),
  ofTenant('units_of_measure'),
  ofBranch('branches', 'id'),
  ofBranch('terminal_settings'),
  ofTenant('set_menus'),
  ofTenant('set_menu_items', 'set_menus.tenant_id', {
    select: '*, set_menus!inner()',
    only: ['set_menus.is_active'],
  }),
]

/** These have stores of their own on the device. */
export const LOYALTY_ENTITIES: readonly ExtraEntity[] = [
  ofTenant('patron_accounts', 'customer_id', { ...ALL, limit: 10_000 }),
  ofTenant('voucher_redemptions', 'tenant_id', { ...ALL, limit: 5000 }),
]

export function readAsUser(entity: ExtraEntity, ownerId: string): Promise<ExtraRow[]> {
  const { table, owner, select = '*', only = [], limit = Number.POSITIVE_INFINITY } = entity
  return readAllPages<ExtraRow>((from, to) => {
    if (from >= limit) return Promise.resolve({ data: [], error: null })
    // The client's types follow one table named in the code, and this list names thirty.
    // biome-ignore lint/suspicious/noExplicitAny: see above
    let request = (backendClient.from(table as any) as any).select(select).eq(owner, ownerId)
    for (const column of only) request = request.eq(column, true)
    return request.order('created_at', { ascending: false }).order('id').range(from, to)
  })
}
