import { Factory, type LucideIcon, Package, Tag, Truck, Users } from 'lucide-react'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { deleteRow } from '@/core/writes'

/** Head office keeps one master list for all stores, or every store keeps its own. */
export type SharingMode = 'shared' | 'local'

interface SharingScope {
  key: string
  title: string
  description: string
  icon: LucideIcon
  /** What stays with each branch, whatever is chosen. */
  always?: string
}

export const SHARING_SCOPES: readonly SharingScope[] = [
  {
    key: 'suppliers',
    title: 'Suppliers / Creditors',
    description: 'Vendor master list used by Stock, GRV and Purchase Orders.',
    icon: Truck,
  },
  {
    key: 'products_recipes',
    title: 'Products & Recipes',
    description: 'Catalogue, prices and BOM/recipes (e.g. burger ingredients).',
    icon: Package,
    always: 'Stock qty always per-branch',
  },
  {
    key: 'manufacturing_formulas',
    title: 'Manufacturing Formulas',
    description:
      'Batch production recipes (e.g. tomato sauce yield from raw ingredients). Branches still run their own production batches.',
    icon: Factory,
    always: 'Production batches always per-branch',
  },
  {
    key: 'customers_patrons',
    title: 'Customers / Patrons',
    description: 'Loyalty members and debtor accounts.',
    icon: Users,
  },
  {
    key: 'promotions_vouchers',
    title: 'Promotions & Vouchers',
    description: 'Discount campaigns, codes and gift vouchers.',
    icon: Tag,
  },
]

export interface SharingOverride {
  id: string
  branch_id: string
  entity_type: string
  mode: string
}

export async function readSharing(tenantId: string) {
  const [rules, overrides] = await Promise.all([
    readAllPages((from, to) =>
      backendClient
        .from('sharing_rules')
        .select('id, entity_type, default_mode')
        .eq('customer_id', tenantId)
        .order('id')
        .range(from, to),
    ),
    readAllPages((from, to) =>
      backendClient
        .from('sharing_rule_overrides')
        .select('id, branch_id, entity_type, mode')
        .eq('customer_id', tenantId)
        .order('id')
        .range(from, to),
    ),
  ])
  return { rules, overrides }
}

export type Sharing = Awaited<ReturnType<typeof readSharing>>

const modeOf = (stored: string | undefined): SharingMode => (stored === 'local' ? 'local' : 'shared')

/** What nobody has decided about is shared. */
export const defaultModeOf = ({ rules }: Pick<Sharing, 'rules'>, entity: string): SharingMode =>
  modeOf(rules.find(({ entity_type }) => entity_type === entity)?.default_mode)

/** What holds in a store, and by whose choice. */
export function sharingAt(sharing: Sharing, entity: string, branchId: string) {
  const override = sharing.overrides.find((row) => row.entity_type === entity && row.branch_id === branchId)
  return { override, mode: override ? modeOf(override.mode) : defaultModeOf(sharing, entity) }
}

export async function saveDefaultMode(tenantId: string, entity: string, mode: SharingMode) {
  await backendClient
    .from('sharing_rules')
    .upsert(
      { customer_id: tenantId, entity_type: entity, default_mode: mode },
      { onConflict: 'customer_id,entity_type' },
    )
    .select('id')
    .single()
    .throwOnError()
}

interface StoreChoice {
  tenantId: string
  branchId: string
  entity: string
  /** What holds for stores without a choice of their own. */
  defaultMode: SharingMode
  override?: Pick<SharingOverride, 'id'>
}

/** A store that chooses what holds by default follows the default again. Null takes its choice back. */
export async function saveStoreMode(choice: StoreChoice, mode: SharingMode | null): Promise<void> {
  const { tenantId, branchId, entity, defaultMode, override } = choice
  if (mode === null || mode === defaultMode) {
    if (override) await deleteRow('sharing_rule_overrides', override.id)
    return
  }
  await backendClient
    .from('sharing_rule_overrides')
    .upsert(
      { customer_id: tenantId, branch_id: branchId, entity_type: entity, mode },
      { onConflict: 'customer_id,branch_id,entity_type' },
    )
    .select('id')
    .single()
    .throwOnError()
}
