/*
 * Keeps the opening floats of a branch on the device as one record, and gives back those of a
 * single trading day. A failed write reaches the caller, but a failed read gives the same empty
 * list as a day without floats.
 */
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { TradingDate } from '@/shared/tradingDay'
import type { SalesHistory } from '../history/cachedSales'

export type TerminalFloat = Pick<
  SalesHistory['floats'][number],
  'id' | 'branch_id' | 'terminal_id' | 'trading_date' | 'opening_float' | 'created_at'
>

const keyOf = (branchId: string) => `floats:${branchId}`

export const storeTerminalFloats = (branchId: string, floats: readonly TerminalFloat[]): Promise<void> =>
  offlineStorage.set(STORES.BRANCH_DATA, {
    branch_id: keyOf(branchId),
    cached_at: new Date().toISOString(),
    floats,
  })

/** The floats that the branch's drawers began a day with; none when the device doesn't know them. */
export async function getCachedTerminalFloats(
  branchId: string,
  tradingDate: TradingDate,
): Promise<TerminalFloat[]> {
  try {
    const record = await offlineStorage.get<{ floats?: TerminalFloat[] }>(STORES.BRANCH_DATA, keyOf(branchId))
    // Only the first ten characters count, so a stored "2026-03-01T00:00:00Z" belongs to trading
    // day "2026-03-01".
    return (record?.floats ?? []).filter((float) => float.trading_date.slice(0, 10) === tradingDate)
  } catch {
    return []
  }
}
