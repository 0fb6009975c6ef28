import { queryOptions, useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

/*
 * What the lookup fields of a product offer. A query's first word is its table, by which whoever adds a row has the list
 * read again.
 */

export const departmentChoices = (tenantId: string) =>
  queryOptions({
    queryKey: ['department_groups', tenantId, 'product'],
    queryFn: () =>
      readAllPages((from, to) =>
        backendClient
          .from('department_groups')
          .select('id, name, parent_id')
          .eq('tenant_id', tenantId)
          .eq('is_active', true)
          .order('sort_order')
          .order('name')
          .order('id')
          .range(from, to),
      ),
  })

export const categoryChoices = (tenantId: string) =>
  queryOptions({
    queryKey: ['product_categories', tenantId, 'product'],
    queryFn: () =>
      readAllPages((from, to) =>
        backendClient
          .from('product_categories')
          .select('id, name')
          .eq('customer_id', tenantId)
          .eq('is_active', true)
          .order('display_order')
          .order('name')
          .order('id')
          .range(from, to),
      ),
  })

/** The stations of all branches. */
export const stationChoices = (tenantId: string) =>
  queryOptions({
    queryKey: ['kitchen_stations', tenantId, 'product'],
    queryFn: () =>
      readAllPages((from, to) =>
        backendClient
          .from('kitchen_stations')
          .select('id, name, station_type, branch_id, branches!inner()')
          .eq('branches.customer_id', tenantId)
          .eq('is_active', true)
          .order('name')
          .order('id')
          .range(from, to),
      ),
  })

/** Nobody mounts a kitchen display while somebody edits a product. */
const FRESH_MS = 10 * 60_000
const KEPT_MS = 60 * 60_000

/** Whether any branch of the company uses a kitchen display; `data` is undefined until that is known. */
export const useTenantUsesKds = (tenantId: string | null | undefined) =>
  useQuery({
    queryKey: ['kds-usage', 'tenant', tenantId],
    queryFn: () => readTenantUsesKds(tenantId!),
    enabled: Boolean(tenantId),
    staleTime: FRESH_MS,
    gcTime: KEPT_MS,
  })

/** What the branches' settings say, and where one leaves it open, whether it has a station to show anything on. */
export async function readTenantUsesKds(tenantId: string): Promise<boolean> {
  const ofCompany = () => backendClient.from('branches').select('id').eq('customer_id', tenantId)
  const { data: using } = await ofCompany().eq('uses_kds', true).limit(1).throwOnError()
  if (using.length > 0) return true
  const { data: stations } = await backendClient
    .from('kitchen_stations')
    .select('id, branches!inner()')
    .eq('branches.customer_id', tenantId)
    .is('branches.uses_kds', null)
    .eq('is_active', true)
    .limit(1)
    .throwOnError()
  return stations.length > 0
}
