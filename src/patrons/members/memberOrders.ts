import { roundCents } from '@/shared/money'
import type { CentreReply } from '../app/appOperations'

type Orders = CentreReply<'patron_360'>['orders']

const ORDERS_SHOWN = 30

const toCents = (amount: number) => Math.round(roundCents(amount) * 100)

/** Orders from the app and sales at tills in one list, the newest first. */
export function ordersOf({ app, inStore }: Orders) {
  const orders = [
    ...app.map(({ order_number, state, fulfilment_type, payment_state, total, ...order }) => ({
      ...order,
      title: `App order ${order_number ?? ''} — ${state}`,
      detail: [fulfilment_type, payment_state && `payment ${payment_state}`].filter(Boolean).join(' · '),
      amount: total,
    })),
    ...inStore.map(({ payment_method, total_amount, ...sale }) => ({
      ...sale,
      title: total_amount < 0 ? 'Refund in store' : 'In-store sale',
      detail: payment_method ?? '',
      amount: total_amount,
    })),
  ]
  return orders
    .sort((one, other) => Date.parse(other.created_at) - Date.parse(one.created_at))
    .slice(0, ORDERS_SHOWN)
    .map(({ id, title, detail, created_at, amount, items }) => ({
      id,
      title,
      detail,
      at: created_at,
      amountCents: toCents(amount),
      items: items.map(({ name, quantity, subtotal }, place) => ({
        id: `${id}-${place}`,
        name: name ?? 'Item',
        quantity: Number(quantity) || 0,
        amountCents: toCents(subtotal ?? 0),
      })),
    }))
}
