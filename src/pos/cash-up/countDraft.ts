import { useEffect, useState } from 'react'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import type { Shift } from '@/terminal/cashup/drawer'
import { type CountEntry, NOTHING_COUNTED } from './count'

interface CountDraft extends CountEntry {
  id: string
  kind: 'cash_count'
  changedAt: string
}

const draftId = ({ terminalId }: Shift) => `cash-count-${terminalId}`

/**
 * The count that was begun of this shift. A shift that was opened without a line gets another id later, so the time says
 * which one it belongs to.
 */
async function readCountDraft(shift: Shift): Promise<CountEntry> {
  const draft = await offlineStorage.get<CountDraft>(STORES.TILL_NOTES, draftId(shift))
  if (!draft || Date.parse(draft.changedAt) < Date.parse(shift.openedAt)) return NOTHING_COUNTED
  const { coins, tenders, notes } = draft
  return { coins, tenders, notes }
}

function keepCountDraft(shift: Shift, entry: CountEntry): void {
  const draft: CountDraft = {
    ...entry,
    id: draftId(shift),
    kind: 'cash_count',
    changedAt: backendNow().toISOString(),
  }
  offlineStorage
    .set(STORES.TILL_NOTES, draft)
    .catch((error) => console.warn('[cash-up] the count is on the screen only:', error))
}

/** A shift that was counted goes on where its day end is stopped, and its drawer holds something else by then. */
export async function forgetCountUntil(shift: Shift, submittedAt: string): Promise<void> {
  await offlineStorage.update<CountDraft>(STORES.TILL_NOTES, [draftId(shift)], (draft) =>
    draft && Date.parse(draft.changedAt) <= Date.parse(submittedAt) ? null : undefined,
  )
}

/** Null for the moment in which the device looks for a count that was begun. */
export function useCountDraft(shift: Shift) {
  const [entry, setEntry] = useState<CountEntry | null>(null)
  useEffect(() => {
    let isWanted = true
    readCountDraft(shift)
      .catch(() => NOTHING_COUNTED)
      .then((draft) => isWanted && setEntry(draft))
    return () => {
      isWanted = false
    }
  }, [shift])
  const change = (changes: Partial<CountEntry>) => {
    if (!entry) return
    const changed = { ...entry, ...changes }
    setEntry(changed)
    keepCountDraft(shift, changed)
  }
  return [entry, change] as const
}
