import { newId } from '@/shared/ids'
import { mirrorToShell } from './shellCreds'

const STORAGE_KEY = 'terminal_device_trust'

export interface DeviceTrust {
  v: 2
  deviceId: string
  issuedAt: string
  /** What the device was trusted for; absent until a terminal has signed in on it. */
  terminalId?: string
  branchId?: string
  customerId?: string
}

export function getDeviceTrust(): DeviceTrust | null {
  try {
    const record = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    return record?.deviceId ? record : null
  } catch {
    return null
  }
}

export function saveDeviceTrust(record: Omit<DeviceTrust, 'v'>): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify({ ...record, v: 2 }))
  } catch {
    // Full or forbidden storage costs a new device id at the next start, not this sign-in.
  }
  // Sign-in mirrors the credentials itself and reports what goes wrong.
  mirrorToShell().catch(() => {})
}

export function getOrCreateDeviceId(): string {
  const known = getDeviceTrust()
  if (known) return known.deviceId
  const deviceId = newId()
  saveDeviceTrust({ deviceId, issuedAt: new Date().toISOString() })
  return deviceId
}
