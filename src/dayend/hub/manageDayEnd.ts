import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import type { Approver } from '@/device/staff/managerOverride'
import { getTerminalAuth } from '@/device/terminalAuth'
import type { TradingDate } from '@/shared/tradingDay'
import { recordLocalDayEndTombstone } from '../dayEndTombstones'

export type DayEndAction = FunctionInput<'manage-day-end'>['action']

export interface DayEndChange {
  action: DayEndAction
  branchId: string
  tradingDate: TradingDate
  closureId: string | null
  reason?: string | null
  notes?: string
  /** A till has nobody signed in who may do this. */
  manager?: Approver | null
}

export const DONE: Record<DayEndAction, string> = {
  edit: 'Closure updated',
  redo: 'Closure re-opened — re-run the wizard for this date',
  delete: 'Closure deleted',
  stop_in_progress: 'In-progress shifts cleared — re-run cash-up',
}

/** Corrects, reopens or removes a day end on the backend; then this device forgets its copies. */
export async function manageDayEnd({ manager, notes, ...change }: DayEndChange): Promise<void> {
  const { action, branchId, tradingDate, closureId, reason } = change
  const { userId, approvalId, fullName } = manager ?? {}
  const reply = await callServerFunction(
    'manage-day-end',
    {
      ...change,
      reason: reason || null,
      patch: notes ? { notes } : null,
      terminalAuth: getTerminalAuth({ branchId, evenIfRefused: true }),
      approval: userId && approvalId ? { managerId: userId, approvalId } : null,
    },
    { fallback: 'Action failed', mustConfirm: true },
  )
  if (action !== 'delete' && action !== 'redo') return
  await recordLocalDayEndTombstone({
    branchId,
    tradingDate,
    closureId: reply.closureId ?? closureId,
    clientClosureId: reply.clientClosureId,
    action,
    reason,
    actorLabel: fullName ?? 'manager',
  }).catch((error) => console.warn('[dayEndTombstones] not recorded', error))
}

/** Who else may allow a change, where nobody with the right is signed in. Null when nobody did. */
export type AskManager = (question: { title: string; description: string }) => Promise<Approver | null>
