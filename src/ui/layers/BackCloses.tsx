import { useEffect } from 'react'

/** Around an open menu, list or other small thing over the page. */
const POPUP = '[data-radix-popper-content-wrapper]'

/** It closes the popup or the dialog, or the dialog asks first. */
const pressEscape = () =>
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))

/** Inside a dialog: a phone's Back closes it, as Escape would, and doesn't leave the page below. */
export function BackCloses() {
  useEffect(() => {
    if ('CloseWatcher' in window) return watchBack()
    // Safari alone knows this property.
    if (globalThis.CSS?.supports?.('hanging-punctuation', 'first')) return keepStep()
  }, [])
  return null
}

function watchBack(): () => void {
  let watcher = watch()
  function watch() {
    const next = new CloseWatcher()
    next.onclose = () => {
      // It hears Back once, and this one is for the popup. A dialog that stays open must not hold people back for ever.
      if (document.querySelector(POPUP)) watcher = watch()
      pressEscape()
    }
    return next
  }
  return () => watcher.destroy()
}

/** By then a dialog that closes has gone. One that asks first stays. */
const CLOSING_MS = 300

let openDialogs = 0

const isOnStep = () => window.history.state?.isDialog === true

function addStep(): void {
  if (openDialogs > 0 && !isOnStep()) {
    window.history.pushState({ ...window.history.state, isDialog: true }, '')
  }
}

function onBack(event: PopStateEvent): void {
  if (isOnStep()) return
  event.stopImmediatePropagation()
  pressEscape()
  setTimeout(addStep, CLOSING_MS)
}

function removeStep(): void {
  if (openDialogs > 0 || !isOnStep()) return
  const hide = (event: Event) => event.stopImmediatePropagation()
  window.addEventListener('popstate', hide, { capture: true, once: true })
  window.history.back()
}

/**
 * Safari has no such watcher: there a step of its history stands for whatever dialogs are open. The router hears nothing of
 * that step. It would take the way back for one to another page, and ask whether to leave this one.
 */
function keepStep(): (() => void) | undefined {
  // Nobody goes back on a till.
  if (document.querySelector('[data-density="till"]')) return
  if (openDialogs++ === 0) window.addEventListener('popstate', onBack, true)
  addStep()
  return () => {
    if (--openDialogs > 0) return
    window.removeEventListener('popstate', onBack, true)
    // Whoever has closed it may be on his way to another page, which then stands above the step.
    setTimeout(removeStep)
  }
}
