import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { insertWithLines, updateExpected } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import type { Client } from '../clients/clients'
import { copyOfLine } from '../lines/copiedLines'
import { documentLinesSchema, writtenLines } from '../lines/documentLines'
import { saveDocumentLineUnits } from '../lines/documentLineUnits'
import { computeDocumentTotals, computeLineTotals } from '../lines/lineTotals'
import { nextNumber } from '../nextNumber'

export const quotesOf = (tenantId: string) => () =>
  backendClient
    .from('quotes')
    .select(
      'id, quote_number, customer_name, customer_email, status, total_amount, valid_until, created_at, converted_sale_id, voided_at',
    )
    .eq('tenant_id', tenantId)

export const quoteSchema = z
  .object({
    client_id: z.string(),
    valid_until: z.string(),
    customer_name: z.string().check(z.trim()),
    customer_email: z.string().check(z.trim()),
    customer_phone: z.string().check(z.trim()),
    notes: z.string().check(z.trim()),
    lines: documentLinesSchema,
  })
  .check(
    z.refine(({ client_id, customer_name }) => client_id !== '' || customer_name !== '', {
      path: ['customer_name'],
      message: 'Client required',
    }),
    // Beside a client it isn't on the screen, and doesn't count.
    z.refine(
      ({ client_id, customer_email }) =>
        client_id !== '' || customer_email === '' || z.email().safeParse(customer_email).success,
      { path: ['customer_email'], message: 'Enter an e-mail address' },
    ),
  )

type Values = z.output<typeof quoteSchema>

export async function createQuote(
  { id, values }: Pick<RecordChange<Values>, 'id' | 'values'>,
  { tenantId, branchId }: PartialPlace,
  client: Client | undefined,
  userId: string | undefined,
) {
  if (!tenantId) throw new Error('No company selected')
  const lines = writtenLines(values.lines)
  const totals = computeDocumentTotals(lines)
  const quote = await insertWithLines(
    {
      table: 'quotes',
      row: {
        id,
        tenant_id: tenantId,
        branch_id: branchId ?? null,
        client_id: client?.id ?? null,
        quote_number: await nextNumber({ tenantId, branchId }, 'quote'),
        customer_name: client?.name ?? values.customer_name,
        customer_email: (client ? client.email : values.customer_email) || null,
        customer_phone: (client ? client.phone : values.customer_phone) || null,
        notes: values.notes || null,
        valid_until: values.valid_until || null,
        subtotal: totals.excl,
        vat_amount: totals.vat,
        total_amount: totals.incl,
        status: 'draft',
        created_by: userId,
      },
    },
    {
      table: 'quote_items',
      rows: lines.map((line, place) => {
        const { excl, vat } = computeLineTotals(line)
        return {
          id: line.id,
          quote_id: id,
          line_no: place + 1,
          product_id: line.product_id,
          description: line.description,
          quantity: line.quantity,
          unit_price: line.unit_price_excl,
          discount_percent: line.discount_percent,
          vat_rate: line.vat_rate,
          vat_amount: vat,
          subtotal: excl,
          line_total_excl: excl,
        }
      }),
    },
  )
  await saveDocumentLineUnits({
    tenantId,
    docType: 'quote',
    docId: id,
    docLineIds: lines.map((line) => line.id),
    lines,
  })
  return quote
}

export async function readQuote(id: string) {
  const { data } = await backendClient
    .from('quotes')
    .select('*, items:quote_items(*, product:products(tracking_mode, sku))')
    .eq('id', id)
    .order('line_no', { referencedTable: 'quote_items' })
    .maybeSingle()
    .throwOnError()
  return data
}

/** What a new quote begins with that repeats an earlier one. It is valid until a day of its own. */
export async function copyOfQuote(id: string) {
  const quote = await readQuote(id)
  if (!quote) throw new Error('Quote not found')
  const { client_id, customer_name, customer_email, customer_phone, notes, items } = quote
  const lines = items.map(({ unit_price, ...item }) => copyOfLine({ ...item, unit_price_excl: unit_price }))
  return { client_id, customer_name, customer_email, customer_phone, notes, lines }
}

export type QuoteCopy = Awaited<ReturnType<typeof copyOfQuote>>

/** Only from the status that the user saw: a till may have sold what was quoted meanwhile. */
export const markQuote = (id: string, from: string, to: 'sent' | 'accepted') =>
  updateExpected('quotes', id, { status: from, converted_sale_id: null, voided_at: null }, { status: to })

interface Conversion {
  quoteId: string
  /** As the user saw it. */
  status: string
  /** Made before the first attempt, so that a repeat finds the order. */
  orderId: string
  /** Delivers what head office has quoted. */
  branchId?: string | null
}

export async function convertQuoteToSalesOrder({ quoteId, status, orderId, branchId }: Conversion) {
  const { data } = await backendClient
    .rpc('convert_quote', {
      _quote_id: quoteId,
      _status: status,
      _order_id: orderId,
      _branch_id: branchId ?? undefined,
    })
    .throwOnError()
  return { order_id: orderId, order_number: data }
}
