import { backendClient } from '@/core/backendClient'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { type A4Document, type A4DocumentType, assembleA4Document, type DocumentFacts } from './a4Document'
import { renderA4DocumentHtml } from './a4Page'

const NOT_FOUND: Record<A4DocumentType, string> = {
  quote: 'Quote not found',
  sales_order: 'Sales order not found',
  delivery_note: 'Delivery note not found',
  tax_invoice: 'Invoice not found',
}

async function readFacts(docType: A4DocumentType, id: string): Promise<DocumentFacts> {
  const { data } = await backendClient
    .rpc('document_facts', { p_doc_type: docType, p_document_id: id })
    .throwOnError()
  if (!data) throw new Error(NOT_FOUND[docType])
  return data as unknown as DocumentFacts
}

const builder = (docType: A4DocumentType) => async (id: string) =>
  assembleA4Document(docType, await readFacts(docType, id))

export const buildQuoteDoc = builder('quote')
export const buildSalesOrderDoc = builder('sales_order')
export const buildDeliveryNoteDoc = builder('delivery_note')
/** As it was issued, whatever has changed since. */
export const buildTaxInvoiceDoc = builder('tax_invoice')

const printer = (build: (id: string) => Promise<A4Document>) => async (id: string) =>
  printHtmlInHiddenFrame(renderA4DocumentHtml(await build(id)))

/** Each fails with a text for the user, such as "Quote not found". */
export const printQuote = printer(buildQuoteDoc)
export const printSalesOrder = printer(buildSalesOrderDoc)
export const printDeliveryNote = printer(buildDeliveryNoteDoc)
export const printTaxInvoice = printer(buildTaxInvoiceDoc)
