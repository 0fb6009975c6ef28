import { useEffect } from 'react'

/** Keeps the screen on for as long as the page is seen. Browsers drop the lock whenever they hide it. */
export function useWakeLock(): void {
  useEffect(() => {
    let lock: WakeLockSentinel | null = null
    let isOver = false
    async function hold() {
      if (document.visibilityState !== 'visible' || !navigator.wakeLock) return
      try {
        const held = await navigator.wakeLock.request('screen')
        if (isOver) await held.release()
        else lock = held
      } catch (error) {
        // A battery that runs low refuses it.
        console.warn('[screen] may go to sleep:', error)
      }
    }
    void hold()
    document.addEventListener('visibilitychange', hold)
    return () => {
      isOver = true
      document.removeEventListener('visibilitychange', hold)
      void lock?.release()
    }
  }, [])
}
