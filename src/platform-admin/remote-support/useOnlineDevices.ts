import { useEffect, useState } from 'react'
import { type OnlineDevice, watchDevices } from './onlineDevices'

interface Online {
  /** Undefined until the first answer has come. */
  devices?: readonly OnlineDevice[]
  /** No changes arrive at the moment. */
  isStale: boolean
  error?: unknown
}

export function useOnlineDevices(): Online {
  const [online, setOnline] = useState<Online>({ isStale: false })
  useEffect(
    () =>
      watchDevices({
        onDevices: (devices) => setOnline((now) => ({ ...now, devices, error: undefined })),
        onLine: (isHeard) => setOnline((now) => ({ ...now, isStale: !isHeard })),
        onFailure: (error) => setOnline((now) => ({ ...now, error })),
      }),
    [],
  )
  return online
}
