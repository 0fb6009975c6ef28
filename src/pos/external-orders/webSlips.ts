import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionReply, askTerminalProxy } from '@/device/terminalProxy'
import { reportSlips } from '@/printing/kitchen/reportPrintIssue'
import { routeKitchenTicket } from '@/printing/kitchen/routeKitchenTicket'
import { markAsCopies } from '@/printing/queue/waitingJobs'

type WebSlip = NonNullable<ActionReply<'claim_web_slip'>['slip']>

const ORDER_TYPES: Record<string, string> = {
  delivery: 'ONLINE / DELIVERY',
  dine_in: 'ONLINE / DINE-IN',
}

interface Told {
  /** How many slips the kitchen has, or gets from this device. Null when it has none. */
  slips: number | null
  waiting: readonly string[]
}

async function printWebSlip(branchId: string, slip: WebSlip): Promise<Told> {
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
  const { printed, errors, waiting = [] } = result
  logTerminalActivity(
    'sale',
    isCancelled
      ? `Kitchen told that online order ${number} is cancelled`
      : `Online order ${number} auto-printed to kitchen`,
    { ...result },
    errors.length > 0 ? 'warn' : 'success',
  )
  // A kitchen without a printer has nothing that could fail.
  if (printed === 0 && result.skipped === items.length) return { slips: 0, waiting }
  if (errors.length > 0) reportSlips(result, number)
  // Where one station has its slip, or gets it as soon as there is a line, a second round would tell it once more.
  const slips = printed + waiting.length
  return { slips: errors.length === 0 || slips > 0 ? slips : null, waiting }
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
      const { slips, waiting } = await printWebSlip(branchId, slip)
      // The slip of another till may be out: nobody can say that the kitchen has none.
      if (slips === null && mayBeCopy) continue
      const confirming = askTerminalProxy('confirm_web_slip', terminalAuth, { orderId, isCancelled, slips })
      // Another till takes the order over, and may be faster than what waits here.
      await confirming.catch((error) => markAsCopies(waiting).finally(() => Promise.reject(error)))
    }
  } catch (error) {
    console.error('[WooKitchenAutoPrint] failed:', error)
  } finally {
    isPrinting = false
  }
}
