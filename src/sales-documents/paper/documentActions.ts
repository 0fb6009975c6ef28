import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { reachedRow } from '@/core/writes'
import type { DOCUMENT_TITLES } from './a4Document'

export type RowDocumentType = Exclude<keyof typeof DOCUMENT_TITLES, 'statement'>

export interface RowDocument {
  docType: RowDocumentType
  docId: string
  docNumber: string | null
  status: string | null
  tenantId: string
  /** An invoice for what a client took on account at a till: the till alone takes it back. */
  isTillSale?: boolean
}

const TABLES = {
  quote: 'quotes',
  sales_order: 'sales_orders',
  delivery_note: 'delivery_notes',
  tax_invoice: 'sales_invoices',
  credit_note: 'credit_notes',
} as const

const VOIDS = {
  quote: 'quote',
  sales_order: 'sales_order',
  delivery_note: 'delivery_note',
  tax_invoice: 'invoice',
  credit_note: 'credit_note',
} as const

const DRAFTS = ['draft', 'open', 'pending', 'new', '']
const SETTLED = ['cancelled', 'voided', 'closed', 'paid', 'converted']

/** What the state of a document lets anybody do with it. */
export function possibleSteps({ status, isTillSale }: RowDocument) {
  const state = (status ?? '').toLowerCase()
  const isDraft = DRAFTS.includes(state)
  return {
    delete: isDraft,
    void: !isDraft && !SETTLED.includes(state) && !isTillSale,
  }
}

/** Only while it is the draft that was seen: somebody may have sent it since. */
export async function deleteDraft({ docType, docId, status }: RowDocument): Promise<void> {
  const { data } = await backendClient
    .from(TABLES[docType])
    .delete()
    .eq('id', docId)
    .eq('status', status ?? '')
    .select('id')
    .throwOnError()
  reachedRow(data, 'This draft was changed in the meantime. Reload the list and look again.')
}

/** Takes back all that the document did: its goods, its money and what stands in the books. */
export const voidDocument = ({ docType, docId }: RowDocument, reason: string) =>
  callServerFunction(
    'sales-documents',
    { action: 'void', document: VOIDS[docType], id: docId, reason },
    { fallback: 'Failed to void' },
  )
