import { mayAdminister } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'

/** Whether the user sees and keeps identity numbers and licences. Undefined until it is known. */
export function useIdentifierRight(tenantId: string): boolean | undefined {
  const { data: rights } = useOwnRights()
  if (rights === undefined) return undefined
  return rights !== null && mayAdminister(rights, 'manage_customers', { tenantId })
}
