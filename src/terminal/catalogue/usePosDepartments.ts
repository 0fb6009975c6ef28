import { useQuery } from '@tanstack/react-query'
import type { Row } from '@/core/writes'
import { readExtras } from '@/device/storedExtras'
import { readDepartments } from './readDepartments'

export type PosDepartment = Row<'department_groups'>

const NO_DEPARTMENTS: PosDepartment[] = []

const inOrder = (departments: PosDepartment[]) =>
  departments
    .filter(({ show_on_pos }) => show_on_pos)
    .sort(
      (one, other) => (one.sort_order ?? 0) - (other.sort_order ?? 0) || one.name.localeCompare(other.name),
    )

/**
 * The departments that tills show, in their order. Those on the device stand in until the backend has answered, and
 * while it can't.
 */
export function usePosDepartments(branchId?: string | null, tenantId?: string | null): PosDepartment[] {
  const enabled = Boolean(branchId && tenantId)
  const live = useQuery({
    // Screens that change departments ask for a reload by this name.
    queryKey: ['pos-departments-check', tenantId],
    queryFn: () => readDepartments(branchId!, tenantId),
    select: inOrder,
    enabled,
  })
  const stored = useQuery({
    queryKey: ['stored-departments', tenantId],
    queryFn: () => readExtras<PosDepartment>('department_groups', tenantId),
    select: inOrder,
    enabled,
  })
  return live.data ?? stored.data ?? NO_DEPARTMENTS
}
