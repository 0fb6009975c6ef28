/*
 * Gives the Android terminal's device id as the shell tells it, or the copy kept from an earlier
 * answer when the shell names none.
 */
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
