import type { PortalScope } from '@/core/portal/portalScope'
import { isOperatorRole } from '@/core/session/operatorRole'
import type { PortalKind } from '@/frame/tabs/officePage'

const HEAD_OFFICE_ROLES = [
  ...['customer_admin', 'franchisee_admin', 'regional_manager'],
  ...['finance_manager', 'brand_manager', 'hr_admin', 'hr_manager'],
]
const BRANCH_ROLES = ['branch_manager', 'branch_user']

/** The back office for where somebody works, else the one for their role. Null: the role has none. */
export function portalFor(scope: PortalScope, role: string): PortalKind | null {
  const runsCompanies = isOperatorRole(role) || HEAD_OFFICE_ROLES.includes(role)
  if (scope.type === 'branch' && scope.branchId) return 'branch'
  if (scope.type === 'franchisee' && scope.franchiseeId) return 'customer'
  if (scope.type === 'customer' && scope.tenantId && runsCompanies) return 'customer'
  if (isOperatorRole(role)) return 'admin'
  if (runsCompanies) return 'customer'
  return BRANCH_ROLES.includes(role) ? 'branch' : null
}
