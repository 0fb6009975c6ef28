import { useEffect, useState } from 'react'

interface Answer<Data> {
  data?: Data
  error?: unknown
  isLoading: boolean
}

/** Reads once, and again on request. Guests load this page alone, so it goes without the application's cache. */
export function useAnswer<Data>(read: () => Promise<Data>): Answer<Data> & { retry: () => void } {
  const [answer, setAnswer] = useState<Answer<Data>>({ isLoading: true })
  const [attempt, setAttempt] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the same is read for as long as the page is open
  useEffect(() => {
    let isWanted = true
    const settle = (settled: Omit<Answer<Data>, 'isLoading'>) => {
      if (isWanted) setAnswer({ ...settled, isLoading: false })
    }
    setAnswer({ isLoading: true })
    read().then(
      (data) => settle({ data }),
      (error: unknown) => settle({ error }),
    )
    return () => {
      isWanted = false
    }
  }, [attempt])

  return { ...answer, retry: () => setAttempt((before) => before + 1) }
}
