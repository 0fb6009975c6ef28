import { useEffect } from 'react'
import { getAndroidDeviceId } from '@/core/shell/androidDevice'
import { getShellBridge } from '@/core/shell/bridge'
import { isAndroidTerminal } from '@/core/shell/platform'

/** Keeps the tablet's screen on while the till is open, and its data fresh whenever somebody comes back to it. */
export function useAndroidResumeRefresh(refresh: () => unknown): void {
  useEffect(() => {
    if (!isAndroidTerminal()) return
    let isOpen = true
    const resume = () => {
      if (!isOpen) return
      void getAndroidDeviceId()
      refresh()
    }
    const onVisible = () => document.visibilityState === 'visible' && resume()
    const bridge = getShellBridge()
    attempt(() => bridge?.keepAwake?.(true))
    void getAndroidDeviceId()
    attempt(() => bridge?.onOnlineChange?.(({ online }) => online && resume()))
    attempt(() => bridge?.onShellResume?.(resume))
    window.addEventListener('online', resume)
    window.addEventListener('tillora:shell-resumed', resume)
    document.addEventListener('visibilitychange', onVisible)
    return () => {
      isOpen = false
      window.removeEventListener('online', resume)
      window.removeEventListener('tillora:shell-resumed', resume)
      document.removeEventListener('visibilitychange', onVisible)
      attempt(() => bridge?.keepAwake?.(false))
    }
  }, [refresh])
}

/** Apps in the field are older than the page: whatever they lack, the till does without. */
async function attempt(call: () => unknown): Promise<void> {
  try {
    await call()
  } catch {
    // As if it had no such member.
  }
}
