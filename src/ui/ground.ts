import { createContext, use } from 'react'

/**
 * What something stands on. On a page of the back office or the staff's portal a group is a card. Inside a card, in a dialog and on a till it has its ground
 * already, and another frame would only take room.
 */
export const Ground = createContext<'page' | 'card'>('card')

export const CARD = 'rounded-lg border bg-card text-card-foreground shadow-card'

/** Phones are narrow: there a list or a record reaches from edge to edge. */
export const WIDE_CARD = `${CARD} max-sm:-mx-4 max-sm:rounded-none max-sm:border-x-0`

/** The look of a group that has a heading of its own. */
export const useCard = (): string | undefined => (use(Ground) === 'page' ? `${CARD} p-3` : undefined)
