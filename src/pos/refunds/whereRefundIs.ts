import { isQueuedSale } from '@/device/queue/queueRecords'
import { isRefundLine, normaliseCartLines } from '@/sale/cart/cartLine'
import { readWholeQueue } from '@/terminal/queue/emergencySales'
import { readOrdersOnDevice } from '../held/heldOrders'
import type { Till } from '../till/till'

/**
 * Why a refund that the backend knows as not paid out must not be given once more: this till has it, or has paid it and
 * couldn't send the sale yet. Null when it is nowhere here.
 */
export async function whereRefundIs(till: Till, refundId: string): Promise<string | null> {
  const isIn = (lines: unknown) =>
    normaliseCartLines(lines).some((line) => isRefundLine(line) && line.refund?.id === refundId)
  if (isIn(till.cart.readCart().lines)) {
    return 'This refund is on the order already. Pay the order to give the money back.'
  }
  const queue = await readWholeQueue()
  if (queue.some((item) => isQueuedSale(item) && item.refund_ids?.includes(refundId))) {
    return 'This refund was paid out. The sale is still on its way to the server.'
  }
  const branchId = till.read().place.session?.branch_id
  const held = branchId ? await readOrdersOnDevice(branchId) : []
  return held.some(({ cart_data }) => isIn(cart_data))
    ? 'This refund is in a held order. Recall the order to give the money back.'
    : null
}
