import { backendClient } from '@/core/backendClient'
import type { TradingDate } from '@/shared/tradingDay'
import { type Period, partsOf } from './periods'

export interface TieOutDay {
  id: string
  trading_date: TradingDate
  /** Both without VAT. */
  pos_total: number
  gl_revenue: number
  variance: number
  /** Those at which it doesn't tie. */
  stores: string | null
}

export interface TieOut {
  /** The account of the revenue. */
  account: string | null
  days: TieOutDay[]
}

export const tieOutOf = (bookId: string, { from, to }: Period) => ({
  queryKey: ['journal_entries', 'tie-out', bookId, from, to],
  async queryFn() {
    const whole: TieOut = { account: null, days: [] }
    for (const part of partsOf({ from, to })) {
      const { data } = await backendClient
        .rpc('pos_tie_out', { _book_id: bookId, _from: part.from, _to: part.to })
        .throwOnError()
      const { account, days } = data as unknown as TieOut
      whole.account = account
      whole.days.push(...days)
    }
    return whole
  },
})

/** Two stores may be out by the same amount, one above and one below. */
export const isOut = ({ stores }: Pick<TieOutDay, 'stores'>) => stores !== null

export interface Posted {
  posted: number
  failed: number
}

/** Posts what the books lack, day by day: a month at once would take longer than the backend waits. */
export async function postMissingSales(
  bookId: string,
  days: readonly TradingDate[],
  onDay: (done: number) => void,
): Promise<Posted> {
  const result: Posted = { posted: 0, failed: 0 }
  for (const [done, day] of days.entries()) {
    onDay(done)
    let next: string | undefined
    do {
      const { data } = await backendClient
        .rpc('post_missing_sales', { _book_id: bookId, _day: day, _first_branch_id: next })
        .throwOnError()
      const reply = data as unknown as Posted & { next: string | null }
      result.posted += reply.posted
      result.failed += reply.failed
      next = reply.next ?? undefined
    } while (next)
  }
  return result
}
