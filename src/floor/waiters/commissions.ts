import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

/** All of them, the latest first: a waiter who was never paid must not fall off the end of the list. */
export const commissionsOf = (branchId: string) => ({
  queryKey: ['waiter_commissions', branchId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('waiter_commissions')
        .select('*, waiter:profiles!user_id(full_name)')
        .eq('branch_id', branchId)
        .order('period_end', { ascending: false })
        .order('id')
        .range(from, to),
    ),
  enabled: branchId !== '',
})

export type Commission = Awaited<ReturnType<ReturnType<typeof commissionsOf>['queryFn']>>[number]

type Earned = Pick<Commission, 'commission_amount' | 'tips_collected'>

export const totalOf = ({ commission_amount, tips_collected }: Earned) => commission_amount + tips_collected

/** What waiters are still to get. */
export const pendingPayout = (commissions: readonly (Earned & Pick<Commission, 'status'>)[]): number =>
  commissions.filter(({ status }) => status === 'pending').reduce((sum, row) => sum + totalOf(row), 0)

/** For the amounts that stand on the screen: the backend refuses it where they, or the state, have changed. */
export async function payOut({ id, commission_amount, tips_collected }: Earned & { id: string }) {
  await backendClient
    .rpc('pay_waiter_commission', {
      _commission_id: id,
      _commission_amount: commission_amount,
      _tips_collected: tips_collected,
    })
    .throwOnError()
}
