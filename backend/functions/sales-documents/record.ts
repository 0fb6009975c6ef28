/*
 * Adds an entry to audit_logs through the caller's sql, so inside a transaction the entry is kept
 * or rolled back together with the work it describes. The table map ties document types to table
 * names.
 */
import type { Sql } from '../../db/database'

export const DOCUMENT_TABLES = {
  quote: 'quotes',
  sales_order: 'sales_orders',
  delivery_note: 'delivery_notes',
  tax_invoice: 'sales_invoices',
  credit_note: 'credit_notes',
} as const

interface DocumentEvent {
  table: (typeof DOCUMENT_TABLES)[keyof typeof DOCUMENT_TABLES]
  id: string
  tenantId: string
  branchId: string | null
  userId: string | null
  details: Record<string, unknown>
}

/** Writes down who did what to a document, together with what he did. */
export async function noteDocument(
  sql: Sql,
  action: 'document_emailed' | 'document_voided',
  { table, id, tenantId, branchId, userId, details }: DocumentEvent,
): Promise<void> {
  // The tenant's id goes into customer_id; the details are stored as JSON.
  await sql.query(
    `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
     values ($1, $2, $3, $4, $5, $6, $7)`,
    [action, table, id, tenantId, branchId, userId, JSON.stringify(details)],
  )
}
