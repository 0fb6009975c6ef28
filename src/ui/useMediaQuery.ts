import { useCallback, useSyncExternalStore } from 'react'

/** Below this width a page is one column and lists show their main columns only. */
export const PHONE = '(max-width: 639px)'

/** Beside the menu a list has room for some six columns. */
export const TABLET = '(min-width: 640px) and (max-width: 1279px)'

/** What is hit with a finger. */
export const TOUCH = '(pointer: coarse)'

/** Small terminals have 600 lines. */
export const LOW = '(height < 40rem)'

export function useMediaQuery(query: string): boolean {
  const subscribe = useCallback(
    (onChange: () => void) => {
      const list = window.matchMedia(query)
      list.addEventListener('change', onChange)
      return () => list.removeEventListener('change', onChange)
    },
    [query],
  )
  return useSyncExternalStore(subscribe, () => window.matchMedia(query).matches)
}
