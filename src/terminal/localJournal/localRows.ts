/*
 * Collects the device's side of a comparison: the rows of one entity, branch and day, each with
 * its sync state. The loaders for sales, payments, pay-outs and day-ends draw on two sources, the
 * copies kept on the device and the upload queue, and let the queue win where both hold a record.
 * Shift closures come from a list of their own that already carries a status. The state matters
 * later, since reconcile.ts compares amounts just for rows that are 'synced'.
 */
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { type LocalShiftClosure, listLocalShiftClosures } from '@/dayend/terminalShiftClosures'
import { getDrawerPayoutsForTradingDay } from '@/device/drawerPayouts'
import type { CachedSale } from '@/device/history/cachedSales'
import { listCachedClosures } from '@/device/history/closureCache'
import { getPaymentLegsForSales } from '@/device/history/readSales'
import { groupBySale } from '@/device/history/storeSales'
import { isQueuedSale, type PendingQueueItem, type QueuedSale } from '@/device/queue/queueRecords'
import { safeTradingDate } from '@/shared/tradingDay'
import { readWholeQueue } from '../queue/emergencySales'
import { type JournalEntity, type JournalFilter, type JournalRow, journalRowClientId } from './journal'

/** What this device holds of one kind for a branch and a day, each row with the state of its upload. */
export function loadLocalJournalRows(filter: JournalFilter): Promise<JournalRow[]> {
  return LOADERS[filter.entity](filter)
}

const LOADERS: Record<JournalEntity, (filter: JournalFilter) => Promise<JournalRow[]>> = {
  sales: loadSales,
  payments: loadPayments,
  drawer_payouts: loadPayouts,
  shift_closures: loadShiftClosures,
  day_end_closures: loadDayEnds,
}

/**
 * Spread last into a row, so these three fields replace any of the same name in the record.
 */
const SYNCED = { sync_status: 'synced', sync_attempts: 0, sync_last_error: null }
/** A copy of something that was made here, which the backend hasn't confirmed and the queue doesn't hold. */
const UNCONFIRMED = { ...SYNCED, sync_status: 'unconfirmed' }

/**
 * A queue record that has no status yet counts as queued with 0 attempts.
 */
const stateOf = ({ status, attempts, last_error }: PendingQueueItem) => ({
  sync_status: status ?? 'queued',
  sync_attempts: attempts ?? 0,
  sync_last_error: last_error ?? null,
})

/** The queue says more of a record that waits than the copy that the till counts with. */
function joined(entity: JournalEntity, cached: JournalRow[], queued: JournalRow[]): JournalRow[] {
  // Both sides are keyed by the id that the device gave the record, since a cached copy may carry
  // another id of its own.
  const waiting = new Set(queued.map((row) => journalRowClientId(entity, row)))
  return [...cached.filter((row) => !waiting.has(journalRowClientId(entity, row))), ...queued]
}

/**
 * Sales and payments both start from this split, so they speak of the same sales. A sale is in
 * cached or in queued, not in both.
 */
async function salesOf({ branchId, tradingDate }: JournalFilter) {
  // The index knows the day but not the branch, so the branch is checked below.
  const known = await offlineStorage.getByIndex<CachedSale>(STORES.SALES_HISTORY, 'trading_date', tradingDate)
  // The queue holds other kinds of records as well. A sale's day is its effective trading date if
  // it has one, which puts a sale captured later under the day it belongs to. Otherwise the day
  // follows from the time of the sale, or from that of the record when the sale has none.
  const queued = (await readWholeQueue()).filter(
    (record): record is QueuedSale =>
      isQueuedSale(record) &&
      record.sale.branch_id === branchId &&
      (record.sale.effective_trading_date ?? safeTradingDate(record.sale.created_at ?? record.created_at)) ===
        tradingDate,
  )
  const waiting = new Set(queued.map(({ id }) => id))
  // A copy without a client id is known by its own id, which for a mirrored queued sale is the
  // queue's id.
  const cached = known.filter(
    ({ branch_id, client_sale_id, id }) => branch_id === branchId && !waiting.has(client_sale_id ?? id),
  )
  return { cached, queued }
}

/**
 * Copies whose sale is still in the queue were dropped by salesOf, so one that says 'queued' here
 * has no queue record left to vouch for it.
 */
const stateOfCached = ({ payment_status }: CachedSale) => (payment_status === 'queued' ? UNCONFIRMED : SYNCED)

async function loadSales(filter: JournalFilter): Promise<JournalRow[]> {
  const { cached, queued } = await salesOf(filter)
  return [
    ...cached.map((sale) => ({ ...sale, ...stateOfCached(sale) })),
    ...queued.map((record) => ({
      ...record.sale,
      client_sale_id: record.client_sale_id,
      trading_date: filter.tradingDate,
      ...stateOf(record),
    })),
  ]
}

