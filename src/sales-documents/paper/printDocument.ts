import { backendClient } from '@/core/backendClient'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { type A4Document, type A4DocumentType, assembleA4Document, type DocumentFacts } from './a4Document'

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

/** Who only looks at a list doesn't wait for its paper. */
async function print(paper: A4Document): Promise<void> {
  const { renderA4DocumentHtml } = await import('./a4Page')
  printHtmlInHiddenFrame(renderA4DocumentHtml(paper))
}

/** Each fails with a text for the user, such as "Quote not found". */
export const printQuote = async (id: string) => print(await buildQuoteDoc(id))
export const printSalesOrder = async (id: string) => print(await buildSalesOrderDoc(id))
export const printDeliveryNote = async (id: string) => print(await buildDeliveryNoteDoc(id))

/** What a client took on account at a till is printed as its slip: there are no other lines of it. */
export async function printTaxInvoice(id: string): Promise<void> {
  const facts = await readFacts('tax_invoice', id)
  if (!facts.client_sale_id) return print(assembleA4Document('tax_invoice', facts))
  const { printTillSlip } = await import('./printTillSlip')
  await printTillSlip(facts.branch_id, facts.client_sale_id)
}
