import { useState } from 'react'
import { storedJson } from '@/shared/stored'
import type { TradingDate } from '@/shared/tradingDay'
import { newDayEndClosureId } from '../offlineCashUp'

/** What somebody has entered on the way to a day end. */
export interface DayEndDraft {
  /** Of the day end that comes of it, however often it is sent. */
  id: string
  begunAt: number
  /** None until it is confirmed: midnight must not change it then. */
  tradingDate: TradingDate | null
  /** How many steps are done, from the first on. */
  done: number
  step: number
  /** All cash is counted here once more, whatever the tills have counted. */
  isRecounting?: boolean
  /** Notes and coins by their value, as they are counted here. */
  coins: Record<number, number>
  float: number | null
  /** Null until somebody corrects what the tills have counted. */
  cardTotal: number | null
  notes: string
  clockOutStaff: boolean
}

/** Nobody takes up yesterday's count where he left it. */
const LIFE_MS = 12 * 60 * 60 * 1000

const draftKey = (branchId: string) => `tillora.dayEndDraft.${branchId}`

export const newDraft = (tradingDate: TradingDate | null): DayEndDraft => ({
  id: newDayEndClosureId(),
  begunAt: Date.now(),
  tradingDate,
  done: 0,
  step: 0,
  coins: {},
  float: null,
  cardTotal: null,
  notes: '',
  clockOutStaff: false,
})

function readDraft(branchId: string, wanted: TradingDate | null): DayEndDraft {
  const draft = storedJson<DayEndDraft | null>(draftKey(branchId), null)
  const isUsable = draft && Date.now() - draft.begunAt < LIFE_MS && (!wanted || draft.tradingDate === wanted)
  return isUsable ? draft : newDraft(wanted)
}

function keepDraft(branchId: string, draft: DayEndDraft | null): void {
  try {
    if (draft) localStorage.setItem(draftKey(branchId), JSON.stringify(draft))
    else localStorage.removeItem(draftKey(branchId))
  } catch (error) {
    console.warn('[day end] what was entered is on the screen only:', error)
  }
}

/** A reload in the middle of a day end must not cost a count. */
export function useDayEndDraft(branchId: string, wanted: TradingDate | null) {
  const [draft, setDraft] = useState(() => readDraft(branchId, wanted))

  function change(changes: Partial<DayEndDraft>) {
    const changed = { ...draft, ...changes }
    setDraft(changed)
    keepDraft(branchId, changed)
  }

  function begin(tradingDate: TradingDate | null) {
    setDraft(newDraft(tradingDate))
    keepDraft(branchId, null)
  }

  return { draft, change, begin }
}
