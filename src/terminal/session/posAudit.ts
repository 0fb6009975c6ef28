import { backendClient } from '@/core/backendClient'
import type { Insert } from '@/core/writes'
import { lastStaffId } from '../lastStaff'
import { getTerminalAuth } from '../terminalAuth'
import { askTerminalProxy } from '../terminalProxy'

export interface PosAuditEntry {
  actionType: string
  customerId?: string | null
  branchId?: string | null
  terminalId?: string | null
  context?: string | null
  /** What allowed the action, and whose PIN it was where a manager gave one. */
  override?: {
    method: 'permission' | 'manager_pin'
    authorizedById?: string | null
    authorizedByName?: string | null
    level?: string | null
  }
  extra?: Record<string, unknown>
}

/**
 * Writes down a sensitive action at the till, under the person who is signed in to the back office or, as on most
 * tills, in the terminal's own name. Never throws: the action itself has been carried out.
 */
export async function posAudit(entry: PosAuditEntry): Promise<void> {
  const { actionType, customerId = null, branchId = null, terminalId = null, override } = entry
  const details = {
    context: entry.context ?? null,
    terminal_id: terminalId,
    override_method: override?.method ?? null,
    authorized_by_id: override?.authorizedById ?? null,
    authorized_by_name: override?.authorizedByName ?? null,
    authorized_by_level: override?.level ?? null,
    user_agent: navigator.userAgent,
    timestamp: new Date().toISOString(),
    ...entry.extra,
  }
  try {
    const { data } = await backendClient.auth.getSession()
    if (data.session) {
      const { error } = await backendClient.from('audit_logs').insert({
        action_type: actionType,
        table_name: 'pos_terminal',
        customer_id: customerId,
        branch_id: branchId,
        new_data: details as Insert<'audit_logs'>['new_data'],
        user_id: data.session.user.id,
      })
      if (error) throw error
      return
    }
    const terminalAuth = getTerminalAuth({ branchId })
    if (!terminalAuth) return
    const staffId = lastStaffId(terminalAuth.branchId)
    await askTerminalProxy('write_till_audit', terminalAuth, { actionType, staffId, details })
  } catch (error) {
    console.warn('[posAudit] failed to write log', error)
  }
}
