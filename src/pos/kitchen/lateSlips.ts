import { backendNow } from '@/terminal/backendClock'
import type { ActionReply } from '@/terminal/terminalProxy'
import { kitchenTicket } from '../sale/kitchenTicket'
import { printRound } from './kitchenSlips'

/**
 * Prints what an earlier attempt has sent to the kitchen's screens, where its answer was lost and no slip came out: the
 * line broke and the printer had no paper, or the power went.
 */
export function printLate(
  { order, sent }: Pick<ActionReply<'save_order'>, 'order' | 'sent'>,
  waiterName?: string | null,
): void {
  if (!order || sent.length === 0) return
  const { sale } = order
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
