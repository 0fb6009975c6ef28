import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionFields, askForBranch } from '@/device/terminalProxy'
import { newId } from '@/shared/ids'
import type { Till } from '../till/till'
import { staffAtTill } from './staffAtTill'

type Entry = Pick<ActionFields<'write_day_end_audit'>, 'notes' | 'metadata' | 'tradingDate' | 'cashSessionId'>

/** Writes down what this till did on the way to its day end. Nobody waits for it, and it stops nothing. */
export function auditDayEnd(till: Till, actionType: string, entry: Entry = {}): void {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return
  const fields = { ...entry, id: newId(), actionType, staffId: staffAtTill(till).id }
  askForBranch(
    'write_day_end_audit',
    branchId,
    getTerminalAuth({ branchId, evenIfRefused: true }),
    fields,
  ).catch((error) => console.warn('[cash-up] day-end log not written:', error))
}
