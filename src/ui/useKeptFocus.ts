import { type RefObject, useEffect } from 'react'

const FOCUS_CHECK_MS = 1500

const TYPING = 'input, textarea, select, [contenteditable]'
/** A till is worked by touch; in an office somebody may be going through a list by its keys. */
export const AT_THE_KEYS = `${TYPING}, :focus-visible`

/** A scan lands wherever the focus is. It is left alone only where somebody is typing. */
export function useKeptFocus(
  field: RefObject<HTMLInputElement | null>,
  autoFocus = true,
  atWork = TYPING,
): void {
  useEffect(() => {
    // The press that opened this still gives the focus to its button.
    const first = requestAnimationFrame(() => autoFocus && field.current?.focus())
    const takeBack = () => {
      const isAtWork = document.activeElement?.matches(atWork)
      if (!isAtWork && !document.querySelector('[role="dialog"], [role="alertdialog"]'))
        field.current?.focus()
    }
    const timer = setInterval(takeBack, FOCUS_CHECK_MS)
    window.addEventListener('focus', takeBack)
    return () => {
      cancelAnimationFrame(first)
      clearInterval(timer)
      window.removeEventListener('focus', takeBack)
    }
  }, [field, autoFocus, atWork])
}
