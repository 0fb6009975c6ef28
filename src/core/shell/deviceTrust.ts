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
  tenantId?: string
}

/** Devices keep the company under this name. */
type StoredTrust = Omit<DeviceTrust, 'tenantId'> & { customerId?: string }

export function getDeviceTrust(): DeviceTrust | null {
  try {
    const stored: StoredTrust | null = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    if (!stored?.deviceId) return null
    const { customerId: tenantId, ...record } = stored
    return { ...record, tenantId }
  } catch {
    return null
  }
}

export function saveDeviceTrust({ tenantId, ...record }: Omit<DeviceTrust, 'v'>): void {
  const stored: StoredTrust = { ...record, customerId: tenantId, v: 2 }
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(stored))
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
