import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

/** All of a company's branches: one that is switched off keeps what was decided for it. */
export const branchesQuery = (tenantId: string) => ({
  queryKey: ['branches', 'all-by-name', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('branches')
        .select('id, name, code')
        .eq('customer_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})
