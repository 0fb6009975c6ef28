import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'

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

const TENDERS = {
  cash: 'Cash',
  card: 'Card',
  eft: 'EFT',
  voucher: 'Voucher',
  account: 'On Account',
  wallet: 'Wallet',
  other: 'Other',
} as const

export interface TenderShare {
  label: string
  amount: number
  /** In whole percent. */
  share: number
}

/** How a closed day was paid, as its day end has counted it, the largest first. */
export async function readTenders({
  branch_id,
  trading_date,
}: Pick<Closure, 'branch_id' | 'trading_date'>): Promise<TenderShare[]> {
  const { data } = await backendClient
    .rpc('sales_by_day', {
      _branch_ids: [branch_id],
      _from: trading_date,
      _to: trading_date,
      _as_closed: true,
    })
    .throwOnError()
  const [day] = data
  if (!day) return []
  return Object.entries(TENDERS)
    .map(([tender, label]) => ({ label, amount: day[tender as keyof typeof TENDERS] }))
    .filter(({ amount }) => amount !== 0)
    .sort((one, other) => other.amount - one.amount)
    .map((part) => ({ ...part, share: day.total > 0 ? Math.round((part.amount / day.total) * 100) : 0 }))
}
