import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { usePrinting } from '@/ui/usePrinting'

/** The rows on paper. The browser's own menu prints what the page has: it leaves no time to read the rest. */
export function usePrintedRows<Row>(onPage: readonly Row[]) {
  const printing = usePrinting()
  const [read, setRead] = useState<readonly Row[]>()
  useEffect(() => (printing ? () => setRead(undefined) : undefined), [printing])

  function print(rows: readonly Row[]) {
    flushSync(() => setRead(rows))
    window.print()
  }
  return { printed: printing ? (read ?? onPage) : undefined, print }
}
