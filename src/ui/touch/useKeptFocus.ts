import { type RefObject, useEffect } from 'react'

const FOCUS_CHECK_MS = 1500

const TYPING = 'input, textarea, select, [contenteditable]'
const DIALOG = '[role="dialog"], [role="alertdialog"]'
/** What finds its lines by their first letter. */
const CHOICES = '[role="menu"], [role="listbox"]'

type Field = RefObject<HTMLInputElement | null>

/** A scan lands wherever the focus is. It is left alone only where somebody is typing. Null keeps none. */
export function useKeptFocus(field: Field | null, autoFocus = true): void {
  useEffect(() => {
    if (!field) return
    // The press that opened this still gives the focus to its button.
    const first = requestAnimationFrame(() => autoFocus && field.current?.focus())
    const takeBack = () => {
      const isTyping = document.activeElement?.matches(TYPING)
      if (!isTyping && !document.querySelector(DIALOG)) field.current?.focus()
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

/**
 * The same for a page that people also go through by its keys: the field takes the focus with the first letter or digit
 * that is typed at nothing else, and with it the letter.
 */
export function useStrayTyping(field: Field | null): void {
  useEffect(() => {
    if (!field) return
    const take = ({ key, ctrlKey, altKey, metaKey, target }: KeyboardEvent) => {
      if (!/^\w$/.test(key) || ctrlKey || altKey || metaKey) return
      if ((target as Element).matches?.(TYPING) || document.querySelector(`${DIALOG}, ${CHOICES}`)) return
      field.current?.focus()
    }
    document.addEventListener('keydown', take)
    return () => document.removeEventListener('keydown', take)
  }, [field])
}
