import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { insertWithLines } from '@/core/writes'
import { type DocumentLine, documentLinesSchema, writtenLines } from '@/sales-documents/lines/documentLines'
import { saveDocumentLineUnits } from '@/sales-documents/lines/documentLineUnits'
import { computeDocumentTotals, computeLineTotals } from '@/sales-documents/lines/lineTotals'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const creditNotesOf = (bookId: string) => () =>
  backendClient
    .from('credit_notes')
    .select(
      'id, credit_note_number, credit_date, amount, vat_amount, status, goods_came_back, client:fin_customers(name), invoice:sales_invoices(invoice_number, client_sale_id)',
    )
    .eq('book_id', bookId)

export async function readCreditNote(id: string) {
  const { data } = await backendClient
    .from('credit_notes')
    .select(
      '*, client:fin_customers(name), invoice:sales_invoices(invoice_number), items:credit_note_items(id, description, quantity, line_total_excl)',
    )
    .eq('id', id)
    .order('line_no', { referencedTable: 'credit_note_items' })
    .maybeSingle()
    .throwOnError()
  return data
}

export type CreditNote = RowOf<ReturnType<typeof creditNotesOf>>

/** A client's invoices that something can be given back of, the latest first. */
export const creditableInvoicesOf = (bookId: string, clientId: string) => ({
  queryKey: ['sales_invoices', 'creditable', bookId, clientId],
  async queryFn() {
    const { data } = await backendClient
      .from('sales_invoices')
      .select('id, invoice_number, total_amount')
      .eq('book_id', bookId)
      .eq('customer_id', clientId)
      .is('voided_at', null)
      // The till gives back what was sold there.
      .is('client_sale_id', null)
      .order('invoice_date', { ascending: false })
      .order('id')
      .throwOnError()
    return data
  },
  enabled: clientId !== '',
})

export const creditNoteSchema = z.object({
  customer_id: z.string().check(z.minLength(1, 'Customer required')),
  credit_date: z.string().check(z.minLength(1, 'Date required')),
  original_invoice_id: z.string(),
  goods_came_back: z.boolean(),
  notes: z.string().check(z.trim()),
  lines: documentLinesSchema,
})

export interface CreditedInvoice {
  customer_id: string | null
  original_invoice_id: string
  lines: DocumentLine[]
}

interface CreditNotePlace {
  bookId: string
  place: PartialPlace
  userId: string | undefined
}

/** Writes a draft. It gets its number, and counts, once it is posted. */
export const createCreditNote =
  ({ bookId, place: { tenantId, branchId }, userId }: CreditNotePlace) =>
  async ({ id, values }: Pick<RecordChange<z.output<typeof creditNoteSchema>>, 'id' | 'values'>) => {
    if (!tenantId) throw new Error('No company selected')
    const lines = writtenLines(values.lines)
    const totals = computeDocumentTotals(lines)
    await insertWithLines(
      {
        table: 'credit_notes',
        row: {
          id,
          book_id: bookId,
          branch_id: branchId ?? null,
          customer_id: values.customer_id,
          original_invoice_id: values.original_invoice_id || null,
          credit_date: values.credit_date,
          goods_came_back: values.goods_came_back,
          notes: values.notes || null,
          amount: totals.incl,
          vat_amount: totals.vat,
          created_by: userId,
        },
      },
      {
        table: 'credit_note_items',
        rows: lines.map((line, place) => {
          const { excl, vat } = computeLineTotals(line)
          return {
            id: line.id,
            credit_note_id: id,
            line_no: place + 1,
            product_id: line.product_id,
            description: line.description,
            quantity: line.quantity,
            unit_price: line.unit_price_excl,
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
      docType: 'credit_note',
      docId: id,
      docLineIds: lines.map((line) => line.id),
      lines,
    })
  }

export async function postCreditNote(id: string) {
  const { data } = await backendClient.rpc('fn_post_credit_note', { p_credit_note_id: id }).throwOnError()
  return data
}
