import { useQuery } from '@tanstack/react-query'
import { BALANCES, type DailyBalance, readBalanceIssues } from './balances'

/** The sales that put the day at fault. */
export const useBalanceIssues = ({ branch_id: branchId, trading_date: date }: DailyBalance) =>
  useQuery({
    queryKey: [BALANCES, branchId, date, 'issues'],
    queryFn: () => readBalanceIssues(branchId, date),
  })
