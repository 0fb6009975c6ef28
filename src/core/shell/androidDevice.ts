import { getShellBridge } from './bridge'
import { isAndroidTerminal } from './platform'

const ANDROID_DEVICE_ID_KEY = 'tillora.android.deviceId'

export async function getAndroidDeviceId(): Promise<string | null> {
  if (!isAndroidTerminal()) return null
  try {
    const deviceId = await getShellBridge()?.getDeviceId?.()
    if (!deviceId) return localStorage.getItem(ANDROID_DEVICE_ID_KEY)
    localStorage.setItem(ANDROID_DEVICE_ID_KEY, deviceId)
    return deviceId
  } catch {
    return null
  }
}

/** Lets the app know when it must not restart or update itself. */
export async function notifySaleInProgress(inProgress: boolean): Promise<void> {
  if (!isAndroidTerminal()) return
  try {
    await getShellBridge()?.setSaleInProgress?.(inProgress)
  } catch {
    // The sale goes on whether or not the app listens.
  }
}
