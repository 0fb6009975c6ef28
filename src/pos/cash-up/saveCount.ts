import { queryClient } from '@/core/routes/queryClient'
import type { TenderBucket } from '@/shared/tenders'
import { withTimeout } from '@/shared/withTimeout'
import { attend, isRegisteredTerminal, ON_SHIFT } from '@/terminal/attendance/staffClock'
import { type Drawer, readDrawer } from '@/terminal/cashup/drawer'
import { makeZRead } from '@/terminal/cashup/zRead'
import { cashSessionKey } from '../till/gates/cashSession'
import { dayEndLockKey } from '../till/gates/lockedAfterDayEnd'
import type { Till } from '../till/till'
import { type CountEntry, type CountResult, compareCount, denominationsOf } from './count'
import { auditDayEnd } from './dayEndAudit'
import { noteLastCount } from './lastCount'
import { printZRead } from './printZRead'
import { readShiftReport } from './shiftReport'
import { staffAtTill } from './staffAtTill'

type SavedCount = { result: CountResult } | { changed: Drawer }

/** What follows the last count of a till: the Z-read is printed, or left to the print queue, and the counter clocked out. */
const lastSteps = new WeakMap<Till, Promise<unknown>>()

/** Whoever closes his shift wants to go home. */
const LAST_STEPS_LIMIT_MS = 4000

/** For whoever leaves the till: signed out, the terminal can read no design of the slip and reach no queue. */
export async function finishLastCount(till: Till): Promise<void> {
  await withTimeout(lastSteps.get(till) ?? Promise.resolve(), LAST_STEPS_LIMIT_MS).catch(() => {})
}

/**
 * Keeps the count with the shift's Z-read and closes the shift. Answers the drawer instead where it should hold something
 * else than `shown` by now: whoever counts decides by the difference that he sees. Throws when the device can't keep it.
 */
export async function saveCount(
  till: Till,
  shown: Drawer,
  entry: CountEntry,
  mode: string,
): Promise<SavedCount> {
  const drawer = await readDrawer(shown.shift)
  const tenders = Object.keys(drawer.expected) as TenderBucket[]
  if (tenders.some((tender) => drawer.expected[tender] !== shown.expected[tender])) return { changed: drawer }
  const result = compareCount(drawer, entry)
  const { cash, card } = result.tenders
  const staff = staffAtTill(till)
  const { session } = till.read().place
  await makeZRead(
    drawer,
    {
      denominations: denominationsOf(entry.coins),
      cash: cash.counted,
      card: card.counted,
      notes: entry.notes.trim() || null,
    },
    {
      tenantId: session?.customer_id ?? null,
      terminalLabel: session?.terminal_code ?? null,
      staffId: staff.id,
      staffName: staff.name,
    },
  )
  const { shift, countedAt } = drawer
  noteLastCount(till, { shift, cash, countedAt, isAnswered: mode === 'close_shift' })
  endShift(till)
  auditDayEnd(till, 'cash_count_submitted', {
    notes: `${mode === 'close_shift' ? 'Shift closed. ' : ''}Variance R${cash.variance.toFixed(2)}`,
    tradingDate: drawer.tradingDate,
    cashSessionId: drawer.shift.id,
    metadata: { counted: cash.counted, expected: cash.expected, variance: cash.variance, mode },
  })
  const printing = printCount(till, drawer, entry, result, staff.name)
  lastSteps.set(till, Promise.all([printing, clockOut(till)]))
  return { result }
}

/** Nobody may sell in a shift whose drawer has been counted. */
function endShift(till: Till): void {
  const { branch_id: branchId, terminal_id: terminalId } = till.read().place.session ?? {}
  till.change('shift', {
    cashSessionId: null,
    openedAt: null,
    tradingDate: null,
    shiftOpenedFromLock: 0,
  })
  queryClient.setQueryData(cashSessionKey(branchId, terminalId), null)
  void queryClient.invalidateQueries({ queryKey: dayEndLockKey(branchId, terminalId) })
}

async function printCount(
  till: Till,
  drawer: Drawer,
  entry: CountEntry,
  result: CountResult,
  staffName: string | null,
): Promise<void> {
  try {
    await printZRead(till, { report: await readShiftReport(drawer), entry, result, staffName })
  } catch (error) {
    console.warn('[cash-up] the Z-report could not be put together:', error)
  }
}

/** Whoever has counted his last drawer goes home. A clock that doesn't answer keeps nobody. */
async function clockOut(till: Till): Promise<void> {
  const code = till.read().staff.activeWaiter?.waiter_code
  if (!code || !isRegisteredTerminal() || !navigator.onLine) return
  try {
    const { onShift } = await attend({ code, direction: 'out', unlessAtOtherTill: true })
    queryClient.setQueryData(ON_SHIFT, onShift)
  } catch (error) {
    console.warn('[cash-up] auto clock-out failed:', error)
  }
}
