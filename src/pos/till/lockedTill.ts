/*
 * Holds the two ways off a locked till: a newly opened shift, or signing out to the terminal's
 * sign-in page. Both write the till's state first and go on to slower work afterwards.
 */
import { queryClient } from '@/core/routes/queryClient'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { clearDayEndTerminalLock } from '@/dayend/dayEndTerminalLock'
import { cashSessionKey } from './cashSession'
import { dayEndLockKey } from './dayEndLock'
import { leaveTill } from './leaveTill'
import type { Till } from './till'

/** A shift was opened on the locked screen: the till sells again, also before the checks have seen it. */
export async function resumeAfterShiftOpened(
  till: Till,
  cashSessionId: string,
  openingFloat?: number,
): Promise<void> {
  // An opening float of 0 is written too. Only a missing one is left out, so that the known value
  // isn't overwritten with undefined.
  till.change('shift', {
    cashSessionId,
    ...(openingFloat !== undefined && { openingFloat }),
    shiftOpenedFromLock: Date.now(),
  })
  till.close('openingFloat')
  const { branch_id, terminal_id } = till.read().place.session ?? {}
  clearDayEndTerminalLock(branch_id, terminal_id)
  // Resolves once the active queries under both keys have been fetched again.
  await Promise.all([
    queryClient.invalidateQueries({ queryKey: cashSessionKey(branch_id, terminal_id) }),
    queryClient.invalidateQueries({ queryKey: dayEndLockKey(branch_id, terminal_id) }),
  ])
}

const OLDER_SIGN_INS = ['pos_waiter_session', 'pos_waiter_code', 'pos_active_waiter']

export async function signOutFromLockedTerminal(till: Till): Promise<void> {
  for (const key of OLDER_SIGN_INS) localStorage.removeItem(key)
  till.change('staff', { activeWaiter: null, staffSessionStarted: false })
  await leaveTill(till, `${TERMINAL_SIGN_IN}?force=1`)
}
