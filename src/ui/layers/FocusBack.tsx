import { type RefObject, useLayoutEffect, useRef } from 'react'
import { isFocusLost, watchLostFocus } from '@/ui/touch/keptFocus'

/** Where the focus was before the dialog took it. Stands first in the dialog, ahead of fields that focus themselves. */
export function FocusBefore({ element }: { element: RefObject<Element | null> }) {
  const place = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    element.current = document.activeElement
    const dialog = place.current!.parentElement!
    return watchLostFocus(dialog, () => dialog.focus())
  }, [element])
  return <span ref={place} hidden />
}

/**
 * Gives the focus back when a dialog closes. The primitive does so only for a dialog with a trigger of its own, which
 * few have; without it, whoever works by keyboard begins at the top of the page again.
 */
export function useFocusBack(onCloseAutoFocus?: (event: Event) => void) {
  const before = useRef<Element | null>(null)
  function giveBack(event: Event) {
    onCloseAutoFocus?.(event)
    const element = before.current
    // A page that was opened from the dialog has taken it already.
    if (!isFocusLost()) event.preventDefault()
    if (event.defaultPrevented || !(element instanceof HTMLElement) || !element.isConnected) return
    event.preventDefault()
    // A tablet's own keyboard would come up over half the page.
    const opensKeyboard = element.matches('input, textarea') && matchMedia('(pointer: coarse)').matches
    if (!opensKeyboard) element.focus({ preventScroll: true })
  }
  return { before, giveBack }
}
