import { callServerFunction } from '@/core/serverFunctions'
import { isNoConnection } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { storedList } from '@/shared/stored'

/*
 * Web orders that this till gives back. Until the backend has heard of it, no slip comes out for the order and it waits for a
 * cart that is gone: so the till says it again until it is answered, after a power cut too.
 */

interface Return {
  branchId: string
  orderId: string
  /** The kitchen has been told by this till. */
  isWithKitchen: boolean
}

const RETURNS_KEY = 'tillora_web_orders_to_return'

function keep(change: (returns: Return[]) => Return[]): void {
  try {
    localStorage.setItem(RETURNS_KEY, JSON.stringify(change(storedList<Return>(RETURNS_KEY))))
  } catch {
    // Another till can still take the order over.
  }
}

/** For an order that has come to the screen again. */
export const keepWebOrder = (orderId: string): void =>
  keep((returns) => returns.filter((each) => each.orderId !== orderId))

export function returnWebOrder(branchId: string, orderId: string, isWithKitchen: boolean): void {
  keep((returns) => [
    ...returns.filter((each) => each.orderId !== orderId),
    { branchId, orderId, isWithKitchen },
  ])
  void sendWebReturns()
}

let sending: Promise<void> = Promise.resolve()

/** Resolves once nothing of it is on its way any more. */
export function sendWebReturns(): Promise<void> {
  sending = sending.then(sendAll)
  return sending
}

async function sendAll(): Promise<void> {
  for (const { branchId, orderId, isWithKitchen } of storedList<Return>(RETURNS_KEY)) {
    const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
    const release = { orderId, action: 'release', branchId, terminalAuth, isWithKitchen } as const
    try {
      await callServerFunction('woocommerce-update-order-status', release, { mustConfirm: true })
    } catch (error) {
      if (isNoConnection(error)) return
      console.warn('[POS] online order not given back:', error)
    }
    keepWebOrder(orderId)
  }
}
