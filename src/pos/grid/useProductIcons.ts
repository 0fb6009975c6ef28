import { type LucideIcon, Package } from 'lucide-react'
import { useMemo } from 'react'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { usePosDepartments } from '@/terminal/catalogue/usePosDepartments'
import { iconForName, resolveButtonIcon } from '../buttons/buttonIcons'

/** Products without a picture show what their department or category shows, so that a glance tells cake from coffee. */
export function useProductIcons(
  tenantId: string | null | undefined,
  branchId: string | null | undefined,
): (row: CatalogueRow) => LucideIcon {
  const departments = usePosDepartments(branchId, tenantId)
  return useMemo(() => {
    const ofDepartment = new Map(
      departments.map((department) => [department.id, resolveButtonIcon(department)]),
    )
    const ofCategory = new Map<string | null, LucideIcon>()
    return ({ product: { department_group_id, category } }) => {
      const known = ofDepartment.get(department_group_id ?? '') ?? ofCategory.get(category)
      if (known) return known
      const icon = iconForName(category) ?? Package
      ofCategory.set(category, icon)
      return icon
    }
  }, [departments])
}
