const LOOK_AGAIN_MS = 60_000

/** Keeps the device's screen on while the page is in sight. Returns how to let it sleep. */
export function keepAwake(): () => void {
  let lock: WakeLockSentinel | undefined
  let isOver = false
  async function ask() {
    // The system takes it back when the page goes out of sight, or when the battery is low.
    if (document.visibilityState !== 'visible' || (lock && !lock.released)) return
    try {
      lock = await navigator.wakeLock?.request('screen')
      if (isOver) await lock?.release()
    } catch {
      // Asked for again.
    }
  }
  void ask()
  const timer = setInterval(ask, LOOK_AGAIN_MS)
  document.addEventListener('visibilitychange', ask)
  return () => {
    isOver = true
    clearInterval(timer)
    document.removeEventListener('visibilitychange', ask)
    void lock?.release()
  }
}
