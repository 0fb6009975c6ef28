import { useLayoutEffect } from 'react'

/**
 * Gives every control the size of a till for as long as the calling screen is shown. It is set on the page's
 * root, because menus and dialogs are drawn outside the screen that opens them.
 */
export function useTillDensity(): void {
  useLayoutEffect(() => {
    const root = document.documentElement
    const before = root.dataset.density
    root.dataset.density = 'till'
    return () => {
      if (before) root.dataset.density = before
      else delete root.dataset.density
    }
  }, [])
}
