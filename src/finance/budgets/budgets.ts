import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { roundCents } from '@/shared/money'
import { isHeading } from '../ledger/accounts'
import { amountOf, readLedger } from '../statements/statements'

export const fiscalPeriodsOf = (bookId: string) => ({
  queryKey: ['fiscal_periods', 'of-book', bookId],
  async queryFn() {
    const { data } = await backendClient
      .from('fiscal_periods')
      .select('id, name, start_date, end_date')
      .eq('book_id', bookId)
      .order('start_date', { ascending: false })
      .throwOnError()
    return data
  },
})
export type FiscalPeriod = Awaited<ReturnType<ReturnType<typeof fiscalPeriodsOf>['queryFn']>>[number]

/** An account of revenue or expenses in a fiscal period, above zero on its own side. */
export interface BudgetLine {
  id: string
  code: string
  name: string
  type: 'revenue' | 'expense'
  /** Takes no lines, and so no budget. */
  isHeading: boolean
  budget: number
  /** What moved in the period. */
  actual: number
}

export const budgetLinesOf = (bookId: string, period: FiscalPeriod | undefined) => ({
  queryKey: ['budgets', 'lines', bookId, period],
  async queryFn(): Promise<BudgetLine[]> {
    if (!period) return []
    const [{ accounts }, budgets] = await Promise.all([
      readLedger(bookId, period.start_date, period.end_date),
      readAllPages((from, to) =>
        backendClient
          .from('budgets')
          .select('account_id, amount')
          .eq('book_id', bookId)
          .eq('fiscal_period_id', period.id)
          .order('id')
          .range(from, to),
      ),
    ])
    const amounts = new Map(budgets.map(({ account_id, amount }) => [account_id, amount]))
    return accounts.flatMap((account) => {
      const { id, account_code: code, name, account_type: type } = account
      if (!id || (type !== 'revenue' && type !== 'expense')) return []
      const line = { id, code, name, type, isHeading: isHeading(account) } as const
      return [{ ...line, budget: amounts.get(id) ?? 0, actual: amountOf(account, 'moved') }]
    })
  },
})

/** In percent of a budget; null where there is none. */
const partOf = (amount: number, budget: number) => (budget > 0 ? (amount / budget) * 100 : null)

export function varianceOf({ type, budget, actual }: Pick<BudgetLine, 'type' | 'budget' | 'actual'>) {
  const variance = roundCents(actual - budget)
  return {
    variance,
    percent: partOf(variance, budget),
    used: partOf(actual, budget),
    isAdverse: type === 'expense' ? variance > 0 : variance < 0,
  }
}

interface BudgetChange {
  bookId: string
  periodId: string
  /** By account. An emptied one loses its budget. */
  amounts: Record<string, number | null>
}

export async function saveBudgets({ bookId, periodId, amounts }: BudgetChange): Promise<void> {
  await backendClient
    .rpc('save_budgets', { _book_id: bookId, _fiscal_period_id: periodId, _amounts: amounts })
    .throwOnError()
}
