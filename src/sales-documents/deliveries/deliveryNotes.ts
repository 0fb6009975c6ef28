import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { updateExpected } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import type { InvoiceLine } from '../invoices/invoices'
import { type DocumentLine, newDocumentLine, writtenLines } from '../lines/documentLines'
import { loadDocumentLineUnits } from '../lines/documentLineUnits'
import { bookOf } from '../orders/salesOrders'
import { actOnDocument } from '../salesDocuments'

export const NOTE_STATUSES = {
  created: 'Created',
  dispatched: 'Dispatched',
  delivered: 'Delivered',
  cancelled: 'Cancelled',
}

export const noteStatusLabel = (status: string) =>
  NOTE_STATUSES[status as keyof typeof NOTE_STATUSES] ?? status

export const deliveryNotesOf = (tenantId: string) => () =>
  backendClient
    .from('delivery_notes')
    .select(
      'id, tenant_id, branch_id, note_number, customer_name, status, created_at, dispatched_at, delivered_at',
    )
    .eq('tenant_id', tenantId)

export async function readDeliveryNote(id: string) {
  const { data } = await backendClient
    .from('delivery_notes')
    .select('*, items:delivery_note_items(id, description, quantity, line_total_excl)')
    .eq('id', id)
    .order('line_no', { referencedTable: 'delivery_note_items' })
    .maybeSingle()
    .throwOnError()
  return data
}

export const noteSchema = z.object({
  customer_name: z.string().check(z.trim(), z.minLength(1, 'Customer name required')),
  delivery_address: z.string().check(z.trim()),
  notes: z.string().check(z.trim()),
  /** May be none: a note can go with what isn't counted as goods. */
  lines: z.custom<DocumentLine[]>(),
})

export const createDeliveryNote =
  ({ branchId }: PartialPlace) =>
  ({ id, values }: Pick<RecordChange<z.output<typeof noteSchema>>, 'id' | 'values'>) => {
    if (!branchId) throw new Error('No branch selected')
    return actOnDocument({
      action: 'write_note',
      noteId: id,
      branchId,
      customerName: values.customer_name,
      deliveryAddress: values.delivery_address,
      notes: values.notes,
      lines: writtenLines(values.lines),
    })
  }

export const dispatchDeliveryNote = (id: string) =>
  updateExpected('delivery_notes', id, { status: 'created' }, { status: 'dispatched' })

export const deliverySchema = z.object({
  recipient_name: z.string().check(z.trim(), z.minLength(1, 'Recipient name is required')),
  signature_data: z.string().check(z.trim()),
})

export const confirmDelivery = (
  id: string,
  { recipient_name, signature_data }: z.output<typeof deliverySchema>,
) =>
  updateExpected(
    'delivery_notes',
    id,
    { status: 'dispatched' },
    { status: 'delivered', recipient_name, signature_data: signature_data || null },
  )

/** What an invoice for a note begins with. The goods of an order are invoiced with the order. */
export async function readNoteToInvoice(id: string, tenantId: string, branchId: string) {
  const { data: items } = await backendClient
    .from('delivery_note_items')
    .select(
      `*, product:products(tracking_mode, sku),
       invoiced:sales_invoice_lines(quantity, invoice:sales_invoices(voided_at))`,
    )
    .eq('delivery_note_id', id)
    .is('sales_order_line_id', null)
    .order('line_no')
    .throwOnError()
  if (items.length === 0) throw new Error('What was delivered for an order is invoiced with the order')
  const units = await loadDocumentLineUnits({
    docType: 'delivery_note',
    docLineIds: items.map((item) => item.id),
  })
  const lines = items.flatMap((item): InvoiceLine[] => {
    const invoiced = item.invoiced.filter(({ invoice }) => !invoice.voided_at)
    const left = item.quantity - invoiced.reduce((sum, { quantity }) => sum + quantity, 0)
    if (left <= 0) return []
    const price = item.line_total_excl === null ? item.unit_price_excl : item.line_total_excl / item.quantity
    const line = newDocumentLine({
      product_id: item.product_id,
      description: item.description ?? '',
      quantity: left,
      unit_price_excl: price ?? 0,
      vat_rate: item.vat_rate ?? 0,
      tracking_mode: item.product?.tracking_mode,
      sku: item.product?.sku,
      ...(invoiced.length === 0 ? units.get(item.id) : undefined),
    })
    return [{ ...line, delivery_note_item_id: item.id }]
  })
  if (lines.length === 0) throw new Error('Nothing left to invoice on this note')
  const bookId = await bookOf(tenantId, branchId)
  if (!bookId) throw new Error('This branch has no accounting book')
  return { bookId, lines }
}
