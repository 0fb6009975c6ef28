import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useMemo, useRef, useState } from 'react'
import { dateTime } from '@/shared/officeText'
import { noteSheetPrinted, sheetPrintedQuery } from './sheets'
import type { Stocktake } from './stocktakes'
import { useQuestion } from './useQuestion'
import { type Moment, WhenCounted } from './WhenCounted'

/** When what is typed was counted. It is asked once, and only where a sheet was printed or photographed. */
export function useMoment(stocktake: Stocktake) {
  const client = useQueryClient()
  const { id, started_at } = stocktake
  const printed = useMemo(() => sheetPrintedQuery(id), [id])
  useQuery(printed)
  const [moment, setMoment] = useState<Moment>()
  const known = useRef<{ moment: Moment } | null>(null)
  const { asked, ask } = useQuestion<{ onPaper: boolean; proposed?: string }, Moment | null>()

  const settle = useCallback((next: Moment) => {
    known.current = { moment: next }
    setMoment(next)
  }, [])
  const ofTyped = useCallback(async () => {
    if (known.current) return known.current.moment
    if (!client.getQueryData<boolean>(printed.queryKey)) return undefined
    const answer = await ask({ onPaper: false })
    if (answer !== null) settle(answer)
    return answer
  }, [ask, client, printed, settle])
  const ofPaper = useCallback(
    async (proposed: string) => {
      if (known.current?.moment) return known.current.moment
      const answer = await ask({ onPaper: true, proposed })
      if (answer) settle(answer)
      return answer ?? null
    },
    [ask, settle],
  )
  async function notePrinted(userId: string) {
    client.setQueryData(printed.queryKey, true)
    await noteSheetPrinted(stocktake, userId).catch((error) =>
      console.warn('[stocktake] other devices will not ask when its sheet was counted', error),
    )
  }
  return {
    moment,
    text: moment ? dateTime(moment) : '',
    forget: () => settle(undefined),
    ofTyped,
    ofPaper,
    notePrinted,
    dialog: asked && <WhenCounted {...asked.about} startedAt={started_at} onAnswer={asked.answer} />,
  }
}
