import { useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'

/**
 * The rows to print, while the browser prints. Its own menu asks too, and then there is no time to read any: it gets
 * what the page has.
 */
export function usePrinting<Row>(onPage: readonly Row[]) {
  const [printed, setPrinted] = useState<readonly Row[]>()
  const begin = useEffectEvent(() => {
    // The browser draws the paper as soon as this returns.
    if (!printed) flushSync(() => setPrinted(onPage))
  })
  useEffect(() => {
    const end = () => setPrinted(undefined)
    window.addEventListener('beforeprint', begin)
    window.addEventListener('afterprint', end)
    return () => {
      window.removeEventListener('beforeprint', begin)
      window.removeEventListener('afterprint', end)
    }
  }, [])

  function print(rows: readonly Row[]) {
    flushSync(() => setPrinted(rows))
    window.print()
  }
  return { printed, print }
}
