import { backendClient } from '@/core/backendClient'
import { RowChangedError } from '@/core/writes'
import { ANSWER_WITHIN_MS, APPROVAL_TYPE_LABELS, actOnApprovalRequest } from '@/frame/approvals'
import { titled } from '@/shared/capitals'
import { dateTime } from '@/shared/officeText'
import type { RowOf } from '@/ui/dataTable/DataTable'

export type Action = 'approved' | 'rejected'

const REQUEST = `id, tenant_id, store_id, request_type, entity_type, payload, status, created_at,
  customers(name), branches(name), profiles(full_name),
  approval_actions(action, reason, created_at, acted_by, profiles(full_name))` as const

/** Of one company, or of all that the user sees; without a status those of each. */
export const requestsOf = (tenantId: string | undefined, status: string) => () => {
  const requests = backendClient.from('approval_requests').select(REQUEST)
  if (tenantId) requests.eq('tenant_id', tenantId)
  return status ? requests.eq('status', status) : requests
}

export type Request = RowOf<ReturnType<typeof requestsOf>>

export async function readRequest(id: string): Promise<Request | null> {
  const { data } = await backendClient
    .from('approval_requests')
    .select(REQUEST)
    .eq('id', id)
    .abortSignal(AbortSignal.timeout(ANSWER_WITHIN_MS))
    .maybeSingle()
    .throwOnError()
  return data
}

export async function countPending(tenantId: string | undefined): Promise<number> {
  const pending = backendClient
    .from('approval_requests')
    .select('id', { count: 'exact', head: true })
    .eq('status', 'pending')
  const { count } = await (tenantId ? pending.eq('tenant_id', tenantId) : pending).throwOnError()
  return count ?? 0
}

export const typeLabel = (type: string): string =>
  (APPROVAL_TYPE_LABELS as Record<string, string>)[type] ?? type

const entriesOf = ({ payload }: Request): [name: string, text: string][] =>
  // The database keeps no order.
  Object.entries({ description: null, ...(Object(payload) as Record<string, unknown>) })
    .filter(([, value]) => value !== null && value !== '')
    .map(([name, value]) => [name, typeof value === 'object' ? JSON.stringify(value) : String(value)])

/** What is asked for, in a line. */
export function detailsOf(request: Request): string {
  const { description, reason } = Object.fromEntries(entriesOf(request))
  return description ?? reason ?? '-'
}

/** All that whoever asked has written, for who decides it. */
export const factsOf = (request: Request) =>
  entriesOf(request).map(([name, value]) => ({ label: titled(name), value }))

/** Of a company's people everybody reads the names, of the platform's nobody. */
export const decidedBy = ({ profiles }: Request['approval_actions'][number]): string =>
  profiles?.full_name ?? 'Tillora support'

interface Decision {
  request: Pick<Request, 'id'>
  action: Action
  reason: string
}

/**
 * Decides a request. Whoever presses again because he heard no answer has decided it; who comes second is told by whom
 * it was decided, and how.
 */
export async function decide({ request: { id }, action, reason }: Decision): Promise<void> {
  try {
    await actOnApprovalRequest(id, action, reason)
  } catch (error) {
    const [decision] = (await readRequest(id).catch(() => null))?.approval_actions ?? []
    if (!decision) throw error
    const { data } = await backendClient.auth.getSession()
    if (decision.acted_by === data.session?.user.id && decision.action === action) return
    throw new RowChangedError(
      `${decidedBy(decision)} ${decision.action} this request already, on ${dateTime(decision.created_at)}.`,
    )
  }
}

/** Several requests that come or go together are told once. */
const TELL_AFTER_MS = 800

/**
 * Calls back when requests have come or were decided, until it is told to stop. It follows them whatever their status:
 * one that leaves a status would not be told to who follows that alone.
 */
export function followRequests(tenantId: string | undefined, changed: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const tellSoon = () => {
    clearTimeout(timer)
    timer = setTimeout(changed, TELL_AFTER_MS)
  }
  const channel = backendClient
    .channel(`approval-requests-${tenantId ?? 'all'}`)
    .on(
      'postgres_changes',
      {
        event: '*',
        schema: 'public',
        table: 'approval_requests',
        ...(tenantId && { filter: `tenant_id=eq.${tenantId}` }),
      },
      tellSoon,
    )
    // What came while nobody listened.
    .subscribe((status) => status === 'SUBSCRIBED' && tellSoon())
  return () => {
    clearTimeout(timer)
    void backendClient.removeChannel(channel)
  }
}
