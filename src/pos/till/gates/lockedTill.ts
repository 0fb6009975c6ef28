/*
 * Opens a till again that a day end has locked, or signs its staff out of it. Both ways of opening
 * end by invalidating the cached answers under the cash-session and day-end-lock keys, which
 * useOpenShift reads. A new shift goes straight into the till's state, whereas a rollback must
 * succeed first and then replaces the cached lock.
 */
import { queryClient } from '@/core/routes/queryClient'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { clearDayEndTerminalLock } from '@/dayend/dayEndTerminalLock'
import { rollbackDayEnd } from '@/dayend/rollbackDayEnd'
import { backendNow } from '@/device/backendClock'
import type { Approver } from '@/device/staff/managerOverride'
import { failureText } from '@/shared/failures/failures'
import type { TradingDate } from '@/shared/tradingDay'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till'
import { cashSessionKey } from './cashSession'
import { leaveTill } from './leaveTill'
import { type DayEndLock, dayEndLockKey } from './lockedAfterDayEnd'

/** A shift was opened on the locked screen: the till sells again, also before the checks have seen it. */
export async function resumeAfterShiftOpened(
  till: Till,
  cashSessionId: string,
  openingFloat?: number,
  tradingDate: TradingDate | null = null,
): Promise<void> {
  // useOpenShift drops an id only if its own check found it before, so a check that still answers
  // null leaves this new one standing. A float of 0 is written; only an omitted one leaves the
  // field out.
  till.change('shift', {
    cashSessionId,
    ...(openingFloat !== undefined && { openingFloat }),
    openedAt: backendNow().toISOString(),
    tradingDate,
    shiftOpenedFromLock: Date.now(),
  })
  till.close('openingFloat')
  const { branch_id, terminal_id } = till.read().place.session ?? {}
  // Goes before the checks run again, because lastClosing would read the closing time from this
  // note.
  clearDayEndTerminalLock(branch_id, terminal_id)
  await Promise.all([
    queryClient.invalidateQueries({ queryKey: cashSessionKey(branch_id, terminal_id) }),
    queryClient.invalidateQueries({ queryKey: dayEndLockKey(branch_id, terminal_id) }),
  ])
}

/** The branch was closed by mistake: takes its day end back and opens the till. */
export async function rollbackDayEndFromLock(
  till: Till,
  tradingDate: TradingDate,
  manager: Approver,
): Promise<void> {
  const {
    branch_id: branchId,
    terminal_id: terminalId,
    customer_id: tenantId,
  } = till.read().place.session ?? {}
  if (!branchId) return
  const lockKey = dayEndLockKey(branchId, terminalId)
  try {
    await rollbackDayEnd(
      { branchId, tenantId: tenantId ?? null, terminalId: terminalId ?? null, tradingDate },
      manager,
    )
  } catch (error) {
    notify.error('Rollback failed', {
      description: failureText(error, 'Could not delete the day-end closure.'),
    })
    // The answer may be all that was lost.
    void queryClient.invalidateQueries({ queryKey: lockKey })
    // The cached lock stays as it was, so the till opens only if the check started above finds no
    // closing.
    return
  }
  notify.success('Day-end rolled back', {
    description: `Authorized by ${manager.fullName ?? 'manager'}. Terminal is now unlocked.`,
  })
  // The check of the lock uploads and pulls before it answers, and the manager stands there.
  await queryClient.refetchQueries({ queryKey: cashSessionKey(branchId, terminalId) })
  // Written after the refetch: useOpenShift takes the shift from that answer once the lock is
  // gone, and an old null would count as a missing shift.
  queryClient.setQueryData<DayEndLock>(lockKey, { locked: false })
  // The real check now runs behind the written answer and can lock the till again.
  await Promise.all(
    [lockKey, ['pending-day-end', branchId], ['last-day-end-closure', branchId]].map((queryKey) =>
      queryClient.invalidateQueries({ queryKey }),
    ),
  )
}

const OLDER_SIGN_INS = ['pos_waiter_session', 'pos_waiter_code', 'pos_active_waiter']

export async function signOutFromLockedTerminal(till: Till): Promise<void> {
  for (const key of OLDER_SIGN_INS) localStorage.removeItem(key)
  till.change('staff', { activeWaiter: null, staffSessionStarted: false })
  await leaveTill(till, `${TERMINAL_SIGN_IN}?force=1`)
}
