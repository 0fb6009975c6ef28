import { useQuery } from '@tanstack/react-query'
import { useSearchParams } from 'react-router'
import { LEADS_AWAY } from '@/ui/record/useLeaveGuard'
import { fiscalPeriodsOf } from './budgets'

/** The fiscal period that the address names: whoever follows a figure comes back to it. */
export function useFiscalPeriod(bookId: string) {
  const [params, setParams] = useSearchParams()
  const { data: periods, error, refetch } = useQuery(fiscalPeriodsOf(bookId))
  return {
    periods,
    error,
    refetch,
    chosen: periods?.find(({ id }) => id === params.get('period')),
    choose: (id: string) =>
      setParams(
        (now) => {
          now.set('period', id)
          return now
        },
        { replace: true, preventScrollReset: true, state: LEADS_AWAY },
      ),
  }
}
