/*
 * Reads a tenant's store requests, turns their fields into text for display, and sends a filled-in
 * request to head office. Submitting writes twice, in order: the row in store_requests first, then
 * an approval request that points back to it by the same id. The free-text fields are stored
 * together as one payload, which detailsOf reads again later.
 */
import { backendClient } from '@/core/backendClient'
import { deleteRow, type Row, saveRow } from '@/core/writes'
import { createApprovalRequest } from '@/frame/approvals'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const STORE_REQUEST_TYPE_LABELS = {
  price_exception: 'Price Exception',
  local_product: 'Local Product',
  recipe_substitution: 'Recipe Substitution',
} as const

export type StoreRequestType = keyof typeof STORE_REQUEST_TYPE_LABELS

export const storeRequestsOf = (tenantId: string) => () =>
  backendClient
    .from('store_requests')
    .select('id, request_type, payload, status, created_at, branches(name)')
    .eq('tenant_id', tenantId)

/**
 * A type without a label shows as its own raw text, and null shows as a dash: 'local_product'
 * gives 'Local Product'.
 */
export const requestTypeLabel = (type: string | null) =>
  STORE_REQUEST_TYPE_LABELS[type as StoreRequestType] ?? type ?? '—'

export const storeRequestSchema = z.object({
  store_id: z.string().check(z.minLength(1, 'Please select a store')),
  request_type: z.string(),
  product_name: z.string(),
  description: z.string(),
  reason: z.string(),
})

type Details = Partial<Record<'description' | 'product_name' | 'reason', string>>

export const detailsOf = ({ payload }: Pick<Row<'store_requests'>, 'payload'>): string => {
  const { description, product_name } = (payload ?? {}) as Details
  // Uses || because the schema lets an empty description through, and '' has to fall on to the
  // product name.
  return description || product_name || '—'
}

/** A request that no inbox shows would wait for ever: it is taken back, and can be sent again. */
export const submitStoreRequest =
  (tenantId: string) =>
  async ({ id, isNew, values }: RecordChange<z.output<typeof storeRequestSchema>>) => {
    // What remains beside the two columns becomes the payload: product_name, description and
    // reason.
    const { store_id, request_type, ...payload } = values
    const row = { store_id, request_type, payload }
    await saveRow('store_requests', { tenant_id: tenantId })({ id, isNew, changes: row, seen: {} })
    const asked = await createApprovalRequest({
      tenantId,
      storeId: store_id,
      requestType: request_type as StoreRequestType,
      entityType: 'store_request',
      entityId: id,
      payload,
    })
    if (asked) return
    await deleteRow('store_requests', id)
    throw new Error('Head office could not be asked. Please try again.')
  }
