import { backendClient } from '@/core/backendClient'

/** What a till sells with. `true` marks the tables whose rows belong to a branch. */
const TABLES = {
  products: false,
  product_categories: false,
  branch_products: true,
  branch_stock: true,
  modifier_groups: false,
  modifier_items: false,
  product_modifier_groups: false,
  combos: false,
  combo_groups: false,
  tax_codes: false,
  receipt_templates: false,
  print_document_templates: false,
  branch_printers: true,
  kitchen_stations: true,
  pos_tables: true,
  floor_plans: true,
  discount_rules: false,
} as const

type Table = keyof typeof TABLES

/**
 * Counts what the person who is signed in may see, on a device that is no terminal yet: rights that are missing show
 * here, and not first when the till has no network.
 */
export async function countVisibleRecords(branchId: string) {
  const counts: Record<string, number> = {}
  const errors: string[] = []
  await Promise.all(
    (Object.keys(TABLES) as Table[]).map(async (table) => {
      const request = backendClient.from(table).select('*', { count: 'exact', head: true })
      const { count, error } = await (TABLES[table] ? request.match({ branch_id: branchId }) : request)
      if (error) errors.push(`${table}: ${error.message || 'could not be read'}`)
      else counts[table] = count ?? 0
    }),
  )
  return { counts, errors }
}
