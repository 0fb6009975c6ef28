import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { useAddress } from '@/ui/useAddress'
import type { Period } from './periods'

/** The period of a check, from the address or else up to today. */
export function usePeriod(daysBefore: number) {
  const [params, change] = useAddress()
  const today = sastDateString()
  // Whichever end was chosen first, the earlier day begins.
  const [from, to] = [params.get('from') ?? addDays(today, -daysBefore), params.get('to') ?? today].sort()
  const period: Period = { from: from!, to: to! }
  const choose = (from: TradingDate, to: TradingDate) =>
    change((now) => {
      now.set('from', from)
      now.set('to', to)
    })
  return [period, choose] as const
}
