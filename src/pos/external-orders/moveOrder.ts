import { callServerFunction } from '@/core/serverFunctions'
import { getTerminalAuth } from '@/device/terminalAuth'
import { newId } from '@/shared/ids'
import type { Till } from '../till/till'
import { allowAtTill, wordOf } from '../till/tillRights'
import type { ExternalOrderAction } from './externalOrders'
import type { ExternalOrder } from './useExternalOrders'

/** Whose word a till has for taking an order away. */
export interface Allowed {
  staffId?: string | null
  approval?: { managerId: string; approvalId: string }
}

/** Asks for a manager where the person at the till may not void. The backend looks at it again. */
export async function askWhoAllows(till: Till): Promise<Allowed | null> {
  const allowance = await allowAtTill(till, 'void_transactions', {
    title: 'Manager approval — cancel order',
    description: 'A manager PIN is required to delete or cancel & void an app or web order.',
    onlineOnly: true,
  })
  return allowance && wordOf(allowance)
}

/** Requests without an answer: the next attempt must be known as the same one. */
const unanswered = new Map<string, string>()

/** Has the backend move an order on. Throws its refusal. */
export async function moveOrder(
  { id, branch_id: branchId }: Pick<ExternalOrder, 'id' | 'branch_id'>,
  action: ExternalOrderAction,
  more: { reason?: string; allowed?: Allowed } = {},
) {
  const attempt = `${id} ${action}`
  const requestId = unanswered.get(attempt) ?? newId()
  unanswered.set(attempt, requestId)
  const reply = await callServerFunction(
    'external-order-action',
    { orderId: id, action, requestId, branchId, terminalAuth: getTerminalAuth({ branchId }), ...more },
    { fallback: 'Could not update the order', mustConfirm: true },
  )
  unanswered.delete(attempt)
  return reply
}
