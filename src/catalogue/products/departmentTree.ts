export interface DepartmentChoice {
  id: string
  name: string
  parent_id: string | null
}

/** The products of a department and of all that lies below it; without one, all. */
export function inDepartment<Product extends { department_group_id: string | null }>(
  products: readonly Product[],
  departments: readonly DepartmentChoice[],
  departmentId: string,
): readonly Product[] {
  if (!departmentId) return products
  const wanted = new Set([departmentId])
  // A set goes on to what is added to it meanwhile, and knows no id twice: departments in a circle end too.
  for (const id of wanted) {
    for (const below of departments) if (below.parent_id === id) wanted.add(below.id)
  }
  return products.filter(({ department_group_id: id }) => id !== null && wanted.has(id))
}
