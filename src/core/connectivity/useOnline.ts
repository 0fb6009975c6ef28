import { useEffect, useState } from 'react'
import { probeConnectivity } from './connectivity'

const PROBE_EVERY_MS = 30_000
const PROBE_LIMIT_MS = 8_000

let probing: Promise<boolean> | undefined

/** Everything on the page that asks at the same time shares one probe. */
function probe(): Promise<boolean> {
  probing ??= probeConnectivity({ timeoutMs: PROBE_LIMIT_MS }).finally(() => {
    probing = undefined
  })
  return probing
}

/** Whether the device has a line, found out anew every half minute and whenever the browser notices a change. */
export function useOnline(): boolean {
  const [online, setOnline] = useState(true)
  useEffect(() => {
    let mounted = true
    const update = async () => {
      const answer = await probe()
      // The line may have gone while the probe ran.
      if (mounted) setOnline(answer && navigator.onLine)
    }
    void update()
    const timer = setInterval(update, PROBE_EVERY_MS)
    window.addEventListener('online', update)
    window.addEventListener('offline', update)
    return () => {
      mounted = false
      clearInterval(timer)
      window.removeEventListener('online', update)
      window.removeEventListener('offline', update)
    }
  }, [])
  return online
}
