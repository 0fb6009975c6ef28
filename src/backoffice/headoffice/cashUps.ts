import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { titled } from '@/shared/capitals'

/** The latest day ends of a branch, or of a company's branches where the user works. */
export async function readClosures({ branchId, tenantId }: PartialPlace, limit: number) {
  const closures = backendClient
    .from('day_end_closures')
    .select(
      `id, branch_id, trading_date, closed_at, total_revenue, cash_counted, cash_expected, variance, cash_sales,
       card_sales, card_counted, card_variance, branches!inner(name, customer_id)`,
    )
    // A day that is open again has no result yet.
    .neq('status', 'reopened')
  const own = branchId ? closures.eq('branch_id', branchId) : closures.eq('branches.customer_id', tenantId!)
  const { data } = await own
    .order('closed_at', { ascending: false, nullsFirst: false })
    .limit(limit)
    .throwOnError()
  return data
}

export type Closure = Awaited<ReturnType<typeof readClosures>>[number]

export async function readSessions({ branchId, tenantId }: PartialPlace, limit: number) {
  const sessions = backendClient.from('cash_register_sessions').select(
    `id, session_number, opened_at, closed_at, opening_balance, closing_balance, expected_balance, variance, status,
       branches!inner(name, customer_id), terminals(name)`,
  )
  const own = branchId ? sessions.eq('branch_id', branchId) : sessions.eq('branches.customer_id', tenantId!)
  const { data } = await own.order('opened_at', { ascending: false }).limit(limit).throwOnError()
  return data
}

export type CashSession = Awaited<ReturnType<typeof readSessions>>[number]

/** Named after the read of its drawer that comes next, or has ended it. */
export const sessionState = ({ status, closed_at }: Pick<CashSession, 'status' | 'closed_at'>): string =>
  status === 'open' || !closed_at ? 'OPEN (Y)' : 'CLOSED (Z)'

/** Where its own name doesn't say it. */
const METHODS: Record<string, string> = {
  credit_card: 'Card (Credit)',
  debit_card: 'Card (Debit)',
  eft: 'EFT',
  snapscan: 'SnapScan',
  loyalty: 'Loyalty Points',
  account: 'On Account',
  uber: 'Uber Eats',
  mrd: 'Mr D',
}

export interface TenderShare {
  label: string
  amount: number
  /** In whole percent. */
  share: number
}

/** How a closed day was paid, as its day end has counted it, the largest first. */
export async function readTenders(
  closure: Pick<Closure, 'branch_id' | 'trading_date'>,
): Promise<TenderShare[]> {
  const { data } = await backendClient
    .rpc('payments_of_day', { _branch_id: closure.branch_id, _trading_date: closure.trading_date })
    .throwOnError()
  const total = data.reduce((sum, { amount }) => sum + amount, 0)
  return data
    .filter(({ amount }) => amount !== 0)
    .sort((one, other) => other.amount - one.amount)
    .map(({ method, amount }) => ({
      label: METHODS[method] ?? titled(method),
      amount,
      share: total > 0 ? Math.round((amount / total) * 100) : 0,
    }))
}
