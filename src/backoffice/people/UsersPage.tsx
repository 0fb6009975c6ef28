import { useQuery } from '@tanstack/react-query'
import { useLocation } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { BranchAccess } from './BranchAccess'
import { membersOf } from './people'
import type { UserPart } from './UserEditor'
import { UserList } from './UserList'
import { UserPermissions } from './UserPermissions'
import { usePeopleRights } from './usePeopleRights'

export default function UsersPage({ embedded }: { embedded?: boolean }) {
  const { search } = useLocation()
  const part = new URLSearchParams(search).get('part')
  return part === 'permissions' || part === 'branches' ? (
    <PartOfUser part={part} />
  ) : (
    <UserList embedded={embedded} />
  )
}

function PartOfUser({ part }: { part: UserPart }) {
  const { tenantId, branchId } = usePortalContext().context
  const { id } = useOpenRecord()
  const { data, error, refetch } = useQuery(membersOf({ tenantId, branchId }, id))
  const member = data?.find((each) => each.id === id)
  const company = tenantId ?? member?.customer_id
  const { administers, worksEverywhere } = usePeopleRights({ tenantId: company, branchId })
  if (error && !data) return <LoadError what="This user" error={error} onRetry={refetch} />
  if (!data || !administers) return <Skeleton className="h-72" />
  if (!member || !company || !administers(member.id)) {
    return (
      <EmptyState
        title="This user is not here"
        description="The user was deleted, or belongs to a place that isn’t yours."
      />
    )
  }
  return part === 'permissions' ? (
    <UserPermissions
      member={member}
      tenantId={company}
      branchId={branchId}
      worksEverywhere={worksEverywhere}
    />
  ) : (
    <BranchAccess member={member} tenantId={company} />
  )
}
