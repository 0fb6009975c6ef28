import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '../navigation/navigation'

/** At the left of the header: where the user is. */
export function HeaderPlace({ title }: { title: string }) {
  const { userRole } = useAuth()
  const { type, customerName } = usePortalContext().context
  const inCompany = type === 'customer' || type === 'branch'
  return (
    <div className="flex min-w-0 grow items-center gap-2">
      {!userRole && <p className="truncate font-medium">{title}</p>}
      {inCompany && customerName && !isOperatorRole(userRole) && (
        <p className="truncate font-medium">{customerName}</p>
      )}
    </div>
  )
}
