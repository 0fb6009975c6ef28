import { readDayEnd } from '@/dayend/closeDay'
import { storedJson } from '@/shared/stored'
import type { TradingDate } from '@/shared/tradingDay'
import { notify } from '@/ui/layers/toast'
import { leaveTill } from '../till/gates/leaveTill'
import type { Till } from '../till/till'
import { combinedDays, forgetCombinedDays } from './combinedDays'
import { auditDayEnd } from './dayEndAudit'

const PAUSE_MS = 5 * 60_000
const LOOK_EVERY_MS = 30_000
/** Long enough for the message to be read. */
const LEAVE_AFTER_MS = 600

/** Somebody at this till has begun to close the day. Kept over a restart, until it is closed or a shift opened. */
interface BegunDayEnd {
  tradingDate: TradingDate | null
  pausedUntil: number
}

const begunKey = (till: Till) => `tillora.dayEndBegun.${till.read().place.session?.terminal_id}`

const readBegun = (till: Till) => storedJson<BegunDayEnd | null>(begunKey(till), null)

function note(till: Till, begun: BegunDayEnd | null): void {
  try {
    if (begun) localStorage.setItem(begunKey(till), JSON.stringify(begun))
    else localStorage.removeItem(begunKey(till))
  } catch {
    // The till then doesn't come back to it by itself.
  }
}

export function beginDayEnd(till: Till, tradingDate: TradingDate | null = null): void {
  note(till, { tradingDate, pausedUntil: 0 })
  void till.ask('dayEnd', { tradingDate, coveredDates: combinedDays(till) })
}

export function pauseDayEnd(till: Till): void {
  const begun = readBegun(till)
  if (begun) note(till, { ...begun, pausedUntil: Date.now() + PAUSE_MS })
  till.close('dayEnd')
  notify.info('Day-End paused for 5 minutes')
}

export async function finishDayEnd(till: Till): Promise<void> {
  note(till, null)
  forgetCombinedDays(till)
  auditDayEnd(till, 'completed', { notes: 'Day-End wizard finished — closure recorded' })
  till.close('dayEnd')
  notify.success('Day-End complete — returning to terminal sign-in')
  await new Promise((resolve) => setTimeout(resolve, LEAVE_AFTER_MS))
  await leaveTill(till)
}

/** Leads back to a day end that was begun here and left, by whoever closes up or by a power cut. */
export function resumeDayEnd(till: Till): () => void {
  const look = async () => {
    const begun = readBegun(till)
    if (!begun) return
    if (till.read().shift.cashSessionId) return note(till, null)
    if (Date.now() < begun.pausedUntil || !isFree(till)) return
    const branchId = till.read().place.session?.branch_id
    const state =
      branchId && navigator.onLine ? await readDayEnd(branchId, begun.tradingDate).catch(() => null) : null
    if (state?.closed) return note(till, null)
    if (!isFree(till)) return
    notify.info('Resuming Day-End — reconciliation is still pending')
    void till.ask('dayEnd', {
      tradingDate: begun.tradingDate,
      coveredDates: combinedDays(till),
      isResumed: true,
    })
  }
  void look()
  const timer = setInterval(look, LOOK_EVERY_MS)
  return () => clearInterval(timer)
}

/** The moment between two customers, in which the till may ask for something by itself. */
export const isFree = (till: Till): boolean =>
  till.cart.readCart().lines.length === 0 && Object.values(till.read().dialogs).every((dialog) => !dialog)
