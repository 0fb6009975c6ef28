import { storedJson } from '@/shared/stored'
import type { HeldOrder } from './heldOrders'

/*
 * Orders that this till has asked for and not had on its screen yet. When the answer is lost the backend may have given
 * the order away, to this till: it would be in no list and on no screen. So it stays in this till's list, and the next
 * request is known by its time.
 */

const STORAGE_KEY = 'tillora.heldOrderRecalls'

interface Recall {
  branchId: string
  recalledAt: string
  order: HeldOrder
}

const readRecalls = () => storedJson<Record<string, Recall>>(STORAGE_KEY, {})

function writeRecalls(recalls: Record<string, Recall>): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(recalls))
  } catch (error) {
    console.warn('[heldOrders] recall not noted:', error)
  }
}

/** The time by which the backend tells this till's request from another's, the same for every attempt. */
export function recallOf(branchId: string, order: HeldOrder, now: Date): string {
  const recalls = readRecalls()
  const known = recalls[order.id]
  if (known) return known.recalledAt
  // Two tills may ask in the same millisecond.
  const microseconds = String(crypto.getRandomValues(new Uint16Array(1))[0]! % 1000).padStart(3, '0')
  const recalledAt = now.toISOString().replace('Z', `${microseconds}Z`)
  writeRecalls({ ...recalls, [order.id]: { branchId, recalledAt, order } })
  return recalledAt
}

export function forgetRecall(orderId: string): void {
  const { [orderId]: settled, ...others } = readRecalls()
  if (settled) writeRecalls(others)
}

export const unansweredRecalls = (branchId: string): HeldOrder[] =>
  Object.values(readRecalls())
    .filter((recall) => recall.branchId === branchId)
    .map(({ order }) => order)
