import type { Place } from '@/core/place'
import { type PosAuditEntry, posAudit } from '@/terminal/session/posAudit'
import type { Till } from './till'

/** Writes down what was done at this till. Nobody waits for it. */
export function auditAtTill(till: Till, entry: Omit<PosAuditEntry, keyof Place>): void {
  const { session } = till.read().place
  void posAudit({
    ...entry,
    tenantId: session?.customer_id,
    branchId: session?.branch_id,
    terminalId: session?.terminal_id,
  })
}
