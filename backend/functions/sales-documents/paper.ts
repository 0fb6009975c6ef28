import {
  type A4DocumentType,
  assembleA4Document,
  type DocumentFacts,
} from '../../../src/sales-documents/paper/a4Document'
import type { Sql } from '../../db/database'

/** Null for a document that the role that the database sees at the moment may not read. */
export async function readFacts(
  sql: Sql,
  docType: A4DocumentType,
  id: string,
): Promise<DocumentFacts | null> {
  const { rows } = await sql.query<{ facts: DocumentFacts | null }>(
    'select document_facts($1, $2) as facts',
    [docType, id],
  )
  return rows[0]!.facts
}

/** Every reprint of an invoice and every mail says what was issued, whoever moves or changes his name later. */
export async function keepPaper(sql: Sql, invoiceId: string): Promise<void> {
  const facts = await readFacts(sql, 'tax_invoice', invoiceId)
  await sql.query('update sales_invoices set paper = $2 where id = $1', [
    invoiceId,
    JSON.stringify(assembleA4Document('tax_invoice', facts!)),
  ])
}
