import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { type AddressedPlace, pathAt } from '@/core/portal/addressedPlace'
import { isRegisteredDevice } from '@/core/shell/shellCreds'
import { tabPath } from '@/frame/tabs/officePage'
import { hasOfficePage } from '@/frame/tabs/officeTabs'

const START_PAGE = '/dashboard'

const newestBranch = () =>
  backendClient
    .from('branches')
    .select('id, customer_id, customers!inner(is_demo)')
    .eq('is_active', true)
    .order('created_at', { ascending: false })
    .limit(1)

/**
 * Where there is something to see that is nobody's business: the newest demonstration company, or else a branch for
 * practice. The robot's own company is gone when its run has ended.
 */
export const demonstrationPlace = queryOptions({
  queryKey: ['customers', 'demonstration'],
  async queryFn(): Promise<AddressedPlace | null> {
    const companies = await newestBranch()
      .eq('customers.is_demo', true)
      .not('customers.code', 'like', 'ROBOT-%')
      .throwOnError()
    const { data } =
      companies.data.length > 0 ? companies : await newestBranch().eq('is_demo', true).throwOnError()
    const [branch] = data
    return branch?.customer_id ? { tenantId: branch.customer_id, branchId: branch.id } : null
  },
})

/** Pages that the robot's list calls by another name than the office does. */
const OFFICE_NAMES: Partial<Record<string, string>> = {
  audit: 'admin-audit',
  'cash-register': 'cashup',
  categories: 'product-groups',
  clients: 'customers',
  delivery: 'platform-orders',
  governance: 'sharing-governance',
  patrons: 'loyalty',
}

/**
 * Where the operator's own sign-in shows a page. Most belong to a company or to a branch, and the platform has none of the
 * kind. On a registered device a till's page would sign him out.
 */
export function previewPath(route: string, place: AddressedPlace | null | undefined): string {
  const key = /^\/dashboard\?tab=(.+)$/.exec(route)?.[1]
  if (!key) return isRegisteredDevice() ? START_PAGE : route
  const path = tabPath(OFFICE_NAMES[key] ?? key)
  if (hasOfficePage('admin', path)) return path
  if (!place) return START_PAGE
  if (hasOfficePage('branch', path)) return pathAt(path, place)
  return hasOfficePage('customer', path) ? pathAt(path, { tenantId: place.tenantId }) : START_PAGE
}
