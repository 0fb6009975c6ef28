import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { useIsOccupied, useTill, useTillState } from '../useTill'
import { cashSessionKey, checkCashSession } from './cashSession'
import { checkDayEndLock, type DayEndLock, dayEndLockKey } from './lockedAfterDayEnd'

const LOCK_EVERY_MS = 60_000
const SHIFT_AGAIN_MS = 5_000

/** Whether a shift is open at this till, and whether a day end has closed it. */
export function useOpenShift() {
  const till = useTill()
  const queryClient = useQueryClient()
  const { branch_id: branchId, terminal_id: terminalId } = useTillState(({ place }) => place.session) ?? {}
  const lockKey = dayEndLockKey(branchId, terminalId)
  const dayEnd = useQuery({
    queryKey: lockKey,
    async queryFn() {
      const lock = await checkDayEndLock(branchId!, terminalId ?? null)
      const isFirst = queryClient.getQueryData<DayEndLock>(lockKey) === undefined
      // A day end that was taken back gives the shift back: known later, a float would be asked for first.
      if (!lock.locked && !isFirst) {
        await queryClient.refetchQueries({ queryKey: cashSessionKey(branchId, terminalId) })
      }
      return lock
    },
    enabled: Boolean(branchId),
    refetchInterval: LOCK_EVERY_MS,
  })
  const isLocked = dayEnd.data?.locked === true
  const cashSession = useQuery({
    queryKey: cashSessionKey(branchId, terminalId),
    queryFn: () => checkCashSession(branchId!, terminalId!),
    enabled: Boolean(branchId && terminalId),
    // A backend that was too slow to answer may know of a shift all the same.
    refetchInterval: ({ state }) => state.data === null && SHIFT_AGAIN_MS,
  })
  const open = cashSession.data
  const lastFound = useRef<string>(null)
  const isOccupied = useIsOccupied(open === null)
  useEffect(() => {
    // The day end has closed the shift. What is open once the lock is gone, the check says.
    if (isLocked) till.change('shift', { cashSessionId: null })
  }, [till, isLocked])
  useEffect(() => {
    if (!open || isLocked) return
    lastFound.current = open.id
    till.change('shift', {
      cashSessionId: open.id,
      openingFloat: open.opening_balance,
      openedAt: open.opened_at,
      tradingDate: open.trading_date ?? null,
    })
  }, [till, open, isLocked])
  useEffect(() => {
    // One that was opened here a moment ago has yet to be found.
    const isClosed = open === null && till.read().shift.cashSessionId === lastFound.current
    if (isClosed && !isOccupied) till.change('shift', { cashSessionId: null })
  }, [till, open, isOccupied])
  // One that was found is the till's in a moment. To ask for a float meanwhile would tear down what the cashier types in.
  const isShiftMissing = !cashSession.isPending && (!open || isLocked)
  return { isShiftMissing, lock: dayEnd.data }
}
