import { roundCents } from '@/shared/money'

type Amount = number | null | undefined

interface CountedCash {
  opening_float?: Amount
  cash_sales?: Amount
  cash_expected?: Amount
  other_days_cash?: Amount
}

export const CASH_TAKEN_OUT = 'Paid out, or in a drawer of another day-end'

/** What leads from the float and the cash sales to the cash that was expected. Without it a report doesn't add up. */
export function cashTakenOut(closure: CountedCash | null | undefined): number {
  if (closure?.cash_expected == null) return 0
  const [expected, float, sales, others] = [
    closure.cash_expected,
    closure.opening_float,
    closure.cash_sales,
    closure.other_days_cash,
  ].map((amount) => Number(amount ?? 0)) as [number, number, number, number]
  return roundCents(expected - float - sales - others)
}
