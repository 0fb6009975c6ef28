import { useEffect } from 'react'

/** Inside a dialog: a phone's Back closes it, as Escape would, and doesn't leave the page below. */
export function BackCloses() {
  useEffect(() => {
    if (!('CloseWatcher' in window)) return
    let watcher = watch()
    function watch() {
      const next = new CloseWatcher()
      next.onclose = () => {
        document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
        // It hears Back once, and a list that was open over the dialog may have taken this one.
        watcher = watch()
      }
      return next
    }
    return () => watcher.destroy()
  }, [])
  return null
}
