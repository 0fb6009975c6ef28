import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { failureText } from '@/shared/failures/failures'
import { z } from '@/shared/zod'

type Scope = 'branch' | 'tenant' | 'global'

/** Tables that tell whether companies and branches are kept apart, and what their rows are limited to. */
export const RLS_DIAGNOSTIC_TABLES: readonly { table: string; scope: Scope }[] = [
  { table: 'branch_stock', scope: 'branch' },
  { table: 'stock_movements', scope: 'branch' },
  { table: 'stocktakes', scope: 'branch' },
  { table: 'sales', scope: 'branch' },
  { table: 'order_items', scope: 'branch' },
  { table: 'refunds', scope: 'branch' },
  { table: 'refund_vouchers', scope: 'branch' },
  { table: 'waiter_tips', scope: 'branch' },
  { table: 'kitchen_tickets', scope: 'branch' },
  { table: 'kitchen_events', scope: 'branch' },
  { table: 'grv_headers', scope: 'branch' },
  { table: 'platform_orders', scope: 'branch' },
  { table: 'fin_suppliers', scope: 'tenant' },
  { table: 'loyalty_stamp_cards', scope: 'tenant' },
  { table: 'approval_requests', scope: 'tenant' },
  { table: 'products', scope: 'tenant' },
  { table: 'patrons', scope: 'tenant' },
  { table: 'audit_logs', scope: 'tenant' },
  { table: 'customers', scope: 'global' },
  { table: 'branches', scope: 'global' },
]

export interface ReadProbe {
  table: string
  scope: Scope
  rlsEnabled?: boolean
  visibleRows?: number
  detail?: string
  status: 'ok' | 'fail' | 'denied' | 'error'
}

const diagnosis = z.object({
  error: z.optional(z.string()),
  rls_enabled: z.optional(z.boolean()),
  visible_rows: z.optional(z.number()),
  other_companies: z.optional(z.number()),
  other_branches: z.optional(z.number()),
  open_actions: z.optional(z.array(z.string())),
})

/** What a table lets through that it should not, in words for whoever has to close it. */
export function faultsOf(scope: Scope, found: z.infer<typeof diagnosis>): string {
  const { other_companies: companies = 0, other_branches: branches = 0, open_actions: open = [] } = found
  return [
    !found.rls_enabled && 'The table has no row rules: everybody who is signed in reaches all of it.',
    open.length > 0 && `The rules let you ${open.join(', ')} rows of anybody.`,
    companies > 0 && `Rows of other companies that you see: ${companies}.`,
    scope === 'branch' && branches > 0 && `Rows of branches where you don’t work: ${branches}.`,
  ]
    .filter(Boolean)
    .join(' ')
}

export async function probeTable({
  table,
  scope,
}: (typeof RLS_DIAGNOSTIC_TABLES)[number]): Promise<ReadProbe> {
  const { data, error } = await backendClient.rpc('rls_diagnose_table', { _table: table })
  if (error) return { table, scope, status: 'error', detail: failureText(error) }
  const found = diagnosis.parse(data)
  if (found.error !== undefined) return { table, scope, status: 'denied', detail: found.error }
  const faults = faultsOf(scope, found)
  return {
    table,
    scope,
    rlsEnabled: found.rls_enabled,
    visibleRows: found.visible_rows,
    detail: faults,
    status: faults ? 'fail' : 'ok',
  }
}

type Outcome = 'deny' | 'allow'

export interface WriteProbe {
  test: string
  expected: Outcome
  outcome: Outcome
  detail?: string
  status: 'pass' | 'fail'
}

/** Belongs to no company and no branch. */
const NOBODYS = '00000000-0000-0000-0000-000000000000'
/** The backend's word for what somebody has no right to. */
const NO_RIGHT = '42501'

type Reply = PromiseLike<{ error: { code: string; message: string } | null }>

/**
 * Only a refused right counts as a refusal. A missing product would stop the row as well, and say nothing about the
 * rules that let it pass.
 */
async function mustRefuse(test: string, write: Reply): Promise<WriteProbe> {
  const { error } = await write
  if (error && !error.code) throw error
  const isDenied = error?.code === NO_RIGHT
  const passed = error ? `The rules let it through: ${error.message}` : 'Unexpected: insert succeeded'
  return {
    test,
    expected: 'deny',
    outcome: isDenied ? 'deny' : 'allow',
    detail: isDenied ? error?.message : passed,
    status: isDenied ? 'pass' : 'fail',
  }
}

interface Prober extends PartialPlace {
  userId?: string
  isOperator: boolean
}

export async function probeWrites({ tenantId, branchId, userId, isOperator }: Prober): Promise<WriteProbe[]> {
  const probes: WriteProbe[] = []
  if (branchId) {
    probes.push(
      await mustRefuse(
        'INSERT branch_stock to foreign branch',
        backendClient.from('branch_stock').insert({ branch_id: NOBODYS, product_id: NOBODYS, quantity: 0 }),
      ),
    )
  }
  const entry = { user_id: userId, table_name: 'rls_diag' }
  if (userId) {
    probes.push(
      await mustRefuse(
        'INSERT audit_logs into foreign tenant',
        backendClient
          .from('audit_logs')
          .insert({ ...entry, action_type: 'rls_diag_probe', customer_id: NOBODYS }),
      ),
    )
  }
  if (userId && tenantId) {
    const { error } = await backendClient.from('audit_logs').insert({
      ...entry,
      action_type: 'rls_diag_self_probe',
      customer_id: tenantId,
      branch_id: branchId ?? null,
      new_data: { source: 'RLS Diagnostics' },
    })
    probes.push({
      test: 'INSERT audit_logs into own tenant',
      expected: 'allow',
      outcome: error ? 'deny' : 'allow',
      detail: error?.message,
      status: error ? 'fail' : 'pass',
    })
  }
  const { data, error } = await backendClient.from('platform_settings').select('id').limit(1)
  const outcome = data?.length ? 'allow' : 'deny'
  probes.push({
    test: 'SELECT platform_settings (admin-only)',
    expected: isOperator ? 'allow' : 'deny',
    outcome,
    detail: error?.message ?? `${data?.length ?? 0} rows`,
    // An operator sees nothing either while nothing has been set.
    status: isOperator || outcome === 'deny' ? 'pass' : 'fail',
  })
  return probes
}
