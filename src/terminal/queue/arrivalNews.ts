import type { ActionReply } from '@/device/terminalProxy'
import type { SaleSyncPayload } from '@/sale/saleRows'
import { notify } from '@/ui/layers/toast'

/** The cashier may be busy with the next customer, and guests of the last one are concerned. */
const SHOWN_MS = 60_000

type Arrived = Pick<ActionReply<'sync_sale'>, 'order_number' | 'warning' | 'leftOpen'>

/** Tells whoever took the money what only the backend knew, also when the sale has waited for hours. */
export function tellOfArrival(
  { held_order_ids }: Pick<SaleSyncPayload, 'held_order_ids'>,
  { order_number, warning, leftOpen }: Arrived,
): void {
  const options = { duration: SHOWN_MS, closeButton: true }
  if (leftOpen) {
    const { tableNumber, orderNumber, goods } = leftOpen
    notify.warning(`${tableNumber ? `Table ${tableNumber}` : `Order ${orderNumber}`} is still open`, {
      ...options,
      description: `Another till had added to it. Not paid yet: ${goods}`,
    })
  }
  if (warning && held_order_ids?.length) {
    notify.warning(`Order ${order_number} may have been paid twice`, { ...options, description: warning })
  }
}
