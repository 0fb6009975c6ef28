import { useEffect } from 'react'

/** Around an open menu, list or other small thing over the page. */
const POPUP = '[data-radix-popper-content-wrapper]'

/** Inside a dialog: a phone's Back closes it, as Escape would, and doesn't leave the page below. */
export function BackCloses() {
  useEffect(() => {
    if (!('CloseWatcher' in window)) return
    let watcher = watch()
    function watch() {
      const next = new CloseWatcher()
      next.onclose = () => {
        // It hears Back once, and this one is for the popup. A dialog that stays open must not hold people back for ever.
        if (document.querySelector(POPUP)) watcher = watch()
        document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
      }
      return next
    }
    return () => watcher.destroy()
  }, [])
  return null
}
