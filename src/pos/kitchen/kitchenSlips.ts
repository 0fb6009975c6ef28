import { reportSlips } from '@/printing/kitchen/reportPrintIssue'
import { routeKitchenTicket } from '@/printing/kitchen/routeKitchenTicket'
import type { KitchenTicket } from '@/sale/kitchenTicket'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'

/** Prints a round where it is prepared. Tells of what didn't come out, and how many slips did; never fails. */
export async function printRound(
  { items, ...order }: KitchenTicket,
  { isOffline, mayBeCopy }: { isOffline: boolean; mayBeCopy: boolean },
): Promise<number> {
  try {
    const result = await routeKitchenTicket(
      items,
      { ...order, mayBeCopy },
      // Without a line the order stays with the waiter until a slip is out.
      { forceLocal: isOffline, mayWait: !isOffline },
    )
    const { printed, skipped, errors } = result
    if (printed === 0 && (errors.length === 0 || skipped === items.length)) {
      console.info('No kitchen printers configured — KDS-only mode')
    } else if (errors.length > 0) {
      console.warn('Kitchen print warnings:', errors)
      // Without a line the waiter still has the order on his screen, and is told so.
      if (printed > 0 || !isOffline) reportSlips(result, order.orderNumber)
    }
    return printed
  } catch (error) {
    console.error('Kitchen print routing failed:', error)
    notify.error(`Kitchen printer error: ${failureText(error)}`)
    return 0
  }
}
