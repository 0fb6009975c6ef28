/*
 * Reads a tenant's active departments in their sort order and keeps those marked for the till. The
 * query is handed to `selectWithProxyFallback` as a function.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { selectWithProxyFallback } from '@/device/terminalProxy'

/** The departments that tills show. */
export async function readDepartments(
  branchId: string,
  tenantId?: string | null,
): Promise<Row<'department_groups'>[]> {
  if (!tenantId) return []
  const query = async () => ({
    data: await readAllPages((from, to) =>
      backendClient
        .from('department_groups')
        .select('*')
        .eq('tenant_id', tenantId)
        .eq('is_active', true)
        .order('sort_order')
        .order('id')
        .range(from, to),
    ),
    error: null,
  })
  const departments = await selectWithProxyFallback('department_groups', branchId, query)
  // Filtered here and not in the query, so it holds for whatever rows the call above returns.
  return departments.filter(({ show_on_pos }) => show_on_pos)
}
