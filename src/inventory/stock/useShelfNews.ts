import { useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect, useRef, useState } from 'react'
import { followStock, type ShelfNews } from './stockNews'

const NONE: ShelfNews = new Map()

/** Changed figures appear in their rows at once. The list finds its order again now and then, for each time it moves. */
const ORDER_AGAIN_AFTER_MS = 60_000
const LOOK_EVERY_MS = 1000

/** A row that moves takes the focus from its field, and with it half a number would be written. */
const isTyping = () => Boolean(document.activeElement?.matches('[role="grid"] input'))

/** What has changed on the shelves since the list was read. */
export function useShelfNews(branchId: string | undefined) {
  const client = useQueryClient()
  const [news, setNews] = useState(NONE)
  const latest = useRef(news)
  latest.current = news
  const tell = useCallback((rows: ShelfNews) => setNews((before) => new Map([...before, ...rows])), [])

  useEffect(() => {
    let dueAt = Number.POSITIVE_INFINITY
    const stop = followStock(branchId, {
      onChanged(rows) {
        tell(rows)
        dueAt = Math.min(dueAt, Date.now() + ORDER_AGAIN_AFTER_MS)
      },
      onUnknown() {
        dueAt = 0
      },
    })
    async function readAgain() {
      dueAt = Number.POSITIVE_INFINITY
      const before = latest.current
      await Promise.all(
        ['stock_list', 'missing_stock'].map((key) => client.invalidateQueries({ queryKey: [key] })),
      )
      // What the list has read is newer than what was told before.
      setNews((now) => new Map([...now].filter(([id, row]) => before.get(id) !== row)))
    }
    const timer = setInterval(() => {
      if (Date.now() >= dueAt && !isTyping()) void readAgain()
    }, LOOK_EVERY_MS)
    return () => {
      stop()
      clearInterval(timer)
      setNews(NONE)
    }
  }, [branchId, client, tell])
  return { news, tell }
}
