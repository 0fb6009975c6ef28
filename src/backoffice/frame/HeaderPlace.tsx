import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { BranchSwitcher } from '../portal-switcher/BranchSwitcher'
import { BranchBreadcrumbs, ScopeBreadcrumbs } from '../search/Breadcrumbs'

/** At the left of the header: where the user is. */
export function HeaderPlace({ title }: { title: string }) {
  const { userRole } = useAuth()
  return (
    <div className="flex min-w-0 grow items-center gap-4 max-sm:min-w-24 max-sm:basis-24">
      {isOperatorRole(userRole) ? <ScopeBreadcrumbs /> : <CompanyAndStore />}
      <BranchBreadcrumbs />
      {!userRole && <p className="truncate">{title}</p>}
    </div>
  )
}

/** The company, and which of its stores. */
function CompanyAndStore() {
  const { tenantName } = usePortalContext().context
  if (!tenantName) return null
  return (
    <div className="flex min-w-0 items-center gap-1">
      <p className="truncate pl-1 text-control max-sm:hidden">{tenantName}</p>
      <span aria-hidden className="ml-1 text-mark last:hidden max-sm:hidden">
        /
      </span>
      <BranchSwitcher />
    </div>
  )
}
