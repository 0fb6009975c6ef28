import { backendClient } from '@/core/backendClient'
import type { Insert } from '@/core/writes'

/** What head office is asked for, in the order in which lists offer it. */
export const APPROVAL_TYPE_LABELS = {
  price_change: 'Price Change',
  refund: 'Refund',
  void: 'Void',
  stock_adjustment: 'Stock Adjustment',
  recipe_override: 'Recipe Override',
  local_product: 'Local Product',
  price_exception: 'Price Exception',
  recipe_substitution: 'Recipe Substitution',
  supplier_edit: 'Supplier Edit',
} as const

export type ApprovalType = keyof typeof APPROVAL_TYPE_LABELS

type Payload = Insert<'events'>['payload'] & object

interface Event {
  tenantId: string
  storeId?: string | null
  eventType: string
  entityType: string
  entityId?: string | null
  payload?: Payload
}

async function ownId(): Promise<string | null> {
  const { data } = await backendClient.auth.getSession()
  return data.session?.user.id ?? null
}

/** Writes down what happened and gives the event's id. Never fails: nobody's work ends because it was not noted. */
export async function logEvent(event: Event): Promise<string | null> {
  try {
    const { data, error } = await backendClient
      .from('events')
      .insert({
        tenant_id: event.tenantId,
        store_id: event.storeId || null,
        event_type: event.eventType,
        entity_type: event.entityType,
        entity_id: event.entityId || null,
        payload: event.payload ?? {},
        actor_user_id: await ownId(),
      })
      .select('id')
      .single()
    if (error) throw error
    return data.id
  } catch (error) {
    console.error('[EventEngine] Failed to log event:', error)
    return null
  }
}

export interface NewRequest {
  tenantId: string
  storeId?: string | null
  requestType: ApprovalType
  entityType: string
  entityId?: string | null
  /** The inbox shows its `description`, else its `reason`. */
  payload: Payload
  expiresAt?: string | null
}

/** Asks head office, in the name of whoever is signed in, and gives the request's id. Null where it was not stored. */
export async function createApprovalRequest(request: NewRequest): Promise<string | null> {
  const { tenantId, storeId, requestType, payload } = request
  const { data, error } = await backendClient
    .from('approval_requests')
    .insert({
      tenant_id: tenantId,
      store_id: storeId || null,
      request_type: requestType,
      entity_type: request.entityType,
      entity_id: request.entityId || null,
      payload,
      requested_by: await ownId(),
      expires_at: request.expiresAt || null,
    })
    .select('id')
    .single()
  if (error) {
    console.error('[ApprovalEngine] Failed to create request:', error.message)
    return null
  }
  await logEvent({
    tenantId,
    storeId,
    eventType: 'approval_requested',
    entityType: 'approval_request',
    entityId: data.id,
    payload: { request_type: requestType, ...payload },
  })
  return data.id
}

/** A press that hangs on a bad line is better repeated: it decides nothing twice. */
export const ANSWER_WITHIN_MS = 15_000

/**
 * Decides a request. The backend settles with it the refund, the void or the store's wish that waited for it, and notes
 * the event. Throws, in words for the user, where somebody has decided it before or somebody else has to.
 */
export async function actOnApprovalRequest(
  requestId: string,
  action: 'approved' | 'rejected',
  reason?: string,
): Promise<void> {
  const { error } = await backendClient
    .from('approval_actions')
    .insert({ request_id: requestId, action, acted_by: await ownId(), reason: reason?.trim() || null })
    .abortSignal(AbortSignal.timeout(ANSWER_WITHIN_MS))
  if (error) throw error
}
