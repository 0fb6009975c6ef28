import { queueTerminalShiftClose } from '@/dayend/syncShiftClosures'
import type { LocalShiftClosure } from '@/dayend/terminalShiftClosures'
import { roundCents } from '@/shared/money'
import { closeCachedOpenSession } from '../sessions/offlineCashSessions'
import type { Drawer } from './drawer'

export interface DrawerCount {
  /** Notes and coins, by their value in rand. */
  denominations: { denomination: number; quantity: number }[]
  cash: number
  /** Of the card machine, tips included. */
  card: number
  notes?: string | null
}

export interface Counter {
  tenantId: string | null
  terminalLabel: string | null
  /** Who has counted. */
  staffId: string | null
  staffName: string | null
}

/**
 * Ends a shift: keeps its Z-read together with the count on the device, once, and closes the shift here. The backend
 * closes it with the Z-read. Call it before anything is printed. A second count of the same shift takes the place of the
 * first. Throws only when the device can't keep it.
 */
export async function makeZRead(
  drawer: Drawer,
  count: DrawerCount,
  { tenantId, terminalLabel, staffId, staffName }: Counter,
): Promise<LocalShiftClosure> {
  const { shift, tradingDate, expected } = drawer
  const { branchId, terminalId } = shift
  const cash_variance = roundCents(count.cash - expected.cash)
  const zRead = await queueTerminalShiftClose(
    {
      tenant_id: tenantId,
      branch_id: branchId,
      terminal_id: terminalId,
      terminal_label: terminalLabel,
      trading_date: tradingDate,
      closed_by: staffId,
      closed_by_name: staffName,
      opening_float: shift.openingFloat,
      cash_counted: count.cash,
      cash_expected: expected.cash,
      cash_variance,
      card_counted: count.card,
      card_expected: expected.card,
      card_variance: roundCents(count.card - expected.card),
      total_revenue: drawer.total,
      transaction_count: drawer.txCount,
      drawer_payouts_total: drawer.drawerPayoutsTotal,
      notes: count.notes || null,
      cash_session_id: shift.id,
      count: {
        total_sales: drawer.total,
        total_cash_sales: drawer.cash,
        total_card_sales: drawer.card,
        denominations: count.denominations,
      },
    },
    { closedAt: drawer.countedAt },
  )
  await closeCachedOpenSession(branchId, terminalId, {
    closed_at: zRead.closed_at,
    closing_balance: count.cash,
    expected_balance: expected.cash,
    variance: cash_variance,
  })
  return zRead
}
