import { queryClient } from '@/core/routes/queryClient'
import { isDayEndPending, readDayEnd } from '@/dayend/closeDay'
import { openCashDrawer } from '@/printing/drawer/openCashDrawer'
import type { Shift } from '@/terminal/cashup/drawer'
import { notify } from '@/ui/layers/toast'
import { leaveTill } from '../till/gates/leaveTill'
import { putCartAside } from '../till/selling/holdCart'
import type { Till } from '../till/till'
import { auditAtTill } from '../till/tillAudit'
import { forgetCountUntil } from './countDraft'
import { beginDayEnd, isFree } from './dayEnd'
import { auditDayEnd } from './dayEndAudit'
import { drawerQuery } from './drawerQuery'
import { answerLastCount, findLastCount, readLastCount } from './lastCount'
import { finishLastCount } from './saveCount'
import { shiftAtTill } from './shiftAtTill'

/** Counts the drawer. `closesShift` leaves the till afterwards without asking what comes next. */
export async function startCashUp(till: Till, { closesShift = false } = {}): Promise<void> {
  const shift = await shiftAtTill(till)
  if (!shift) return sayWhatIsMissing(till)
  const last = readLastCount(till)
  if (last) await forgetCountUntil(shift, last.countedAt).catch(() => {})
  await countDrawer(till, shift, closesShift)
}

export async function countDrawer(till: Till, shift: Shift, closesShift = false): Promise<void> {
  if (!(await putCartAside(till, 'Cash-up'))) return
  void queryClient.prefetchQuery(drawerQuery(shift))
  openDrawer(till, 'cash_up')
  void till.ask('cashUp', { shift, closesShift })
}

function openDrawer(till: Till, context: string): void {
  openCashDrawer().catch((error) => console.warn('[cash-up] drawer not opened:', error))
  auditAtTill(till, { actionType: 'till_opened', context, override: { method: 'permission' } })
}

/** No shift is open here: the day is closed, or waits to be, or nobody has begun. */
async function sayWhatIsMissing(till: Till): Promise<void> {
  const branchId = till.read().place.session?.branch_id
  const state = branchId && navigator.onLine ? await readDayEnd(branchId).catch(() => null) : null
  const last = state?.closed ? null : await findLastCount(till)
  if (state?.closed) {
    auditDayEnd(till, 'blocked_duplicate', {
      notes: 'Day-end already completed for trading date',
      tradingDate: state.tradingDate,
      metadata: { trading_date: state.tradingDate },
    })
    notify.error('Day-End already completed for today — cannot start a new shift cash-up.')
  } else if (last) {
    void till.ask('cashUpDone', last)
  } else if (state && isDayEndPending(state)) {
    auditDayEnd(till, 'reopened', { notes: 'Resumed Day-End from pending reconciliation' })
    notify.info('Resuming Day-End — cash count already submitted today')
    openDrawer(till, 'day_end_resume')
    beginDayEnd(till)
  } else {
    notify.info('No shift is open at this till, so there is nothing to count.')
  }
}

/** A power cut takes the question off the screen, and with it the only way to correct a miscount. */
export function resumeCount(till: Till): () => void {
  const look = async () => {
    const last = await findLastCount(till)
    if (!last || last.isAnswered || (await shiftAtTill(till)) || !isFree(till)) return
    void till.ask('cashUpDone', last)
  }
  look().catch((error) => console.warn('[cash-up] the last count was not found:', error))
  return () => {}
}

/** The next one signs in and counts his own float. */
export async function openNewShift(till: Till): Promise<void> {
  await finishLastCount(till)
  till.close('cashUpDone')
  answerLastCount(till)
  notify.success('Shift closed. Sign in to open a new shift.')
  await leaveTill(till)
}

/** The back office leads here to close a shift, and only once: a reload must not count the drawer again. */
export function closeShiftByAddress(till: Till): () => void {
  const address = new URL(window.location.href)
  if (address.searchParams.get('action') === 'close-shift' && till.read().place.session?.branch_id) {
    address.searchParams.delete('action')
    till.goTo(address.pathname + address.search, { replace: true })
    void startCashUp(till, { closesShift: true })
  }
  return () => {}
}
