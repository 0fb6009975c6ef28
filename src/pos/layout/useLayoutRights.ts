import { useMenuLock } from '@/catalogue/products/useMenuLock'
import { worksAt } from '@/frame/permissions/rightsWatch'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { useOwnRights } from '@/frame/permissions/useOwnRights'

/** Who manages a branch's products also keeps its tiles and the departments, until head office keeps the menu to itself. */
export function useLayoutRights(tenantId: string, branchId: string) {
  const lock = useMenuLock(tenantId)
  const { mayManage, isAsking } = useMayManage('manage_products', tenantId)
  const { data: rights, isLoading } = useOwnRights()
  const worksHere = rights != null && worksAt(rights, { type: 'branch', tenantId, branchId })
  return {
    isLocked: lock.locked,
    mayChange: !lock.locked && mayManage && worksHere,
    isAsking: isAsking || isLoading || lock.isLoading,
  }
}
