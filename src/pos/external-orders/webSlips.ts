import { reportSlips } from '@/printing/kitchen/reportPrintIssue'
import { routeKitchenTicket } from '@/printing/kitchen/routeKitchenTicket'
import { logTerminalActivity } from '@/terminal/activityLog/activityLog'
import { getTerminalAuth } from '@/terminal/terminalAuth'
import { type ActionReply, askTerminalProxy } from '@/terminal/terminalProxy'

type WebSlip = NonNullable<ActionReply<'claim_web_slip'>['slip']>

const ORDER_TYPES: Record<string, string> = {
  delivery: 'ONLINE / DELIVERY',
  dine_in: 'ONLINE / DINE-IN',
}

/** How many slips the kitchen has, or null when it may have none. */
async function printWebSlip(branchId: string, slip: WebSlip): Promise<number | null> {
  const { orderId, isCancelled, number, items, fulfilmentType } = slip
  const result = await routeKitchenTicket(
    items.map(({ name, quantity, choices, kitchenStationId }) => ({
      productName: name,
      quantity,
      kitchenStationId,
      modifiers: choices.map((choice) => ({ name: choice })),
    })),
    {
      branchId,
      saleId: orderId,
      orderNumber: number.replace('#', ''),
      orderType: ORDER_TYPES[fulfilmentType ?? ''] ?? 'ONLINE / COLLECT',
      waiterName: slip.customerName || 'ONLINE',
      orderNote: slip.customerNote,
      sentAt: slip.orderedAt,
      mayBeCopy: slip.mayBeCopy,
      ...(isCancelled && { collectionLabel: 'CANCELLED' }),
    },
  )
  const { errors } = result
  logTerminalActivity(
    'sale',
    isCancelled
      ? `Kitchen told that online order ${number} is cancelled`
      : `Online order ${number} auto-printed to kitchen`,
    { ...result },
    errors.length > 0 ? 'warn' : 'success',
  )
  // A kitchen without a printer has nothing that could fail.
  if (result.printed === 0 && result.skipped === items.length) return 0
  if (errors.length === 0) return result.printed
  reportSlips(result, number)
  return null
}

let isPrinting = false

/**
 * Tells the kitchen of all web orders that no till has told it of. What doesn't come out is tried again in a minute, by
 * whichever till asks first.
 */
export async function printWebSlips(branchId: string): Promise<void> {
  const terminalAuth = getTerminalAuth({ branchId })
  if (!terminalAuth || isPrinting) return
  isPrinting = true
  try {
    for (;;) {
      const { slip } = await askTerminalProxy('claim_web_slip', terminalAuth, {})
      if (!slip) return
      const { orderId, isCancelled, mayBeCopy } = slip
      const slips = await printWebSlip(branchId, slip)
      // The slip of another till may be out: nobody can say that the kitchen has none.
      if (slips === null && mayBeCopy) continue
      await askTerminalProxy('confirm_web_slip', terminalAuth, { orderId, isCancelled, slips })
    }
  } catch (error) {
    console.error('[WooKitchenAutoPrint] failed:', error)
  } finally {
    isPrinting = false
  }
}
