/*
 * Collects what a terminal can tell of itself and turns parts of it into text. readCapability puts
 * five questions at once and joins the answers into one Capability. The two readers that ask the
 * shell bridge fall back to a plain value when it is absent or fails, and the two text functions
 * at the end work on the result without asking again.
 */
import { getAndroidDeviceId } from '@/core/shell/androidDevice'
import { getShellBridge, type PermissionSummary, type SystemPrinter } from '@/core/shell/bridge'
import { isAndroidTerminal } from '@/core/shell/platform'
import { listAndroidPrinters } from '@/printing/transports/android'
import { isSecureStorageReady } from '../credentials/secureStorage'

interface NetworkSummary {
  online: boolean
  type?: string
}

export interface Capability {
  deviceId: string | null
  printers: SystemPrinter[]
  network: NetworkSummary
  secureStore: 'unknown' | 'safe' | 'unsafe' | 'not applicable'
  permissions: PermissionSummary
}

/**
 * For use until readCapability has answered. Its network value is taken once, when the module
 * loads.
 */
export const UNKNOWN_CAPABILITY: Capability = {
  deviceId: null,
  printers: [],
  network: { online: navigator.onLine },
  secureStore: 'unknown',
  permissions: {},
}

/** What the app doesn't answer is shown as missing: the page is there to find out what is. */
export async function readCapability(): Promise<Capability> {
  // The names follow the order of the calls; a new question must be added at the same place in
  // both lists. One rejected promise would reject the whole reading.
  const [deviceId, printers, network, secureStore, permissions] = await Promise.all([
    getAndroidDeviceId(),
    listAndroidPrinters(),
    readNetwork(),
    readSecureStore(),
    readPermissions(),
  ])
  return { deviceId, printers, network, secureStore, permissions }
}

async function readSecureStore(): Promise<Capability['secureStore']> {
  // Elsewhere the store is not asked, which keeps "has none" apart from 'unsafe'.
  if (!isAndroidTerminal()) return 'not applicable'
  return (await isSecureStorageReady()) ? 'safe' : 'unsafe'
}

async function readNetwork(): Promise<NetworkSummary> {
  const browserView = { online: navigator.onLine }
  try {
    // The await has to stand inside the try, or a rejected call would escape the catch. The ??
    // covers a missing bridge, a missing method and an empty answer alike.
    return (await getShellBridge()?.getNetworkSummary?.()) ?? browserView
  } catch {
    return browserView
  }
}

async function readPermissions(): Promise<PermissionSummary> {
  try {
    return (await getShellBridge()?.permissions?.summary?.()) ?? {}
  } catch {
    return {}
  }
}

export function networkText({ online, type }: NetworkSummary): string {
  if (!online) return 'Offline — trading from local cache'
  // The type 'wifi' gives "Online (wifi)". Offline, the type is dropped.
  return type ? `Online (${type})` : 'Online'
}

export function permissionText({ bluetooth, camera, notifications }: PermissionSummary): string {
  // A permission that the shell left out is undefined and reads 'not granted', so {} gives three
  // of these.
  const state = (granted?: boolean) => (granted ? 'granted' : 'not granted')
  return `Printer ${state(bluetooth)} · Camera ${state(camera)} · Notifications ${state(notifications)}`
}
