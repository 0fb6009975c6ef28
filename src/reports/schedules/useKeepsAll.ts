import { managesAt } from '@/frame/permissions/managesAt'
import { useOwnRights } from '@/frame/permissions/useOwnRights'

/** Whether the user works for the whole company: he alone changes its schedules and its lists of addresses. */
export function useKeepsAll(tenantId: string): boolean {
  const { data: rights } = useOwnRights()
  return Boolean(rights && managesAt(rights, 'view_analytics', tenantId, null))
}
