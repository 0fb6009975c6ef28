import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { mayAdminister, readRights, worksAt } from '@/frame/permissions/rightsWatch'

/** The backend asks again; here it spares people buttons that would refuse them. */
export function usePeopleRights({ tenantId, branchId }: PartialPlace) {
  const userId = useAuth().user?.id
  const { data } = useQuery({
    queryKey: ['profiles', 'administered', userId],
    async queryFn() {
      const rights = await readRights(userId!)
      // Operators administer everybody, which would be a long list.
      if (isOperatorRole(rights?.role ?? null)) return { rights, people: null }
      const { data } = await backendClient.rpc('administered_people').throwOnError()
      return { rights, people: new Set(data) }
    },
    enabled: userId !== undefined,
  })
  const rights = data?.rights
  return {
    /** Unknown until the backend has answered. */
    administers: useMemo(() => data && ((id: string) => !data.people || data.people.has(id)), [data]),
    mayHire: rights != null && mayAdminister(rights, 'manage_users', { tenantId, branchId }),
    worksEverywhere: rights != null && worksAt(rights, { type: 'customer', tenantId: tenantId ?? undefined }),
  }
}
