/*
 * Serves the review of sales that came in late for a branch. One read groups them by till and
 * trading day, a second takes such a group and fetches its single sales, and the answer then goes
 * to a server function that carries it out. The wording for each answer is keyed by the action
 * type of that function, so a new action there fails to compile until it has its texts here.
 */
import { backendClient } from '@/core/backendClient'
import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'

export type LateAction = FunctionInput<'reconcile-late-sales'>['action']

/** What each answer to a late sale is called and does. */
export const LATE_ACTIONS: Record<LateAction, { button: string; title: string; text: string; done: string }> =
  {
    amend_prior: {
      button: 'Amend Prior Day',
      title: 'Amend prior day-end',
      text: 'A corrective journal will be posted against the original trading date, and the day-end Z-report will be marked as amended.',
      done: 'Prior day-end amended — corrective journal posted',
    },
    roll_forward: {
      button: 'Roll Into Today',
      title: 'Roll sale forward',
      text: "The sale will be re-dated to today's trading date and included in the next branch day-end.",
      done: "Sale rolled into today's trading",
    },
    discard: {
      button: 'Discard',
      title: 'Discard late sale',
      text: 'The sale will NOT be posted to the books. This action is fully audit-logged.',
      done: 'Late sale discarded (audit logged)',
    },
  }

/** What came late from one till for one day. */
export async function readLateSales(branchId: string) {
  const { data } = await backendClient.rpc('late_sales_by_till', { _branch_id: branchId }).throwOnError()
  return data
}
export type LateTill = Awaited<ReturnType<typeof readLateSales>>[number]

/** Nobody judges more of them one by one. */
const SINGLE_SALES = 200

/**
 * Oldest first and cut at the limit: of 250 waiting sales the newest 50 are left out.
 */
export async function readLateSalesOfTill(branchId: string, { terminal_id, trading_date }: LateTill) {
  const query = backendClient
    .from('late_sales_reconciliation_queue')
    .select('id, sale_id, client_sale_id, amount, payment_method, reason')
    .eq('branch_id', branchId)
    .eq('status', 'awaiting_review')
    .eq('original_trading_date', trading_date)
    .order('created_at')
    .limit(SINGLE_SALES)
  // Sales without a till need `is`, because in SQL a comparison with null by equality matches no
  // row.
  const ofTill = terminal_id ? query.eq('terminal_id', terminal_id) : query.is('terminal_id', null)
  const { data } = await ofTill.throwOnError()
  return data
}

export interface LateAnswer {
  branchId: string
  queueId: string
  action: LateAction
  notes: string
  wholeTill: boolean
}

/**
 * Notes of nothing but blanks are sent as null.
 */
export const settleLateSales = ({ notes, ...answer }: LateAnswer) =>
  callServerFunction(
    'reconcile-late-sales',
    { ...answer, notes: notes.trim() || null },
    { fallback: 'Reconcile failed', mustConfirm: true },
  )
