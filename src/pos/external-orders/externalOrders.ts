import type { Row } from '@/core/writes'
import type { KitchenItem } from '@/printing/templates/slipRecord'
import { modifierNames } from '@/shared/modifierNames'
import { formatMoney, spaced } from '@/shared/money'

/*
 * Orders that are handed in from outside, mostly by the members' app. The branch's own web shop and the delivery platforms have
 * lists of their own.
 */

type Order = Row<'external_orders'>
type OrderItem = Pick<Row<'external_order_items'>, 'name' | 'quantity' | 'notes' | 'modifiers'>

export const ORDER_STATE_LABELS = {
  pending: 'New',
  accepted: 'Accepted',
  ready: 'Ready',
  collected: 'Collected',
  cancelled: 'Cancelled',
} as const

export type ExternalOrderState = keyof typeof ORDER_STATE_LABELS

/** Those that the till lists. */
const OPEN_EXTERNAL_ORDER_STATES: readonly ExternalOrderState[] = ['pending', 'accepted', 'ready']

export const ORDER_ACTION_LABELS = {
  accept: 'Accept',
  ready: 'Ready',
  collected: 'Collected',
  decline: 'Decline',
  cancel_void: 'Cancel & void',
} as const

export type ExternalOrderAction = keyof typeof ORDER_ACTION_LABELS

const NEXT_ACTIONS: Record<string, ExternalOrderAction> = {
  pending: 'accept',
  accepted: 'ready',
  ready: 'collected',
}

export const nextOrderAction = (state: string): ExternalOrderAction | undefined => NEXT_ACTIONS[state]

/** Another source shows as it is stored. */
export const ORDER_SOURCE_LABELS: Readonly<Record<string, string>> = {
  customer_app: 'App',
  woocommerce: 'Web shop',
  delivery: 'Delivery',
  web: 'Web',
}

const BANNERS: Record<string, string> = {
  customer_app: 'APP ORDER',
  woocommerce: 'WEB ORDER',
  web: 'WEB ORDER',
  delivery: 'DELIVERY ORDER',
}

export const externalOrderBanner = (source: string | null | undefined): string =>
  BANNERS[source?.toLowerCase() ?? ''] ?? 'APP / WEB ORDER'

/** Besides the changes that the till hears live. */
export const EXTERNAL_ORDER_POLL_MS = 30_000

/** The order is an open tab of the till. */
export const isLinkedToSale = (order: Pick<Order, 'sale_handoff_status' | 'tillora_sale_id'>): boolean =>
  order.sale_handoff_status === 'linked' && Boolean(order.tillora_sale_id)

/** A manager may delete it. */
export const isUnlinkedPendingOrder = (order: Pick<Order, 'state' | 'tillora_sale_id'>): boolean =>
  order.state === 'pending' && !order.tillora_sale_id

const isOpen = ({ state }: Pick<Order, 'state'>) =>
  (OPEN_EXTERNAL_ORDER_STATES as readonly string[]).includes(state)

/** Its unpaid sale would stay behind on the till if the order were only declined. */
export const needsCancelAndVoid = (
  order: Pick<Order, 'state' | 'payment_state' | 'sale_handoff_status' | 'tillora_sale_id'>,
): boolean =>
  isLinkedToSale(order) && isOpen(order) && !['paid', 'refunded'].includes(order.payment_state ?? '')

export const formatOrderAmount = (amount: number | null | undefined, currency: string): string =>
  spaced(formatMoney(amount ?? 0, { prefix: currency === 'ZAR' ? 'R' : `${currency} ` }))

/** "18:30" on the clock of the shop, whatever that of the device says. Empty for a time that is none. */
export function formatPromisedTime(
  time: string | null | undefined,
  timeZone = 'Africa/Johannesburg',
): string {
  const date = new Date(time ?? '')
  if (Number.isNaN(date.getTime())) return ''
  return date.toLocaleTimeString('en-ZA', {
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
    timeZone,
  })
}

export interface CollectionInfo {
  collectionLabel?: string
  collectionTime?: string
}

const NOTHING_TO_COLLECT: CollectionInfo = {}

const COLLECTION_LABELS: Record<string, string | undefined> = {
  collection: 'COLLECTION',
  pickup: 'COLLECTION',
  takeaway: 'COLLECTION',
  take_away: 'COLLECTION',
  dine_in: undefined,
}

/** What stands large on the kitchen's slip and on the receipt. */
export function getCollectionInfo(order: Pick<Order, 'fulfilment_type' | 'promised_at'>): CollectionInfo {
  const type = (order.fulfilment_type ?? '').trim().toLowerCase().replace(/[\s-]/g, '_')
  const collectionLabel = Object.hasOwn(COLLECTION_LABELS, type)
    ? COLLECTION_LABELS[type]
    : type.replaceAll('_', ' ').toUpperCase() || undefined
  const collectionTime = formatPromisedTime(order.promised_at) || undefined
  return collectionLabel || collectionTime ? { collectionLabel, collectionTime } : NOTHING_TO_COLLECT
}

export const toKitchenItems = ({ items }: { items?: readonly OrderItem[] | null }): KitchenItem[] =>
  (items ?? []).map(({ name, quantity, notes, modifiers }) => ({
    productName: name ?? '',
    quantity: Number(quantity ?? 0),
    kitchenStationId: null,
    notes: notes || undefined,
    modifiers: modifierNames(modifiers).map((name) => ({ name })),
  }))
