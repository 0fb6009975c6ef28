import { type MouseEvent, useLayoutEffect, useRef } from 'react'

/**
 * Shows a text that its cell cuts off in full under the mouse. Only the cell that is pointed at gets a `title`:
 * with one in each, the browser styles all cells again whenever a flick fills the rows anew.
 */
export function useCutTexts(): (event: MouseEvent) => void {
  const titled = useRef<HTMLElement>(undefined)
  // The element may hold another row's text by now.
  useLayoutEffect(() => titled.current?.removeAttribute('title'))

  return (event) => {
    const at = event.target as Element
    // Small print and the text over it have elements of their own.
    const line = at.closest<HTMLElement>('td > div.truncate')
    const cell = line ?? at.closest('td')
    if (!cell || cell.title || cell.scrollWidth <= cell.clientWidth) return
    if (!line && cell.childElementCount > 0) return
    titled.current?.removeAttribute('title')
    cell.title = cell.textContent
    titled.current = cell
  }
}
