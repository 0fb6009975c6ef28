/*
 * Closes the day for the wizard and keeps what the screen shows of it: whether a close is running,
 * the id of the closure, and why the backend refused. One run checks who closes and whether the
 * branch is the right one, sends the day end, ends a historical capture of that day, and marks the
 * day closed in the query cache before the queries are read again. After a failure the day is read
 * anew, so that the next try starts from current figures.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { ServerFunctionError } from '@/core/serverFunctions'
import { endHDCSession, getActiveHDCSession } from '@/device/historicalDayCapture'
import { lastStaffId } from '@/device/lastStaff'
import { day, money } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'
import { notify } from '@/ui/layers/toast'
import { closeDay, type DayEndState } from '../closeDay'
import type { DayEndDraft } from './dayEndDraft'
import { closingNotes, dayTotals, isCountedHere } from './dayEndFigures'
import { openElsewhere } from './wrongBranch'

interface Closing {
  branchId: string
  tenantId: string | null
  staffId?: string | null
  coveredDates: TradingDate[] | null
  refresh: () => Promise<unknown>
  /** The day end stands on the backend. */
  onClosed: (tradingDate: TradingDate) => void
}

/** Why the day wasn't closed. */
export interface Refusal {
  title: string
  text: string
}

interface DayToClose {
  state: DayEndState
  draft: DayEndDraft
  closesBranch: boolean
}

export function useCloseDay({ branchId, tenantId, staffId, coveredDates, refresh, onClosed }: Closing) {
  const queryClient = useQueryClient()
  const [isClosing, setIsClosing] = useState(false)
  // Two taps can come before the screen has been drawn again.
  const hasBegun = useRef(false)
  const [closedId, setClosedId] = useState<string | null>(null)
  const [refusal, setRefusal] = useState<Refusal | null>(null)

  async function close({ state, draft, closesBranch }: DayToClose) {
    // Without a staff id from the caller, the last one known on this device for the branch is
    // taken.
    const closedBy = staffId ?? lastStaffId(branchId)
    if (!closedBy) return notify.error('Staff PIN required before closing the day')
    // Checked after the staff id, so that a try without one doesn't leave the flag set.
    if (hasBegun.current) return
    hasBegun.current = true
    setIsClosing(true)
    setRefusal(null)
    const { float, expected, counted } = dayTotals(state, draft)
    try {
      // Asked before anything is sent. This early return still runs through `finally`, so the user
      // can switch branch and try again.
      const elsewhere = await openElsewhere(state, branchId, tenantId)
      if (elsewhere) return notify.error('Wrong branch selected.', { description: elsewhere, duration: 8000 })
      // `count` is sent only if the cash was counted in the wizard; null leaves the tills' own
      // counts standing. The id comes from the draft, so a second try sends the same one.
      const closure = await closeDay({
        id: draft.id,
        branchId,
        tenantId,
        state,
        closedBy,
        coveredDates,
        count: isCountedHere(state, draft) ? { float, expected, counted } : null,
        cardCounted: draft.cardTotal,
        notes: closingNotes(state, draft, closesBranch),
        clockOutStaff: draft.clockOutStaff,
      })
      await endCapture(state.tradingDate)
      // Without a closure in return there is no success message and `onClosed` isn't called, but
      // the queries are still read again.
      if (closure) {
        setClosedId(closure.id)
        notify.success(`Day closed for ${day(state.tradingDate)}!`)
        // The line may go before the day is read again, and nobody must take it for open then.
        queryClient.setQueriesData<DayEndState>(
          {
            queryKey: ['day_end_closures', branchId],
            // The key above matches by its beginning and so finds other queries of the branch too.
            // Only those ending in 'wizard' are taken to hold a `DayEndState`.
            predicate: ({ queryKey }) => queryKey.at(-1) === 'wizard',
          },
          (known) =>
            known?.tradingDate === closure.trading_date
              ? { ...known, closed: { ...closure, closed_by_name: null } }
              : known,
        )
        onClosed(state.tradingDate)
      }
      await Promise.all(
        [['day_end_closures'], ['pending-day-end', branchId], ['last-day-end-closure', branchId]].map(
          (queryKey) => queryClient.invalidateQueries({ queryKey }),
        ),
      )
    } catch (error) {
      // What stands in the way is on the screen as soon as the day has been read again.
      if (error instanceof ServerFunctionError && error.reply.code) setRefusal(refusalOf(error, state))
      else notify.error(error)
      await refresh()
    } finally {
      // Runs after success, refusal and early return alike; if the flag stayed set, each later
      // press would be ignored until the screen is mounted anew.
      hasBegun.current = false
      setIsClosing(false)
    }
  }

  return { close, isClosing, closedId, refusal }
}

/**
 * A reply with figures means that the day has moved on since it was shown. The text then names
 * only what differs, such as "Sales: 41, now 42.", with the sales as a plain number and the rest
 * as money. Any other refusal shows the backend's own message.
 */
function refusalOf({ message, reply }: ServerFunctionError, { figures: seen }: DayEndState): Refusal {
  const { figures } = reply as { figures?: DayEndState['figures'] }
  if (!figures) return { title: 'The day was not closed', text: message }
  const changes = [
    ['Total revenue', seen.sales.total, figures.sales.total],
    ['Sales', seen.sales.sales_count, figures.sales.sales_count],
    ['Counted cash', seen.cash.counted, figures.cash.counted],
  ] as const
  const changed = changes
    .filter(([, before, now]) => before !== now)
    .map(([name, before, now]) =>
      name === 'Sales' ? `${name}: ${before}, now ${now}.` : `${name}: ${money(before)}, now ${money(now)}.`,
    )
  return {
    title: 'The figures have changed, so nothing was closed yet',
    text: `${changed.join(' ')} If that is right, press Close Day again.`,
  }
}

/** Sales for a day that is closed would all be late. */
async function endCapture(tradingDate: TradingDate): Promise<void> {
  // A capture for another date goes on, since its day isn't the one being closed.
  if (getActiveHDCSession()?.effective_trading_date !== tradingDate) return
  // Only logged, because `close` awaits this after `closeDay` has returned: an error passed on
  // would land in its `catch` and be shown as a day that failed to close.
  await endHDCSession('manual').catch((error) => console.warn('[day end] capture not ended', error))
  notify.info('Historical Day Capture ended — branch day-end closed.')
}
