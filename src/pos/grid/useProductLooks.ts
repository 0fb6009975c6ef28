import { type LucideIcon, Package } from 'lucide-react'
import { useMemo } from 'react'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { withDescendants } from '@/terminal/catalogue/catalogueView'
import { usePosDepartments } from '@/terminal/catalogue/usePosDepartments'
import { iconForName, resolveButtonIcon } from '../buttons/buttonIcons'
import { departmentColour } from '../catalogue/categoryTiles'
import { topDepartments } from './departmentTree'

export interface ProductLook {
  icon: LucideIcon
  /** Of the top department, as the sidebar shows it. Without departments the category's own. */
  colour?: string
}

/** What tells cake from coffee at a glance: the icon of a product's department or category, and the colour. */
export function useProductLooks(
  tenantId: string | null | undefined,
  branchId: string | null | undefined,
): (row: CatalogueRow) => ProductLook {
  const departments = usePosDepartments(branchId, tenantId)
  return useMemo(() => {
    const colours = new Map(
      topDepartments(departments).flatMap((top) =>
        [...withDescendants(departments, top.id)].map((id) => [id, departmentColour(top)]),
      ),
    )
    const ofDepartment = new Map(
      departments.map((department) => [
        department.id,
        { icon: resolveButtonIcon(department), colour: colours.get(department.id) },
      ]),
    )
    const ofCategory = new Map<string | null, ProductLook>()
    return ({ product: { department_group_id, category } }) => {
      const known = ofDepartment.get(department_group_id ?? '') ?? ofCategory.get(category)
      if (known) return known
      const look = { icon: iconForName(category) ?? Package }
      ofCategory.set(category, look)
      return look
    }
  }, [departments])
}
