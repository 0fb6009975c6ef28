import { newId } from '@/shared/ids'
import { roundCents } from '@/shared/money'
import { type Drawer, readDrawer, type Shift } from '@/terminal/cashup/drawer'
import { computeExpectedTendersForCashUpWindow } from '@/terminal/cashup/expectedTenders'
import { queueOfflineReconciliation } from '@/terminal/cashup/offlineCashReconciliation'
import { syncOfflineSales } from '@/terminal/queue/offlineQueue'
import { type CashCount, countedTotal } from '../shift/openShift'
import { denominationsOf } from './count'
import { countMethods, readShiftSales, type ShiftReport } from './shiftReport'

/** What one waiter has taken at this till since its shift began. */
export interface WaiterTakings {
  shift: Shift
  sales: number
  revenue: number
  tips: number
  /** With their parts of bills that several people paid. */
  cash: number
  card: number
  methods: ShiftReport['methods']
}

export async function readWaiterTakings(shift: Shift, waiterId: string): Promise<WaiterTakings> {
  const drawer: Drawer = await readDrawer(shift)
  const sales = (await readShiftSales(drawer)).filter((sale) => sale.waiterId === waiterId)
  const totals = await computeExpectedTendersForCashUpWindow(shift.branchId, {
    windowStartIso: shift.openedAt,
    windowEndIso: drawer.countedAt,
    terminalId: shift.terminalId,
    waiterId,
  })
  return {
    shift,
    sales: totals.txCount,
    revenue: totals.total,
    tips: roundCents(sales.reduce((sum, { tip }) => sum + tip, 0)),
    cash: totals.cash,
    card: totals.card,
    methods: countMethods(sales),
  }
}

export interface WaiterCount {
  /** Made once for the cash-up, however often it is tried. */
  id: string
  waiter: { id: string; name: string | null }
  coins: CashCount
  notes: string
}

/** Such cash-ups are no count of a till. The backend knows them by their id. */
export const newWaiterCountId = (): string => `waiter_${newId()}`

/**
 * Keeps what the waiter hands in on the device, and sends it behind his back. True where the backend can be reached now.
 * Throws when the device can't keep it.
 */
export async function saveWaiterCount(takings: WaiterTakings, count: WaiterCount): Promise<boolean> {
  const { shift, revenue, cash, card } = takings
  const { id, waiter, coins, notes } = count
  const counted = countedTotal(coins)
  await queueOfflineReconciliation({
    branch_id: shift.branchId,
    terminal_id: null,
    user_id: waiter.id,
    client_recon_id: id,
    reconciliation: {
      total_sales: revenue,
      total_cash_sales: cash,
      total_card_sales: card,
      total_refunds: 0,
      expected_cash: cash,
      cash_in_drawer: counted,
      variance: roundCents(counted - cash),
      notes: notes.trim() || `Waiter cash-up: ${waiter.name ?? 'Staff'}`,
    },
    counts: denominationsOf(coins).map(({ denomination, quantity }) => ({
      denomination,
      quantity,
      subtotal: roundCents(denomination * quantity),
    })),
  })
  if (!navigator.onLine) return false
  syncOfflineSales().catch((error) => console.warn('[cash-up] the waiter cash-up waits:', error))
  return true
}
