import type { PartialPlace } from '@/core/place'
import { getDeviceTrust } from '@/core/shell/deviceTrust'
import { readTerminalSession } from './terminalSession'

/**
 * How a terminal identifies itself to the backend, whoever is or isn't signed in to the back office. It is sent as it
 * is, and the backend knows the company by this name.
 */
export interface TerminalAuth {
  terminalId: string
  branchId: string | null
  customerId: string | null
  deviceId: string
}

export interface TerminalAuthOptions {
  /**
   * The branch that a request is about. A terminal of another branch gets no identity: the server would refuse
   * it, and the refusal would turn the proxy off for everything else on the page.
   */
  branchId?: string | null
  /**
   * What a record names that is to be uploaded. It stands above who the device is now: the record must still
   * arrive after the device has signed in as another terminal, or after its trust was taken back and renewed.
   */
  madeAt?: PartialPlace
  /** For requests that a person waits for: they go out although the server refused the device before. */
  evenIfRefused?: boolean
}

/** Null without a terminal or a device id, when the branches disagree, and once the server refused the device. */
export function getTerminalAuth(options: TerminalAuthOptions = {}): TerminalAuth | null {
  const { branchId, madeAt, evenIfRefused = false } = options
  const trust = getDeviceTrust()
  const session = readTerminalSession()
  if (!trust) return null
  if (madeAt) {
    const terminalId = madeAt.terminalId || session?.terminal_id || trust.terminalId
    if (!terminalId) return null
    const own = { branchId: session?.branch_id || trust.branchId, tenantId: session?.customer_id }
    const branchId = madeAt.branchId || own.branchId || null
    // Another branch may be another company's, and the server refuses whoever contradicts himself.
    const tenantId = branchId === own.branchId ? own.tenantId || trust.tenantId : null
    return {
      terminalId,
      branchId,
      customerId: madeAt.tenantId || tenantId || null,
      deviceId: trust.deviceId,
    }
  }
  if (!session || (refused && !evenIfRefused)) return null
  const branches = new Set([branchId, session.branch_id, trust.branchId].filter(Boolean))
  if (branches.size > 1) return null
  return {
    terminalId: session.terminal_id,
    branchId: session.branch_id || trust.branchId || branchId || null,
    customerId: session.customer_id || null,
    deviceId: trust.deviceId,
  }
}

let refused = false

/** A terminal that has signed in anew is trusted again. */
export function forgetTerminalRefusal(): void {
  refused = false
}

/** Once the server has said that it doesn't know the device, asking again only costs time until a reload. */
export function noteTerminalProxyError(errorOrText: unknown): void {
  const text = errorOrText instanceof Error ? errorOrText.message : String(errorOrText ?? '')
  if (refused || !/not trusted/i.test(text)) return
  refused = true
  console.warn('[terminalProxy] device trust rejected by server — falling back to direct/cached reads')
  for (const listener of refusalListeners) listener()
}

const refusalListeners = new Set<() => void>()

/** Calls the listener when the server no longer knows the device as this terminal. Returns how to stop that. */
export function onTerminalRefused(listener: () => void): () => void {
  refusalListeners.add(listener)
  return () => void refusalListeners.delete(listener)
}
