import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { cashSessionKey, checkCashSession } from './cashSession'
import { checkDayEndLock, dayEndLockKey } from './dayEndLock'
import { useTill, useTillState } from './useTill'

const LOCK_EVERY_MS = 60_000
const SHIFT_AGAIN_MS = 5_000

/** Whether a shift is open at this till, and whether a day end has closed it. */
export function useShiftChecks() {
  const till = useTill()
  const { branch_id: branchId, terminal_id: terminalId } = useTillState(({ place }) => place.session) ?? {}
  const cashSession = useQuery({
    queryKey: cashSessionKey(branchId, terminalId),
    queryFn: () => checkCashSession(branchId!, terminalId!),
    enabled: Boolean(branchId && terminalId),
    // A backend that was too slow to answer may know of a shift all the same.
    refetchInterval: ({ state }) => state.data === null && SHIFT_AGAIN_MS,
  })
  const dayEnd = useQuery({
    queryKey: dayEndLockKey(branchId, terminalId),
    queryFn: () => checkDayEndLock(branchId!, terminalId ?? null),
    enabled: Boolean(branchId),
    refetchInterval: LOCK_EVERY_MS,
  })
  const open = cashSession.data
  useEffect(() => {
    if (open) till.change('shift', { cashSessionId: open.id, openingFloat: open.opening_balance })
  }, [till, open])
  return { isSessionKnown: !cashSession.isPending, lock: dayEnd.data }
}
