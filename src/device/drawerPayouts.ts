import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { TradingDate } from '@/shared/tradingDay'
import { backendNow } from './backendClock'
import type { SalesHistory } from './history/cachedSales'

type PayoutRow = SalesHistory['payouts'][number]

/** Cash that left a drawer, as this device remembers it. */
export interface CachedPayout
  extends Pick<
    PayoutRow,
    | 'id'
    | 'branch_id'
    | 'terminal_id'
    | 'trading_date'
    | 'kind'
    | 'amount'
    | 'reason'
    | 'reference'
    | 'supplier_id'
    | 'petty_cash_account_id'
    | 'expense_account_id'
    | 'banking_destination'
    | 'banking_bag_number'
    | 'client_payout_id'
  > {
  /** When the cash left. */
  created_at: string
  /** When the backend took it. */
  recorded_at?: string
  /** Waits on this device, under the id that it was given here. */
  pending: boolean
}

export async function mirrorDrawerPayoutToCache(payout: CachedPayout): Promise<void> {
  try {
    await offlineStorage.set(STORES.DRAWER_PAYOUTS_CACHE, payout)
  } catch (error) {
    console.warn('[salesHistoryCache] mirrorDrawerPayoutToCache failed:', error)
  }
}

const cachedPayout = (row: PayoutRow, madeAt: string): CachedPayout => ({
  id: row.id,
  branch_id: row.branch_id,
  terminal_id: row.terminal_id,
  trading_date: row.trading_date.slice(0, 10),
  kind: row.kind,
  amount: Number(row.amount ?? 0),
  reason: row.reason,
  reference: row.reference,
  supplier_id: row.supplier_id,
  petty_cash_account_id: row.petty_cash_account_id,
  expense_account_id: row.expense_account_id,
  banking_destination: row.banking_destination,
  banking_bag_number: row.banking_bag_number,
  client_payout_id: row.client_payout_id,
  created_at: madeAt,
  recorded_at: row.created_at,
  pending: false,
})

/**
 * Keeps pay-outs that the backend sent, each in the place of the copy that was made here. The time of the copy stays:
 * taken for new, a pay-out would be missing from the drawer of the next shift once more.
 */
export async function storePulledPayouts(rows: readonly PayoutRow[]): Promise<void> {
  const payouts = new Map(rows.map((row) => [row.id as IDBValidKey, row]))
  const ownCopies = new Map(
    rows.flatMap(({ id, client_payout_id }) =>
      client_payout_id && client_payout_id !== id ? [[client_payout_id as IDBValidKey, id]] : [],
    ),
  )
  const madeAt = new Map<IDBValidKey, string>()
  // The copies come first: their times go over to the rows.
  const keys = [...ownCopies.keys(), ...payouts.keys()]
  await offlineStorage.update<CachedPayout>(STORES.DRAWER_PAYOUTS_CACHE, keys, (current, key) => {
    const row = payouts.get(key)
    if (row) return cachedPayout(row, madeAt.get(key) ?? current?.created_at ?? row.made_at ?? row.created_at)
    if (current) madeAt.set(ownCopies.get(key)!, current.created_at)
    return current && null
  })
}

/** Takes a pay-out off this device's figures. `id` is the backend's or the one that it was given here. */
export async function forgetPayout(branchId: string, id: string): Promise<void> {
  for (const copy of await payoutsOf(branchId)) {
    if (copy.id === id || copy.client_payout_id === id) {
      await offlineStorage.delete(STORES.DRAWER_PAYOUTS_CACHE, copy.id)
    }
  }
}

const payoutsOf = (branchId: string) =>
  offlineStorage.getByIndex<CachedPayout>(STORES.DRAWER_PAYOUTS_CACHE, 'branch_id', branchId)

const byTime = (payouts: CachedPayout[]) =>
  payouts.sort((a, b) => Date.parse(a.created_at) - Date.parse(b.created_at))

/** What left the drawers of the branch, or one terminal's drawer, during a cash-up window; the oldest first. */
export async function getDrawerPayoutsForCashUpWindow(
  branchId: string,
  windowStartIso: string,
  windowEndIso: string = backendNow().toISOString(),
  terminalId?: string | null,
): Promise<CachedPayout[]> {
  const payouts = await payoutsOf(branchId)
  return byTime(
    payouts.filter(({ created_at, terminal_id }) => {
      const madeAt = Date.parse(created_at)
      const isWithin = madeAt > Date.parse(windowStartIso) && madeAt <= Date.parse(windowEndIso)
      return isWithin && (!terminalId || terminal_id === terminalId)
    }),
  )
}

export async function getDrawerPayoutsForTradingDay(
  branchId: string,
  tradingDate: TradingDate,
): Promise<CachedPayout[]> {
  const payouts = await offlineStorage.getByIndex<CachedPayout>(
    STORES.DRAWER_PAYOUTS_CACHE,
    'trading_date',
    tradingDate,
  )
  return byTime(payouts.filter((payout) => payout.branch_id === branchId))
}
