import { z } from 'zod'
import { roundCents } from '../../src/shared/money'

/*
 * An order as a web shop describes it, brought into the form in which it is stored. Amounts arrive as texts without VAT, with
 * the VAT beside them, and times without a zone.
 */

const amount = z.coerce.number().catch(0)
const text = z.string().nullish()

const charge = z.looseObject({
  name: text,
  method_title: text,
  method_id: text,
  total: amount,
  total_tax: amount,
})

const shopOrder = z.looseObject({
  id: z.number().int(),
  number: z.coerce.string().nullish(),
  status: z.string(),
  currency: text,
  date_created_gmt: text,
  date_modified_gmt: text,
  date_paid_gmt: text,
  total: amount,
  payment_method: text,
  customer_note: text,
  billing: z.looseObject({ first_name: text, last_name: text, email: text, phone: text }).nullish(),
  line_items: z
    .array(
      z.looseObject({
        name: text,
        sku: text,
        product_id: z.number().nullish(),
        variation_id: z.number().nullish(),
        quantity: amount,
        total: amount,
        total_tax: amount,
        meta_data: z
          .array(z.looseObject({ key: text, display_key: z.unknown(), display_value: z.unknown() }))
          .nullish(),
      }),
    )
    .default([]),
  shipping_lines: z.array(charge).default([]),
  fee_lines: z.array(charge).default([]),
  refunds: z.array(z.looseObject({ total: amount })).default([]),
})

type ShopOrder = z.output<typeof shopOrder>

interface Line {
  name: string
  sku?: string | null
  wc_product_id?: number | null
  wc_variation_id?: number | null
  quantity: number
  unit_price: number
  line_total: number
  choices?: string[]
  is_charge?: true
}

const timeOf = (gmt: string | null | undefined) => (gmt ? `${gmt.replace(/Z$/, '')}Z` : null)

/** What `internal.take_web_order` takes. Throws for what is no order. */
export function readShopOrder(payload: unknown) {
  const order = shopOrder.parse(payload)
  const { billing } = order
  const total = roundCents(order.refunds.reduce((sum, refund) => sum - Math.abs(refund.total), order.total))
  return {
    wc_order_id: order.id,
    wc_order_number: order.number || String(order.id),
    wc_status: order.status,
    currency: order.currency,
    received_at: timeOf(order.date_created_gmt),
    modified_at: timeOf(order.date_modified_gmt),
    paid_at: timeOf(order.date_paid_gmt),
    payment_method: order.payment_method || null,
    fulfilment_type: isDelivered(order) ? 'delivery' : 'collection',
    total,
    customer_name: [billing?.first_name, billing?.last_name].filter(Boolean).join(' ') || null,
    customer_email: billing?.email || null,
    customer_phone: billing?.phone || null,
    customer_note: order.customer_note || null,
    items: comeTo(total, linesOf(order)),
  }
}

const isDelivered = ({ shipping_lines }: ShopOrder) =>
  shipping_lines.some(({ method_id }) => !/pickup/.test(method_id ?? ''))

function linesOf({ line_items, shipping_lines, fee_lines }: ShopOrder): Line[] {
  const goods = line_items.map((item): Line => {
    const line_total = roundCents(item.total + item.total_tax)
    const quantity = item.quantity || 1
    return {
      name: item.name || 'Item',
      sku: item.sku || null,
      wc_product_id: item.product_id,
      wc_variation_id: item.variation_id,
      quantity,
      unit_price: roundCents(line_total / quantity),
      line_total,
      choices: choicesOf(item.meta_data ?? []),
    }
  })
  const charges = [...shipping_lines, ...fee_lines].map(({ name, method_title, total, total_tax }) =>
    chargeOf(name || method_title || 'Delivery', roundCents(total + total_tax)),
  )
  return [...goods, ...charges.filter(({ line_total }) => line_total !== 0)]
}

const chargeOf = (name: string, amount: number): Line => ({
  name,
  quantity: 1,
  unit_price: amount,
  line_total: amount,
  is_charge: true,
})

/** Notes that the shop keeps for itself begin with an underscore. */
const choicesOf = (
  notes: readonly { key?: string | null; display_key?: unknown; display_value?: unknown }[],
) =>
  notes.flatMap(({ key, display_key: name, display_value: value }) =>
    key?.startsWith('_') || typeof value !== 'string' || !value
      ? []
      : [`${typeof name === 'string' && name ? `${name}: ` : ''}${value.replace(/<[^>]*>/g, '').trim()}`],
  )

/**
 * What was paid is the total: gift cards, refunded parts and roundings are on no line. More is a charge, less comes off the
 * dearest lines.
 */
function comeTo(total: number, lines: Line[]): Line[] {
  const sum = (given: readonly Line[]) =>
    roundCents(given.reduce((all, { line_total }) => all + line_total, 0))
  // A discount may be written as a fee below zero.
  const positive = lines.filter(({ line_total }) => line_total >= 0)
  const more = roundCents(total - sum(positive))
  if (more > 0) return [...positive, chargeOf('Other charges', more)]
  let tooMuch = -more
  const taken = new Map<Line, number>()
  for (const line of [...positive].sort((one, other) => other.line_total - one.line_total)) {
    const off = Math.min(tooMuch, line.line_total)
    taken.set(line, off)
    tooMuch = roundCents(tooMuch - off)
  }
  return positive.map((line) => {
    const line_total = roundCents(line.line_total - taken.get(line)!)
    return taken.get(line)
      ? { ...line, line_total, unit_price: roundCents(line_total / line.quantity) }
      : line
  })
}
