import { queryClient } from '@/core/routes/queryClient'
import { ServerFunctionError } from '@/core/serverFunctions'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import { type ActionFields, askAtTill } from '@/device/terminalProxy'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'

export type PaymentType = ActionFields<'change_payment_type'>['method']

export const PAYMENT_TYPES: Record<PaymentType, string> = {
  cash: 'Cash',
  card: 'Card',
  eft: 'EFT',
  voucher: 'Voucher',
  account: 'On Account',
}

/** A paid sale whose payment may have been rung up as the wrong one. */
export interface PaidSale {
  id: string
  order_number: string | null
  payment_method: string | null
  total_amount: number
}

const ANSWER_LIMIT_MS = 10_000

const isAccount = (method: string | null) => method === 'account'

export const isAccountChange = (one: string | null, other: string | null) =>
  isAccount(one) !== isAccount(other)

/** Takes a manager's PIN. False when the payment stays as it was; the cashier has been told why. */
export async function changePaymentType(
  till: Till,
  sale: PaidSale,
  method: PaymentType,
  reason: string,
): Promise<boolean> {
  if (method === sale.payment_method) {
    notify.error('Pick a different payment method')
    return false
  }
  if (!reason.trim()) {
    notify.error('Reason is required for the audit trail')
    return false
  }
  const { place, staff } = till.read()
  const branchId = place.session?.branch_id
  if (!branchId) return false
  const fields = { saleId: sale.id, method, reason: reason.trim(), staffId: staff.activeWaiter?.id }
  const ask = (approval?: ActionFields<'change_payment_type'>['approval']) =>
    askAtTill('change_payment_type', branchId, { ...fields, approval }, { timeoutMs: ANSWER_LIMIT_MS })
  try {
    // What stands in the way is said before anybody fetches a manager.
    let reply = await ask().catch(nullWhereManagerIsNeeded)
    if (!reply) {
      const manager = await till.ask('managerOverride', {
        permission: 'change_payment_type',
        title: 'Manager PIN required',
        description: 'A manager must authorise payment type corrections.',
        onlineOnly: true,
      })
      if (!manager?.userId || !manager.approvalId) return false
      reply = await ask({ managerId: manager.userId, approvalId: manager.approvalId })
    }
    const { was, isCounted } = reply
    notify.success(`Payment type changed: ${sale.payment_method ?? was ?? '—'} → ${method}`, {
      description: outcome(isAccountChange(was, method), isCounted),
    })
  } catch (error) {
    notify.error('Failed to update payment type', { description: failureText(error) })
    return false
  }
  void queryClient.invalidateQueries({ queryKey: ['sales'] })
  // What the drawer must hold is counted from this device's own copies. A pull that was under way may lack the change.
  void pullSalesDelta(branchId).then(() => pullSalesDelta(branchId))
  return true
}

function nullWhereManagerIsNeeded(error: unknown): null {
  if (error instanceof ServerFunctionError && error.reply.code === 'APPROVAL_NEEDED') return null
  throw error
}

function outcome(isAccountSale: boolean, isCounted: boolean): string {
  const cashUp = isCounted
    ? 'The shift was counted already: its cash-up keeps the old payment type.'
    : 'Cash-up expected tenders updated.'
  if (!isAccountSale) return cashUp
  const ledger = "The customer's account and the ledger have followed."
  return isCounted ? `${cashUp} ${ledger}` : ledger
}
