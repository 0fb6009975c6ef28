import { z } from 'zod'

/** Ids are made by the page: a request that is sent again finds what the first has written. */
const id = z.uuid()
const money = z.number().nonnegative().max(1e9)
/** More than any paper holds. */
const MOST_LINES = 1000

/** By order line. Without it, all that is left. */
const quantities = z.record(z.uuid(), z.number().positive()).nullish()

/** Whoever may manage the finances lets a client go beyond his credit. */
const override = z.boolean().nullish()

const line = z.object({
  product_id: id.nullish(),
  delivery_note_item_id: id.nullish(),
  description: z.string().trim().min(1).max(2000),
  quantity: z.number().positive(),
  unit_price_excl: money,
  discount_percent: z.number().min(0).max(100).default(0),
  vat_rate: z.union([z.literal(0), z.literal(15)]),
  unit_ids: z.array(id).nullish(),
  batch_id: id.nullish(),
})

export const request = z.discriminatedUnion('action', [
  z.object({ action: z.literal('confirm'), orderId: id, override }),
  z.object({ action: z.literal('pick'), orderId: id, slipId: id }),
  z.object({
    action: z.literal('complete_pick'),
    slipId: id,
    picks: z
      .array(z.object({ line_id: id, quantity: z.number().positive(), unit_ids: z.array(id).default([]) }))
      .min(1)
      .max(MOST_LINES),
  }),
  z.object({ action: z.literal('cancel_pick'), slipId: id, reason: z.string().trim().min(1).max(2000) }),
  z.object({ action: z.literal('deliver'), orderId: id, noteId: id, quantities }),
  z.object({
    action: z.literal('write_note'),
    noteId: id,
    branchId: id,
    customerName: z.string().trim().min(1).max(500),
    deliveryAddress: z.string().trim().max(2000).nullish(),
    notes: z.string().trim().max(5000).nullish(),
    /** Only an invoice must know how its VAT is declared. */
    lines: z.array(line.extend({ vat_rate: z.number().min(0).max(100) })).max(MOST_LINES),
  }),
  z.object({ action: z.literal('invoice_order'), orderId: id, invoiceId: id, quantities, override }),
  z.object({
    action: z.literal('invoice'),
    invoiceId: id,
    bookId: id,
    branchId: id.nullish(),
    clientId: id,
    invoiceDate: z.iso.date().nullish(),
    dueDate: z.iso.date().nullish(),
    deliveryDate: z.iso.date().nullish(),
    deliveryAddress: z.string().max(2000).nullish(),
    reference: z.string().trim().max(200).nullish(),
    notes: z.string().trim().max(5000).nullish(),
    lines: z.array(line).min(1).max(MOST_LINES),
    override,
  }),
  z.object({
    action: z.literal('receive_money'),
    paymentId: id,
    bookId: id,
    clientId: id,
    /** 0 where only money that lies on the account is spread. */
    amount: money,
    method: z.enum(['cash', 'eft', 'card', 'cheque']),
    reference: z.string().trim().max(200).nullish(),
    date: z.iso.date().nullish(),
    allocations: z.array(z.object({ invoiceId: id, amount: z.number().positive() })).max(MOST_LINES),
  }),
  z.object({
    action: z.literal('void'),
    document: z.enum(['quote', 'sales_order', 'delivery_note', 'invoice', 'credit_note']),
    id,
    reason: z.string().trim().min(1).max(2000),
  }),
])

export type Request = z.output<typeof request>
export type RequestOf<Action extends Request['action']> = Extract<Request, { action: Action }>