/** Only payments of split sales have rows on the device. For any other sale its header says how it was paid. */
async function loadPayments(filter: JournalFilter): Promise<JournalRow[]> {
  // Legs are looked up for cached sales alone, as a queued record carries its payments with it.
  const { cached, queued } = await salesOf(filter)
  const legs = groupBySale(await getPaymentLegsForSales(cached.map(({ id }) => id)))
  // Makes one payment of the whole total, for example 38 in cash for a cash sale of 38. It has no
  // id; reconcile.ts finds that through sale_id. A pending sale gives no row, because nothing has
  // been paid.
  const wholeOf = ({ id, payment_method, total_amount, payment_status }: CachedSale): JournalRow[] =>
    payment_status === 'pending' ? [] : [{ sale_id: id, payment_method, amount: total_amount }]
  // Stored legs come before the header, and each payment takes over the state of its sale.
  const ofCached = cached.flatMap((sale) =>
    (legs.get(sale.id) ?? wholeOf(sale)).map((payment) => ({ ...payment, ...stateOfCached(sale) })),
  )
  const ofQueued = queued.flatMap((record) =>
    record.pos_payments.map((payment) => ({ ...payment, sale_id: record.id, ...stateOf(record) })),
  )
  return [...ofCached, ...ofQueued]
}

async function loadPayouts({ branchId, tradingDate }: JournalFilter): Promise<JournalRow[]> {
  // The pending flag is taken out and turned into a sync state, so it doesn't become a column of
  // the export.
  const cached = (await getDrawerPayoutsForTradingDay(branchId, tradingDate)).map(
    ({ pending, ...payout }) => ({
      ...payout,
      ...(pending ? UNCONFIRMED : SYNCED),
    }),
  )
  const queued = (await readWholeQueue()).flatMap((record) => {
    if (record.kind !== 'drawer_payout') return []
    const { p_branch_id, p_trading_date } = record.payload
    if (p_branch_id !== branchId || p_trading_date !== tradingDate) return []
    // The payload is named like the arguments of a backend call. Taking off the leading p_ turns
    // p_trading_date into trading_date, so queued and cached rows share their columns.
    const payout = Object.entries(record.payload).map(([name, value]) => [name.replace(/^p_/, ''), value])
    return [{ ...Object.fromEntries(payout), client_payout_id: record.client_payout_id, ...stateOf(record) }]
  })
  return joined('drawer_payouts', cached, queued)
}

async function loadDayEnds({ branchId, tradingDate }: JournalFilter): Promise<JournalRow[]> {
  // Compares the first ten characters, which are the day even where a full timestamp is stored. A
  // closure without a trading date is left out.
  const cached = (await listCachedClosures(branchId))
    .filter(({ trading_date }) => trading_date?.slice(0, 10) === tradingDate)
    .map(({ pending, ...closure }) => ({ ...closure, ...(pending ? UNCONFIRMED : SYNCED) }))
  const queued = (await readWholeQueue()).flatMap((record) => {
    if (record.kind !== 'day_end_closure') return []
    const { branch_id, trading_date } = record.payload
    if (branch_id !== branchId || trading_date !== tradingDate) return []
    return [{ ...record.payload, client_closure_id: record.client_closure_id, ...stateOf(record) }]
  })
  return joined('day_end_closures', cached, queued)
}

async function loadShiftClosures({ branchId, tradingDate }: JournalFilter): Promise<JournalRow[]> {
  return (await listLocalShiftClosures({ branchId, tradingDate })).map(zReadRow)
}

/**
 * Names its columns one by one, so a new field of a closure reaches the export only when it is
 * added here. Missing amounts become 0, which is also how the comparison reads a missing value on
 * the backend's side.
 */
const zReadRow = (closure: LocalShiftClosure): JournalRow => ({
  client_closure_id: closure.client_closure_id,
  branch_id: closure.branch_id,
  terminal_id: closure.terminal_id,
  terminal_label: closure.terminal_label,
  trading_date: closure.trading_date,
  closed_at: closure.closed_at,
  closed_by_name: closure.closed_by_name,
  opening_float: closure.opening_float ?? 0,
  cash_counted: closure.cash_counted ?? 0,
  cash_expected: closure.cash_expected ?? 0,
  cash_variance: closure.cash_variance ?? 0,
  card_counted: closure.card_counted ?? 0,
  card_expected: closure.card_expected ?? 0,
  card_variance: closure.card_variance ?? 0,
  total_revenue: closure.total_revenue ?? 0,
  transaction_count: closure.transaction_count ?? 0,
  drawer_payouts_total: closure.drawer_payouts_total ?? 0,
  notes: closure.notes ?? '',
  sync_status: closure.status,
  offline_committed: closure.offline_committed,
})
