/*
 * Puts what is still going on at a branch into sentences, for the questions asked before it is
 * switched off or deleted. Four reads run side by side, and their results are lined up by kind and
 * cut to a length that people will read.
 */
import { backendClient } from '@/core/backendClient'
import { dateTime, money } from '@/shared/officeText'

/** Nobody reads on after these. */
const MOST_NAMED = 8

/**
 * Names the statuses to leave out, so one that isn't listed here counts as a table in use.
 */
const NOT_IN_USE = '("available","reserved","cleaning","closed")'

/**
 * What people are in the middle of at a branch: guests who haven't paid, and drawers that nobody has counted. What a till
 * hasn't sent yet nobody knows.
 */
export async function readOpenWork(branchId: string): Promise<string[]> {
  // If one of the four fails the whole call rejects, so a partial list never passes for a complete
  // one.
  const [orders, tables, drawers, held] = await Promise.all([
    backendClient
      .from('sales')
      .select('order_number, table_number, total_amount')
      .eq('branch_id', branchId)
      .eq('payment_status', 'pending')
      // A till takes these for paid.
      .is('client_sale_id', null)
      .order('created_at')
      .throwOnError(),
    backendClient
      .from('pos_tables')
      .select('table_number')
      .eq('branch_id', branchId)
      .not('status', 'in', NOT_IN_USE)
      .order('table_number')
      .throwOnError(),
    backendClient
      .from('cash_register_sessions')
      .select('opened_at, terminals(terminal_code), profiles(full_name)')
      .eq('branch_id', branchId)
      .eq('status', 'open')
      .order('opened_at')
      .throwOnError(),
    backendClient
      .from('held_orders')
      .select('id', { count: 'exact', head: true })
      .eq('branch_id', branchId)
      .eq('status', 'held')
      .throwOnError(),
  ])
  // A table with an unpaid order already has its line with the amount, so it is skipped among the
  // seated ones.
  const tablesWithOrders = new Set(orders.data.map(({ table_number }) => table_number))
  const lines = [
    ...orders.data.map(
      ({ order_number, table_number, total_amount }) =>
        `${table_number ? `Table ${table_number}` : `Order ${order_number ?? ''}`.trim()} is open, with ${money(total_amount)} to pay`,
    ),
    ...tables.data
      .filter(({ table_number }) => !tablesWithOrders.has(table_number))
      .map(({ table_number }) => `Guests sit at table ${table_number}`),
    ...drawers.data.map(
      ({ opened_at, terminals, profiles }) =>
        `${profiles?.full_name ?? 'Somebody'} has had the drawer of ${terminals?.terminal_code ?? 'a till'} open since ${dateTime(opened_at)}`,
    ),
  ]
  // Held orders share one line however many there are, and as the last one it is the first to be
  // cut.
  if (held.count) lines.push(held.count === 1 ? 'One order is on hold' : `${held.count} orders are on hold`)
  // With 11 lines this is 3: the first 8 stay and 'and 3 more' follows. With exactly 8 nothing is
  // cut.
  const more = lines.length - MOST_NAMED
  return more > 0 ? [...lines.slice(0, MOST_NAMED), `and ${more} more`] : lines
}
