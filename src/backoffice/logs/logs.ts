import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import type { PartialPlace } from '@/core/place'
import type { RowSource } from '@/ui/dataTable/backendRows'

export const securityEventsOf =
  ({ tenantId, branchId }: PartialPlace) =>
  () => {
    const events = backendClient
      .from('security_audit_log')
      .select(
        'id, action_words, entity_type, user_name, amount, reason, risk_level, created_at, branches(name)',
      )
      .eq('tenant_id', tenantId ?? '')
    return branchId ? events.eq('branch_id', branchId) : events
  }

const WEEK_MS = 7 * 24 * 60 * 60_000

/** What somebody should look at, of the last seven days. */
export async function countRiskyEvents({ tenantId, branchId }: PartialPlace): Promise<number> {
  const events = backendClient
    .from('security_audit_log')
    .select('id', { count: 'exact', head: true })
    .eq('tenant_id', tenantId ?? '')
    .in('risk_level', ['critical', 'high'])
    .gte('created_at', new Date(Date.now() - WEEK_MS).toISOString())
  const { count } = await (branchId ? events.eq('branch_id', branchId) : events).throwOnError()
  return count ?? 0
}

export const ADMIN_AUDIT_EVENTS: Readonly<Record<string, { label: string; risk: string }>> = {
  admin_user_role_changed: { label: 'Role changed', risk: 'high' },
  admin_user_permissions_changed: { label: 'Permissions changed', risk: 'medium' },
  admin_user_branch_access_changed: { label: 'Branch access changed', risk: 'medium' },
  admin_user_deleted: { label: 'User deleted', risk: 'critical' },
  admin_user_invited: { label: 'User invited', risk: 'low' },
  admin_branch_created: { label: 'Branch created', risk: 'medium' },
  admin_branch_deleted: { label: 'Branch deleted', risk: 'critical' },
  admin_customer_created: { label: 'Tenant created', risk: 'medium' },
  admin_customer_deleted: { label: 'Tenant deleted', risk: 'critical' },
  admin_terminal_created: { label: 'Terminal created', risk: 'low' },
  admin_terminal_password_reset: { label: 'Terminal password reset', risk: 'medium' },
  admin_backup_created: { label: 'Backup created', risk: 'low' },
  admin_backup_restored: { label: 'Backup restored', risk: 'high' },
  admin_cleanup_robot_data: { label: 'ROBOT- cleanup executed', risk: 'high' },
  admin_cleanup_robot_dry_run: { label: 'ROBOT- cleanup preview', risk: 'low' },
  admin_robot_seeding_toggled: { label: 'ROBOT- seeding toggled', risk: 'high' },
}

/** One that a newer backend writes is shown as it is called. */
export const adminEvent = (action: string) => ADMIN_AUDIT_EVENTS[action] ?? { label: action, risk: 'medium' }

/** Of a view the client's types don't know which columns always hold something. */
export type AdminAction = Pick<
  Tables<'admin_actions'>,
  'actor' | 'record_id' | 'customer_id' | 'branch_id' | 'branch_name' | 'details'
> & { id: string; action_type: string; created_at: string }

export function adminActionsOf({ tenantId, branchId }: PartialPlace): RowSource<AdminAction> {
  const read = () => {
    const actions = backendClient
      .from('admin_actions')
      .select('id, action_type, actor, record_id, customer_id, branch_id, branch_name, details, created_at')
    if (branchId) return actions.eq('branch_id', branchId)
    return tenantId ? actions.eq('customer_id', tenantId) : actions
  }
  return read as unknown as RowSource<AdminAction>
}

const textOf = (value: unknown): string => {
  if (Array.isArray(value)) return value.map(textOf).join(', ')
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** Whom or what an action was done to, and what it changed. */
export function readDetails({ details, record_id }: AdminAction): { target: string; changes: string } {
  const payload: unknown = JSON.parse(details ?? 'null')
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) {
    return { target: record_id?.slice(0, 8) ?? '—', changes: details ?? '—' }
  }
  const { name, ...changes } = payload as Record<string, unknown>
  return {
    target: typeof name === 'string' ? name : (record_id?.slice(0, 8) ?? '—'),
    changes:
      Object.entries(changes)
        .map(([what, value]) => `${what}: ${textOf(value)}`)
        .join('; ') || '—',
  }
}
