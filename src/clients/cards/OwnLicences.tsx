/*
 * Warns on the clients page of expiring or expired identifiers that belong to the company's side
 * and not to a client. It narrows the shared list of expiring identifiers, looks up branch names
 * for them and renders nothing if none is left.
 */
import { useQuery } from '@tanstack/react-query'
import { activeBranchesOf } from '@/core/companyBranches'
import { useExpiringIdentifiers } from '@/frame/navigation/useExpiringIdentifiers'
import { day } from '@/shared/officeText'
import { Alert } from '@/ui/page/Alert'
import { typeLabel } from '../identifiers/identifiers'

/** The menu counts them with those of clients, and they are on no client's page. */
export function OwnLicences({ tenantId }: { tenantId: string }) {
  const { identifiers } = useExpiringIdentifiers()
  const own = identifiers.filter(({ party_type }) => party_type !== 'client')
  // Branches are fetched just when there is something to name. Until they arrive, or if the party
  // is not among them, the name is undefined and is filtered out, so the line starts with the type
  // and number.
  const { data: branches = [] } = useQuery({ ...activeBranchesOf(tenantId), enabled: own.length > 0 })
  if (own.length === 0) return null
  return (
    <Alert variant="warning" title="Your own licences need renewing">
      <ul>
        {own.map(({ id, party_id, identifier_type, identifier_value, expires_at, status }) => (
          <li key={id}>
            {[
              branches.find((branch) => branch.id === party_id)?.name,
              `${typeLabel(identifier_type)} ${identifier_value}`,
              `${status === 'expired' ? 'expired' : 'expires'} ${day(expires_at)}`,
            ]
              .filter(Boolean)
              .join(' · ')}
          </li>
        ))}
      </ul>
    </Alert>
  )
}
