import { callServerFunction, type FunctionReply, ServerFunctionError } from '@/core/serverFunctions'
import { backendNow } from '@/device/backendClock'
import { getNewestClosure, removeClosureFromCache } from '@/device/history/closureCache'
import { clearDeltaCursor } from '@/device/history/pullSalesHistory'
import type { Approver } from '@/device/staff/managerOverride'
import { getTerminalAuth } from '@/device/terminalAuth'
import type { TradingDate } from '@/shared/tradingDay'
import { clearDayEndTerminalLock } from './dayEndTerminalLock'
import { recordLocalDayEndTombstone } from './dayEndTombstones'

/** The manager waits at the till. */
const ANSWER_LIMIT_MS = 15_000

export interface LockedDay {
  branchId: string
  tenantId: string | null
  terminalId: string | null
  tradingDate: TradingDate
}

/** Takes a day end back, on the backend first and then here. Throws when the backend won't, and changes nothing. */
export async function rollbackDayEnd(day: LockedDay, manager: Approver): Promise<void> {
  const { branchId, tenantId, terminalId, tradingDate } = day
  const removed = await removeOnBackend(day, manager)
  clearDayEndTerminalLock(branchId, terminalId)
  clearDeltaCursor(branchId)
  await recordLocalDayEndTombstone({
    branchId,
    tenantId,
    tradingDate,
    closureId: removed.closureId,
    clientClosureId: removed.clientClosureId,
    action: 'deleted',
    reason: 'Rollback from locked terminal',
    actorLabel: manager.fullName ?? 'manager',
    createdAt: backendNow().toISOString(),
  }).catch((error) => console.warn('[dayEndTombstones] not recorded', error))
  await removeClosureFromCache(branchId, tradingDate)
}

async function removeOnBackend(
  { branchId, tradingDate }: LockedDay,
  { userId, fullName, approvalId }: Approver,
): Promise<Partial<FunctionReply<'manage-day-end'>>> {
  const closure = await getNewestClosure(branchId, ({ trading_date }) => trading_date === tradingDate)
  const request = {
    action: 'delete' as const,
    branchId,
    tradingDate,
    // One that still waits here is known to nobody else, and must not close the day when it arrives.
    closureId: closure?.id ?? null,
    reason: `Rollback from locked terminal by ${fullName ?? 'manager'}`,
    terminalAuth: getTerminalAuth({ branchId, evenIfRefused: true }),
    approval: userId && approvalId ? { managerId: userId, approvalId } : null,
  }
  const options = { fallback: 'Rollback failed', timeoutMs: ANSWER_LIMIT_MS, mustConfirm: true }
  try {
    return await callServerFunction('manage-day-end', request, options)
  } catch (error) {
    // Only this device still believes that the day is closed, such as after its queued day end was discarded.
    if (error instanceof ServerFunctionError && error.reply.code === 'NOT_CLOSED') return {}
    throw error
  }
}
