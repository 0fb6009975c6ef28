import { backendClient } from '@/core/backendClient'
import { type Row, updateExpected } from '@/core/writes'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { addOnce, type Store } from './registers'

export type CfrReturn = Row<'fc_cfr_returns'>

export const RETURN_TYPES = [
  { value: 'saps_350a', label: 'SAPS 350(a) — firearms' },
  { value: 'saps_350b', label: 'SAPS 350(b) — ammunition' },
]

export const SUBMISSION_METHODS = [
  { value: 'email', label: 'Email' },
  { value: 'hand_delivery', label: 'Hand delivery' },
  { value: 'portal', label: 'Portal upload' },
  { value: 'post', label: 'Post' },
]

export interface Week {
  start: TradingDate
  end: TradingDate
}

const DAY_MS = 24 * 60 * 60 * 1000
const DAYS_TO_SUBMIT = 7
const WEEKS_LOOKED_BACK = 8

/** The week that holds a day, from Monday to Sunday. */
export function cfrWeekRange(date: Date = new Date()): Week {
  const today = sastDateString(date)
  const daysSinceMonday = (new Date(today).getUTCDay() + 6) % 7
  const start = addDays(today, -daysSinceMonday)
  return { start, end: addDays(start, 6) }
}

/** Below zero once the day on which the return was due is over. */
export const daysUntilReturnDue = (end: TradingDate): number =>
  Math.ceil((Date.parse(addDays(end, DAYS_TO_SUBMIT)) - Date.now()) / DAY_MS)

type Returned = Pick<CfrReturn, 'return_type' | 'period_start' | 'period_end' | 'submitted_at'>

/** Both forms have to reach the register, also with nothing on them. */
const isSubmitted = ({ start, end }: Week, returns: readonly Returned[]) =>
  RETURN_TYPES.every(({ value }) =>
    returns.some(
      (made) =>
        made.return_type === value &&
        made.period_start === start &&
        made.period_end === end &&
        made.submitted_at !== null,
    ),
  )

/** The past weeks that nobody has submitted, the latest first. */
export function openWeeks(returns: readonly Returned[]): Week[] {
  return Array.from({ length: WEEKS_LOOKED_BACK }, (_, index) =>
    cfrWeekRange(new Date(Date.now() - (index + 1) * 7 * DAY_MS)),
  ).filter((week) => !isSubmitted(week, returns))
}

export const returnsOf = (branchId: string) => () =>
  backendClient.from('fc_cfr_returns').select().eq('branch_id', branchId)

/** Those that tell which weeks are open. */
export const recentReturnsQuery = (branchId: string) => ({
  queryKey: ['fc_cfr_returns', 'recent', branchId],
  queryFn: async () => {
    const { data } = await returnsOf(branchId)()
      .gte('period_start', cfrWeekRange(new Date(Date.now() - WEEKS_LOOKED_BACK * 7 * DAY_MS)).start)
      .throwOnError()
    return data
  },
})

export interface ReturnWanted extends Week {
  type: string
  isNil: boolean
}

/** The backend brings the registers up to date and counts their rows. */
export const generateCfrReturn = (store: Store, id: string, { type, isNil, start, end }: ReturnWanted) =>
  addOnce('fc_cfr_returns', {
    id,
    tenant_id: store.tenantId,
    branch_id: store.branchId,
    return_type: type,
    period_start: start,
    period_end: end,
    is_nil: isNil,
  })

export interface Submission {
  method: string
  submittedTo: string
  reference: string
}

/** Once: what was submitted is evidence. */
export function recordSubmission(id: string, { method, submittedTo, reference }: Submission) {
  const now = new Date().toISOString()
  return updateExpected(
    'fc_cfr_returns',
    id,
    { submitted_at: null },
    {
      submitted_at: now,
      submitted_to: submittedTo,
      submission_method: method,
      acknowledgement_ref: reference.trim() || null,
      acknowledged_at: reference.trim() ? now : null,
    },
  )
}
