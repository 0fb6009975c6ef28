import { useEffect } from 'react'
import { preloadPage } from '@/core/routes/routes'

/** A moved mouse too: where the browser has filled in the password, nothing is typed. */
const SIGNS_OF_SOMEBODY = ['pointermove', 'pointerdown', 'keydown', 'input']

/** Loads the page behind the sign-in once somebody is there, so that it has arrived when the password stands. */
export function useNextPage(path: string): void {
  useEffect(() => {
    const listening = new AbortController()
    const load = () => {
      listening.abort()
      // Whoever gets there without it loads it then.
      preloadPage(path.split(/[?#]/)[0]!).catch(() => {})
    }
    for (const sign of SIGNS_OF_SOMEBODY) addEventListener(sign, load, { signal: listening.signal })
    return () => listening.abort()
  }, [path])
}
