import { groupBy } from '@/shared/groupBy'
import { withDescendants } from '@/terminal/catalogue/catalogueView'
import type { Question } from '@/ui/layers/confirm'
import type { Department } from './posLayout'

export interface ListedDepartment {
  department: Department
  depth: number
}

/** The departments as a cashier goes through them: each with those below it. */
export function inTree(departments: readonly Department[]): ListedDepartment[] {
  const children = groupBy(departments, ({ parent_id }) => parent_id)
  const under = (id: string | null, depth: number): ListedDepartment[] =>
    (children.get(id) ?? []).flatMap((department) => [
      { department, depth },
      ...under(department.id, depth + 1),
    ])
  return under(null, 0)
}

/** Also those whose parent has been removed: they may get another. */
export function departmentChoices(departments: readonly Department[]) {
  const tree = inTree(departments).map(({ department }) => department)
  const listed = new Set(tree)
  return [...tree, ...departments.filter((department) => !listed.has(department))].map(
    ({ id, name, parent_id }) => ({ value: id, label: parent_id ? `└ ${name}` : name }),
  )
}

/** Below itself a department would be out of every till's reach. */
export function parentChoices(departments: readonly Department[], id: string) {
  const below = withDescendants(departments, id)
  return departmentChoices(departments).filter(({ value }) => !below.has(value))
}

/** With the products of all departments below it. */
export const productsIn = (
  departments: readonly Department[],
  id: string,
  counts: ReadonlyMap<string | null, number>,
): number => [...withDescendants(departments, id)].reduce((sum, each) => sum + (counts.get(each) ?? 0), 0)

const namesIn = new Intl.ListFormat('en-GB')

/** What removing a department does, and where. */
export function removalQuestion(
  department: Department,
  departments: readonly Department[],
  stores: readonly string[],
): Question {
  const inside = withDescendants(departments, department.id)
  const below = departments
    .filter((each) => each !== department && inside.has(each.id))
    .map(({ name }) => name)
  const along = below.length > 0 ? `, and with it ${namesIn.format(below)}` : ''
  return {
    title: `Remove "${department.name}" in all stores?`,
    consequence: `Departments belong to all stores. It goes from the tills of ${namesIn.format(stores)}${along}. Its products stay on sale.`,
    action: 'Remove',
    destructive: true,
  }
}
