/*
 * Shops that must prove what left the shelf have the product's bar code scanned before it is sold. The till remembers
 * whether its company is one of them, for the time without a line.
 */

export const SCAN_TO_SELL_OPTION = 'scan.scan_to_sell'
const KEY = 'tillora.scan_to_sell.v1'

export interface ScanToSellCache {
  tenantId: string
  enabled: boolean
  cachedAt: string
}

export function loadCachedScanToSell(tenantId: string | null | undefined): ScanToSellCache | null {
  try {
    const cache = JSON.parse(localStorage.getItem(KEY) ?? 'null')
    return tenantId && cache?.tenantId === tenantId ? cache : null
  } catch {
    return null
  }
}

export function cacheScanToSell(patch: Partial<ScanToSellCache> & { tenantId: string }): void {
  const known = loadCachedScanToSell(patch.tenantId) ?? { enabled: false }
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...known, ...patch, cachedAt: new Date().toISOString() }))
  } catch (error) {
    console.warn('[scanToSell] could not be kept on this device', error)
  }
}
