import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { PartialPlace } from '@/core/place'
import { lastStaffId } from '@/device/lastStaff'
import { notePending } from '@/device/queue/pendingHint'
import type { SyncCounts } from '@/device/queue/queueRecords'
import { isNoConnection, REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import type { Approver } from '@/device/staff/managerOverride'
import type { ApprovablePermission } from '@/device/staff/managerRights'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionFields, askForBranch } from '@/device/terminalProxy'
import { newId } from '@/shared/ids'
import { storedList } from '@/shared/stored'

export interface PosAuditEntry extends PartialPlace {
  actionType: string
  context?: string | null
  /** What allowed the action, and whose PIN it was where a manager gave one. */
  override?: {
    method: 'permission' | 'manager_pin' | 'offline_typed_confirm'
    authorizedById?: string | null
    authorizedByName?: string | null
    level?: string | null
    /** The right that he was asked for, and his word for it as the backend gave it. */
    permission?: string
    approvalId?: string
  }
  extra?: Record<string, unknown>
}

/** By a PIN. The word of who gave it goes on to the backend with the action, or with its audit entry. */
export const allowedBy = (
  { userId, fullName, level, approvalId }: Approver,
  permission: ApprovablePermission,
): NonNullable<PosAuditEntry['override']> => ({
  method: 'manager_pin',
  authorizedById: userId,
  authorizedByName: fullName,
  level,
  permission,
  approvalId,
})

/**
 * Writes down a sensitive action at the till, under the person who is signed in to the back office or, as on most
 * tills, in the terminal's own name. Never throws: the action itself has been carried out.
 */
export async function posAudit(entry: PosAuditEntry): Promise<void> {
  const { actionType, branchId = null, terminalId = null, override } = entry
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
  const lastStaff = lastStaffId(branchId)
  const { data } = await backendClient.auth.getSession()
  const staffId = data.session?.user.id ?? lastStaff
  const audit: WaitingAudit = {
    id: newId(),
    kind: 'audit',
    branchId,
    actionType,
    staffId,
    details,
    approval: override && approvalOf(override),
  }
  await keep(audit)
  notePending()
  await send(audit)
}

function approvalOf({ authorizedById, approvalId, permission }: NonNullable<PosAuditEntry['override']>) {
  return authorizedById && approvalId
    ? { managerId: authorizedById, approvalId, permission: permission ?? null }
    : null
}

/** Kept until the backend has it: what was done without a line must be found in the log too. */
interface WaitingAudit extends ActionFields<'write_till_audit'> {
  id: string
  /** Those of an earlier release have none. */
  kind?: 'audit'
  branchId: string | null
}

/** Where entries wait while the device's database takes none, and where an earlier release kept them all. */
export const WAITING_AUDITS = 'tillora.waitingAudits'

const readList = () => storedList<WaitingAudit>(WAITING_AUDITS)

export async function waitingAudits(): Promise<WaitingAudit[]> {
  const kept = offlineStorage.getByIndex<WaitingAudit>(STORES.TILL_NOTES, 'kind', 'audit')
  return [...(await kept.catch(() => [])), ...readList()]
}

async function keep(audit: WaitingAudit): Promise<void> {
  try {
    await offlineStorage.set(STORES.TILL_NOTES, audit)
  } catch (error) {
    console.warn('[posAudit] not kept in the database', error)
    writeList([...readList(), audit])
  }
}

async function forget(id: string): Promise<void> {
  const list = readList()
  if (list.some((audit) => audit.id === id)) writeList(list.filter((audit) => audit.id !== id))
  else await offlineStorage.delete(STORES.TILL_NOTES, id)
}

function writeList(audits: WaitingAudit[]): void {
  try {
    localStorage.setItem(WAITING_AUDITS, JSON.stringify(audits))
  } catch (error) {
    console.warn('[posAudit] not kept on this device', error)
  }
}

export async function syncWaitingAudits(): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  for (const audit of await waitingAudits()) counts[(await send(audit)) ? 'synced' : 'failed']++
  return counts
}

/** False for an entry that waits on. One that is refused would be refused for ever. */
async function send({ branchId, kind: _, ...audit }: WaitingAudit): Promise<boolean> {
  try {
    const options = { timeoutMs: REQUEST_LIMIT_MS }
    await askForBranch('write_till_audit', branchId ?? '', getTerminalAuth({ branchId }), audit, options)
  } catch (error) {
    console.warn('[posAudit] failed to write log', error)
    if (isNoConnection(error)) return false
  }
  // Sent once more, it is known by its id.
  await forget(audit.id).catch((error) => console.warn('[posAudit] not forgotten', error))
  return true
}
