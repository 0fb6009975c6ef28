import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '../navigation/navigation'
import { BranchBreadcrumbs, CompanyName, ScopeBreadcrumbs } from '../search/Breadcrumbs'

/** At the left of the header: where the user is. */
export function HeaderPlace({ title }: { title: string }) {
  const { userRole } = useAuth()
  return (
    <div className="flex min-w-0 grow items-center gap-4">
      {isOperatorRole(userRole) ? <ScopeBreadcrumbs /> : <CompanyName />}
      <BranchBreadcrumbs />
      {!userRole && <p className="truncate font-medium">{title}</p>}
    </div>
  )
}
