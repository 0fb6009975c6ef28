/*
 * Reads the backend's side of a comparison and brings it into the plain rows that the local side
 * is matched against. Sales and payments come out of one reply for the whole trading day, while
 * the other three entities are each read from a table of their own. Where an entity has a column
 * list, its rows are then cut down to it.
 */
import { backendClient } from '@/core/backendClient'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch, selectWithProxyFallback } from '@/device/terminalProxy'
import type { JournalEntity, JournalFilter, JournalRow } from './journal'

/** A busy day is 3 MB of sales, and a bad line needs a minute for that. */
const REPLY_LIMIT_MS = 60_000

/** What the backend holds of one kind for a branch and a day. Throws when it can't be asked. */
export async function fetchCloudJournalRows(filter: JournalFilter): Promise<JournalRow[]> {
  const rows = await readRows(filter)
  const columns = COLUMNS[filter.entity]
  // Payments and shift closures have no list and pass with all their columns.
  if (!columns) return rows
  return rows.map((row) => Object.fromEntries(columns.map((column) => [column, row[column]])))
}

/**
 * A list must keep the client id and the columns that reconcile.ts compares. An amount left out
 * here would arrive as undefined, count as 0 and make every synced row with another amount look
 * different.
 */
const COLUMNS: Partial<Record<JournalEntity, string[]>> = {
  sales: [
    'id',
    'client_sale_id',
    'branch_id',
    'total_amount',
    'payment_method',
    'payment_status',
    'created_at',
  ],
  drawer_payouts: [
    'id',
    'client_payout_id',
    'branch_id',
    'terminal_id',
    'trading_date',
    'kind',
    'amount',
    'reason',
  ],
  day_end_closures: [
    'id',
    'client_closure_id',
    'branch_id',
    'trading_date',
    'closed_at',
    'cash_counted',
    'cash_expected',
    'variance',
  ],
}

async function readRows(filter: JournalFilter): Promise<JournalRow[]> {
  switch (filter.entity) {
    case 'sales':
      return (await readSales(filter)).sales as unknown as JournalRow[]
    case 'payments':
      // Asks for the same day's reply as sales do, and takes the payment legs from it instead.
      return (await readSales(filter)).paymentLegs
    case 'drawer_payouts':
      return readDay('drawer_payouts', filter)
    case 'shift_closures':
      return readDay('terminal_shift_closures', filter)
    case 'day_end_closures':
      return readDay('day_end_closures', filter)
  }
}

const readSales = ({ branchId, tradingDate }: JournalFilter) =>
  askForBranch(
    'pull_trading_day',
    branchId,
    getTerminalAuth({ branchId }),
    { tradingDate },
    { timeoutMs: REPLY_LIMIT_MS, fallback: 'The sales of this day could not be read' },
  )

async function readDay(
  table: 'drawer_payouts' | 'terminal_shift_closures' | 'day_end_closures',
  { branchId, tradingDate }: JournalFilter,
): Promise<JournalRow[]> {
  // A function and not a started query, so selectWithProxyFallback decides whether and when it
  // runs.
  const query = () =>
    backendClient.from(table).select('*').eq('branch_id', branchId).eq('trading_date', tradingDate)
  const rows: JournalRow[] = await selectWithProxyFallback(table, branchId, query as never, { tradingDate })
  // The day is checked once more on the rows themselves, so whichever way they came, no other day
  // gets into the comparison.
  return rows.filter((row) => row.trading_date === tradingDate)
}
