import { getActivePrinter } from '@/printing/activePrinter'
import { openCashDrawer } from '@/printing/drawer/openCashDrawer'
import type { Tender } from '@/sale/tender'
import { withTimeout } from '@/shared/withTimeout'

/** Every road to the drawer ends sooner. A printer driver that hangs must not keep back that there is no receipt. */
const DRAWER_LIMIT_MS = 7000

/**
 * The cashier gives change now, and the receipt waits for its number. False when the drawer is left to the receipt,
 * which opens it for every split payment: also for a voucher and a card, where nobody has a hand on it.
 */
export async function openDrawerAtOnce({ method, parts }: Tender): Promise<boolean> {
  if (method !== 'cash' && method !== 'split') return false
  if (!parts.some(({ method, amount }) => method === 'cash' && amount !== 0)) return true
  if (!getActivePrinter()) return false
  try {
    await withTimeout(openCashDrawer(), DRAWER_LIMIT_MS, 'cash drawer')
    return true
  } catch (error) {
    console.warn('[POS] drawer left to the receipt:', error)
    return false
  }
}
