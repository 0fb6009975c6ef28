import { backendClient } from '@/core/backendClient'
import type { ModuleScope } from '@/frame/navigation/moduleVisibility'
import { ALL_PERMISSION_KEYS } from '@/frame/permissions/permissionCatalogue'

/** What a module can be kept for, in the order in which it is offered. */
export const MODULE_GATE_PERMISSIONS = [
  'manage_settings',
  'manage_stock',
  'manage_finance',
  'manage_products',
  'manage_users',
  'manage_branches',
  'view_reports',
  'manage_staff',
  'manage_terminals',
] as const

const isGiven = (permission: string) => ALL_PERMISSION_KEYS.some((key) => key === permission)

/** Some can't be given to anybody: behind them a module is left to administrators, and the choice has to say so. */
export const GATE_OPTIONS = [
  { value: '', label: 'No permission gate' },
  ...MODULE_GATE_PERMISSIONS.map((value) => ({
    value: value as string,
    label: isGiven(value) ? value : `${value} (only administrators)`,
  })),
]

/** Where a choice holds. Without a branch it is that for the portal. */
export interface ModulePlace {
  tenantId: string
  scope: ModuleScope
  branchId: string | null
}

export interface ModuleChoice {
  moduleKey: string
  visible: boolean
  gate: string | null
}

/** Two administrators who choose at the same time, or a second try, still make one row. */
export async function saveModuleChoice(place: ModulePlace, { moduleKey, visible, gate }: ModuleChoice) {
  await backendClient
    .from('module_visibility_settings')
    .upsert(
      {
        tenant_id: place.tenantId,
        module_key: moduleKey,
        scope: place.scope,
        branch_id: place.branchId,
        visible,
        required_permission: gate,
      },
      { onConflict: 'tenant_id,module_key,scope,branch_id' },
    )
    .select('id')
    .single()
    .throwOnError()
}
