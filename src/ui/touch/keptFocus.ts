export const isFocusLost = (): boolean =>
  document.activeElement === null || document.activeElement === document.body

/**
 * When what somebody pressed inside an area is gone, such as the form that became a result or the card that was deleted,
 * the browser puts the focus nowhere, and a keyboard begins at the top again. Returns how to stop watching.
 */
export function watchLostFocus(area: HTMLElement, restore: () => void): () => void {
  let pressed: Element | null = null
  const note = ({ target }: FocusEvent) => {
    // Rows come and go as a table is scrolled.
    pressed = target instanceof Element && !target.closest('table') ? target : null
  }
  const changes = new MutationObserver(() => {
    if (!pressed || pressed.isConnected) return
    pressed = null
    if (isFocusLost()) restore()
  })
  area.addEventListener('focusin', note)
  changes.observe(area, { childList: true, subtree: true })
  return () => {
    area.removeEventListener('focusin', note)
    changes.disconnect()
  }
}
