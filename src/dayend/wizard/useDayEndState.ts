import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useOnline } from '@/core/connectivity/useOnline'
import { isWithoutLine } from '@/device/queue/uploadErrors'
import { readTerminalSession } from '@/device/terminalSession'
import type { TradingDate } from '@/shared/tradingDay'
import { type DayEndState, readDayEnd } from '../closeDay'
import { keepShiftClosures } from '../syncShiftClosures'
import { readDayOnDevice } from './dayOnDevice'

/** Tables are paid and drawers counted while somebody stands here and waits for it. */
const REFRESH_MS = 15_000

/** A line that is only slow has answered by then. */
const PATIENCE_MS = 4000

interface Day {
  branchId: string
  tradingDate: TradingDate | null
  coveredDates: TradingDate[] | null
}

/**
 * The day as it stands now: from the backend, or without a line from this till (`isOnDevice`). `error` with a `state` says that it
 * couldn't be read again.
 */
export function useDayEndState({ branchId, tradingDate, coveredDates }: Day) {
  const online = useOnline()
  const key = ['day_end_closures', branchId, tradingDate, coveredDates]
  const ofSameDay = (last?: DayEndState) =>
    !tradingDate || last?.tradingDate === tradingDate ? last : undefined
  const backend = useQuery({
    queryKey: [...key, 'wizard'],
    queryFn: async () => {
      const state = await readDayEnd(branchId, tradingDate, coveredDates, true)
      if (isOwnTill(branchId)) await keepShiftClosures(state.drawers).catch(console.warn)
      return state
    },
    refetchInterval: REFRESH_MS,
    placeholderData: ofSameDay,
  })
  const { data, error, dataUpdatedAt, refetch } = backend
  const isSilent = usePassed(PATIENCE_MS, !data && !error)
  const isOnDevice = isOwnTill(branchId) && (!online || isSilent || (error !== null && isWithoutLine(error)))
  const device = useQuery({
    queryKey: [...key, 'on device'],
    queryFn: () => readDayOnDevice(branchId, tradingDate, coveredDates),
    enabled: isOnDevice,
    refetchInterval: REFRESH_MS,
    placeholderData: ofSameDay,
    networkMode: 'always',
  })
  return {
    state: isOnDevice && !data?.closed ? (device.data ?? data) : data,
    error: error ?? device.error,
    isOnDevice,
    readAt: dataUpdatedAt,
    refresh: () => Promise.all([refetch(), isOnDevice && device.refetch()]),
  }
}

/** The office keeps no sales. */
const isOwnTill = (branchId: string): boolean => readTerminalSession()?.branch_id === branchId

/** Whether something has gone on for longer than this. */
function usePassed(limitMs: number, goesOn: boolean): boolean {
  const [isPassed, setPassed] = useState(false)
  useEffect(() => {
    if (!goesOn) return setPassed(false)
    const timer = setTimeout(() => setPassed(true), limitMs)
    return () => clearTimeout(timer)
  }, [goesOn, limitMs])
  return isPassed && goesOn
}
