import { backendClient } from '@/core/backendClient'
import { IDS_PER_REQUEST, readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { reachedRow, updateExpected } from '@/core/writes'
import type { RowOf } from '@/ui/dataTable/DataTable'

/** A stack and a context may take 40 kB, and are read with the error that somebody opens. */
const errors = () =>
  backendClient
    .from('error_logs')
    .select(
      'id, timestamp, error_type, error_message, severity, occurrences, user_email, is_resolved, tenant_name:context->>tenant_name, business_type:context->>business_type, failed_phase:context->>failed_phase',
    )

const OF_DEMO = ['DEMO\\_SEED%', 'DEMO\\_RESET%'] as const
const ofPlatform = () => errors().not('error_type', 'like', OF_DEMO[0]).not('error_type', 'like', OF_DEMO[1])

export const errorsOf = {
  all: errors,
  demo: () => errors().likeAnyOf('error_type', [...OF_DEMO]),
  user: () => ofPlatform().not('user_email', 'is', null),
  system: () => ofPlatform().is('user_email', null),
}

export type ErrorRow = RowOf<typeof errors>

interface ErrorFigures {
  open: number
  reports: number
  critical: number
  demo: number
  user: number
  system: number
  demo_requests: number
}

/** Under the table's name, so that they are read again with its lists. */
export const errorFigures = {
  queryKey: ['error_logs', 'figures'],
  async queryFn() {
    const { data } = await backendClient.rpc('error_figures').throwOnError()
    return data as unknown as ErrorFigures
  },
}

export async function resolveError(id: string) {
  const { data } = await backendClient.auth.getSession()
  return updateExpected(
    'error_logs',
    id,
    { is_resolved: false },
    {
      is_resolved: true,
      resolved_at: new Date().toISOString(),
      resolved_by: data.session?.user.id ?? null,
    },
  )
}

/** Gives how many it has reached. */
export async function deleteErrors(ids: readonly string[]): Promise<number> {
  const gone: { id: string }[] = []
  for (let start = 0; start < ids.length; start += IDS_PER_REQUEST) {
    const chunk = ids.slice(start, start + IDS_PER_REQUEST)
    const { data } = await backendClient
      .from('error_logs')
      .delete()
      .in('id', chunk)
      .select('id')
      .throwOnError()
    gone.push(...data)
  }
  reachedRow(gone, 'No matching error logs were deleted.')
  return gone.length
}

export const sendTestError = (severity: 'low' | 'critical') =>
  callServerFunction('log-error', {
    error_type: 'Test Error',
    error_message: `Test ${severity} severity error from error logs management`,
    stack_trace: 'Test stack trace',
    context: { test: true, timestamp: new Date().toISOString(), severity },
    severity,
  })

export const demoRequests = {
  queryKey: ['customers', 'demo-requests'],
  queryFn: () => readAllPages((from, to) => backendClient.rpc('demo_requests').range(from, to)),
}

export type DemoRequest = Awaited<ReturnType<typeof demoRequests.queryFn>>[number]
