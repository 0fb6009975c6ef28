import { FolderOpen, type LucideIcon } from 'lucide-react'
import { groupBy } from '@/shared/groupBy'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { type Department, withDescendants } from '@/terminal/catalogue/catalogueView'
import { type IconButton, resolveButtonIcon } from '../buttons/buttonIcons'

type TreeNode = Pick<Department, 'id' | 'parent_id'>

/** Whoever hides a department from the tills hides with it what is below. */
export const topDepartments = <Node extends TreeNode>(departments: readonly Node[]): Node[] =>
  departments.filter(({ parent_id }) => !parent_id)

export const childrenOf = <Node extends TreeNode>(departments: readonly Node[], id: string): Node[] =>
  departments.filter(({ parent_id }) => parent_id === id)

/** The icon that somebody chose says more than a folder does. */
export const departmentIcon = (
  department: TreeNode & IconButton,
  departments: readonly TreeNode[],
): LucideIcon =>
  !department.button_icon && childrenOf(departments, department.id).length > 0
    ? FolderOpen
    : resolveButtonIcon(department)

/** For each of the given departments what its products and those of all departments below it add up to. */
export function totalsByDepartment(
  shown: readonly TreeNode[],
  departments: readonly Department[],
  rows: readonly CatalogueRow[],
  amountOf: (row: CatalogueRow) => number,
): Map<string, number> {
  const own = new Map<string | null, number>()
  for (const [department, sold] of groupBy(rows, ({ product }) => product.department_group_id)) {
    own.set(
      department,
      sold.reduce((sum, row) => sum + amountOf(row), 0),
    )
  }
  return new Map(
    shown.map(({ id }) => {
      const below = [...withDescendants(departments, id)]
      return [id, below.reduce((sum, department) => sum + (own.get(department) ?? 0), 0)]
    }),
  )
}
