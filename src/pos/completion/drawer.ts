import { getActivePrinter } from '@/printing/activePrinter'
import { openCashDrawer } from '@/printing/drawer/openCashDrawer'

/**
 * The cashier gives change now, and the receipt waits for its number. False when the drawer is left to the receipt.
 */
export async function openDrawerAtOnce(method: string): Promise<boolean> {
  if ((method !== 'cash' && method !== 'split') || !getActivePrinter()) return false
  try {
    await openCashDrawer()
    return true
  } catch (error) {
    console.warn('[POS] drawer left to the receipt:', error)
    return false
  }
}
