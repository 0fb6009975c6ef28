import { type RefObject, useEffect } from 'react'

const FOCUS_CHECK_MS = 1500

/** A scan lands wherever the focus is. It is left alone only where somebody is typing. */
export function useKeptFocus(field: RefObject<HTMLInputElement | null>, autoFocus = true): void {
  useEffect(() => {
    // The press that opened this still gives the focus to its button.
    const first = requestAnimationFrame(() => autoFocus && field.current?.focus())
    const takeBack = () => {
      const isTyping = document.activeElement?.matches('input, textarea, select, [contenteditable]')
      if (!isTyping && !document.querySelector('[role="dialog"], [role="alertdialog"]'))
        field.current?.focus()
    }
    const timer = setInterval(takeBack, FOCUS_CHECK_MS)
    window.addEventListener('focus', takeBack)
    return () => {
      cancelAnimationFrame(first)
      clearInterval(timer)
      window.removeEventListener('focus', takeBack)
    }
  }, [field, autoFocus])
}
