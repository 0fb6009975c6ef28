import { forceRefreshClosures } from '@/dayend/refreshClosures'
import { getNewestClosure } from '@/device/history/closureCache'
import { storedJson } from '@/shared/stored'
import { withTimeout } from '@/shared/withTimeout'
import type { Shift } from '@/terminal/cashup/drawer'
import type { Till } from '../till/till'
import type { Compared } from './count'

/** The count that ended this till's last shift. Its drawer holds the same until somebody puts the next float into it. */
export interface LastCount {
  shift: Shift
  cash: Compared
  countedAt: string
  /** Who counted has said what comes next. Until then a till that lost its power asks again. */
  isAnswered: boolean
}

const countKey = (till: Till) => `tillora.lastCount.${till.read().place.session?.terminal_id}`

export const readLastCount = (till: Till) => storedJson<LastCount | null>(countKey(till), null)

const REFRESH_LIMIT_MS = 4000

/** The last count, unless a day end has banked it. One that was reopened gives it back. */
export async function findLastCount(till: Till): Promise<LastCount | null> {
  const last = readLastCount(till)
  if (!last) return null
  const { branchId } = last.shift
  if (navigator.onLine) await withTimeout(forceRefreshClosures(branchId), REFRESH_LIMIT_MS).catch(() => {})
  const closure = await getNewestClosure(
    branchId,
    ({ closed_at }) => Date.parse(closed_at ?? '') > Date.parse(last.countedAt),
  )
  return closure ? null : last
}

export function noteLastCount(till: Till, count: LastCount): void {
  try {
    localStorage.setItem(countKey(till), JSON.stringify(count))
  } catch {
    // The drawer can then be counted again only for as long as the question is on the screen.
  }
}

export function answerLastCount(till: Till): void {
  const count = readLastCount(till)
  if (count) noteLastCount(till, { ...count, isAnswered: true })
}
