import type { CartLine } from '@/sale/cart/cartLine'

/*
 * What a till tells its customer's display. Each message holds all that the customer shall see, so that none depends on
 * one that was lost. A display in the till's own browser hears it on the device too, and goes on without a network.
 */

export type CustomerDisplayCartLine = Pick<
  CartLine,
  'key' | 'name' | 'variantName' | 'quantity' | 'typedUnit' | 'price'
>

/** How far a payment is. */
export interface CustomerDisplayTender {
  /** Null until the customer has said how he pays. */
  method: 'cash' | 'card' | 'split' | null
  /** Below zero where he gets money. */
  total: number
  /** On a card with the tip. */
  tendered: number
  change: number
  splitCash?: number
  splitCard?: number
}

export interface CustomerDisplayThanks {
  /** What he gets back. */
  change: number
  /** It is his refund, and no change. Absent on a till of an earlier release. */
  isRefund?: boolean
}

export interface CustomerDisplaySnapshot {
  businessName: string
  logoUrl: string | null
  cart: CustomerDisplayCartLine[]
  discountAmount: number
  total: number
  tender: CustomerDisplayTender | null
  /** Set while the customer who has just paid is thanked. */
  thanks: CustomerDisplayThanks | null
  /** Somebody has just signed in at the till, and waits for a customer. */
  isWelcoming: boolean
}

export interface CustomerDisplayMessage extends CustomerDisplaySnapshot {
  type: 'snapshot'
  terminalId: string
  /** Of the till. Somebody may have it open twice: the page on which something happened last is right. */
  page: string
  changedAt: number
  /** Both roads bring each message, and one may be slower. */
  number: number
}

/** From a display on the same device. Others say it on a channel of their own. */
export interface CustomerDisplayPresence {
  type: 'presence'
  terminalId: string
}

export const CUSTOMER_DISPLAY_EVENT = 'cd'

/** How often a display says that it is there. Each time the till answers. */
export const CUSTOMER_DISPLAY_PRESENCE_INTERVAL_MS = 15_000
/** Three beats. Who is silent for longer has gone, till or display. */
export const CUSTOMER_DISPLAY_PRESENCE_WINDOW_MS = 45_000

const CUSTOMER_DISPLAY_RELAY_CHANNEL = 'customer-display-relay'

/** To the other windows of this browser. Old ones have no such channel. */
export const openRelay = (): BroadcastChannel | null =>
  typeof BroadcastChannel === 'undefined' ? null : new BroadcastChannel(CUSTOMER_DISPLAY_RELAY_CHANNEL)
