import { compareVersions } from '@/shared/versions'

export const APP_VERSION = '1.0.146'

/** Sent with every refund and heartbeat: refunds are booked by the server, not by the device. */
export const REFUND_FLOW_TAG = 'edge-v1'
export const MIN_EDGE_REFUND_VERSION = '1.0.145'

export function supportsEdgeRefund(version: string): boolean {
  return compareVersions(version, MIN_EDGE_REFUND_VERSION) >= 0
}
