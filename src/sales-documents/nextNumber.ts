import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'

/** How the numbers of drafts begin. Invoices and credit notes get theirs from the backend, for they have no gaps. */
const PREFIXES = { quote: 'QUO', sales_order: 'SO', delivery_note: 'DN', client: 'CL' }

export async function nextNumber({ tenantId, branchId }: PartialPlace, type: keyof typeof PREFIXES) {
  const { data } = await backendClient
    .rpc('next_document_number', {
      p_tenant_id: tenantId!,
      // Null for head office. Left out, the backend would look for another procedure.
      p_branch_id: (branchId ?? null)!,
      p_doc_type: type,
      p_prefix: PREFIXES[type],
    })
    .throwOnError()
  return data
}
