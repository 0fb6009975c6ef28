import { useQuery } from '@tanstack/react-query'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { fiscalPeriodsOf } from './budgets'

/** The fiscal period that the address names: whoever follows a figure comes back to it. */
export function useFiscalPeriod(bookId: string) {
  const [params, change] = useAddress()
  const { data: periods, error, refetch } = useQuery(fiscalPeriodsOf(bookId))
  return {
    periods,
    error,
    refetch,
    chosen: periods?.find(({ id }) => id === params.get('period')),
    choose: (id: string) => change((now) => now.set('period', id), LEADS_AWAY),
  }
}
