/*
 * Shops that must prove what left the shelf have the product's bar code scanned before it is sold. The till keeps
 * who does and which codes there are, for one company at a time.
 */

export const SCAN_TO_SELL_OPTION = 'scan.scan_to_sell'
const KEY = 'tillora.scan_to_sell.v1'

export interface ScanToSellCache {
  tenantId: string
  enabled: boolean
  /** By product, normalised. */
  barcodes: Record<string, string[]>
  cachedAt: string
}

/** One list for all products without any, so that screens don't draw them anew. */
export const EMPTY_BARCODES: readonly string[] = []

/** Scanners and people put spaces into codes. */
export const normaliseBarcode = (text: string | null | undefined): string => (text ?? '').replace(/\s/g, '')

export function loadCachedScanToSell(tenantId: string | null | undefined): ScanToSellCache | null {
  try {
    const cache = JSON.parse(localStorage.getItem(KEY) ?? 'null')
    return tenantId && cache?.tenantId === tenantId ? cache : null
  } catch {
    return null
  }
}

export function cacheScanToSell(patch: Partial<ScanToSellCache> & { tenantId: string }): void {
  const known = loadCachedScanToSell(patch.tenantId) ?? { enabled: false, barcodes: {} }
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...known, ...patch, cachedAt: new Date().toISOString() }))
  } catch (error) {
    console.warn('[scanToSell] could not be kept on this device', error)
  }
}
