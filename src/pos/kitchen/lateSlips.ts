import { backendNow } from '@/device/backendClock'
import type { ActionReply } from '@/device/terminalProxy'
import { kitchenTicket } from '@/sale/kitchenTicket'
import { printRound } from './kitchenSlips'

/**
 * Prints what an earlier attempt has sent to the kitchen's screens, where its answer was lost and no slip came out: the
 * line broke and the printer had no paper, or the power went. Another till may have been paid for it since.
 */
export function printLate(
  { order, sent, sentOf }: Pick<ActionReply<'save_order'>, 'order' | 'sent' | 'sentOf'>,
  waiterName?: string | null,
): void {
  const sale = sentOf ?? order?.sale
  if (!sale || sent.length === 0) return
  const ticket = kitchenTicket(
    {
      branchId: sale.branch_id,
      saleId: sale.id,
      orderNumber: sale.order_number,
      tableNumber: sale.table_number,
      orderType: sale.order_type ?? 'dine-in',
      waiterName,
      sentAt: backendNow(),
    },
    sent,
  )
  void printRound(ticket, { isOffline: false, mayBeCopy: true })
}
