import { useQuery } from '@tanstack/react-query'
import { readRights, worksAt } from '@/backoffice/permissions/rightsWatch'
import { useMayManage } from '@/backoffice/permissions/useMayManage'
import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { useAuth } from '@/core/session/AuthProvider'

/** Tiles belong to a branch; departments, and which products stand in them, to all branches of the company. */
export function useLayoutRights(tenantId: string, branchId: string) {
  const userId = useAuth().user?.id
  const lock = useMenuLock(tenantId)
  const { mayManage, isAsking } = useMayManage('manage_products', tenantId)
  const { data: rights, isLoading } = useQuery({
    queryKey: ['own-rights', userId],
    queryFn: () => readRights(userId!),
    enabled: userId !== undefined,
  })
  const worksHere = rights != null && worksAt(rights, { type: 'branch', tenantId, branchId })
  const mayArrange = !lock.locked && mayManage && worksHere
  return {
    isLocked: lock.locked,
    mayArrange,
    mayChangeDepartments: mayArrange && lock.isFranchisor,
    isAsking: isAsking || isLoading || lock.isLoading,
  }
}
