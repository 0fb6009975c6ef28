import { lastStaffId } from '@/device/lastStaff'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'

interface PriceLevelAudit {
  branchId: string | null
  patronId: string
  patronName: string | null
  priceLevelId: string | null
  priceLevelName?: string | null
  outcome: 'applied' | 'inactive_level' | 'denied_permission' | 'no_level'
}

/** Writes down what became of a patron's price level, and who served him. Never fails. */
export async function logPriceLevelAudit(audit: PriceLevelAudit): Promise<void> {
  const { branchId, patronId, patronName, priceLevelId, priceLevelName = null, outcome } = audit
  if (!branchId) return
  try {
    await askForBranch('write_till_audit', branchId, getTerminalAuth({ branchId }), {
      actionType: `pos_price_level_${outcome}`,
      staffId: lastStaffId(branchId),
      // Who has just joined without a line isn't known there yet.
      patronId: patronId.startsWith('local-') ? null : patronId,
      details: { patron_name: patronName, price_level_id: priceLevelId, price_level_name: priceLevelName },
    })
  } catch (error) {
    console.warn('[patrons] price level not written to the audit log:', error)
  }
}
