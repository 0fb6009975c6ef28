import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { deleteRow, updateEach, updateExpected } from '@/core/writes'

const COLUMNS = 'id, name, parent_id, description, is_active'

/** All departments of a company, and the products on sale that may stand in them. */
export async function loadDepartmentsData(tenantId: string) {
  const [departments, products] = await Promise.all([
    readAllPages((from, to) =>
      backendClient
        .from('department_groups')
        .select(COLUMNS)
        .eq('tenant_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
    readAllPages((from, to) =>
      backendClient
        .from('products')
        .select('id, name, department_group_id')
        .eq('customer_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
  ])
  return { departments, products }
}

export type DepartmentsData = Awaited<ReturnType<typeof loadDepartmentsData>>
export type Department = DepartmentsData['departments'][number]
export type DepartmentProduct = DepartmentsData['products'][number]

/** One that the page hasn't read yet. Null for that of another company. */
export async function readDepartment(tenantId: string, id: string): Promise<Department | null> {
  const { data } = await backendClient
    .from('department_groups')
    .select(COLUMNS)
    .eq('tenant_id', tenantId)
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  return data
}

export interface ListedDepartment extends Department {
  /** Of a major, with those of its listed minors. */
  productCount: number
  minors: ListedDepartment[]
}

export const departmentsQuery = (tenantId: string) => ({
  queryKey: ['department_groups', tenantId, 'page'],
  queryFn: () => loadDepartmentsData(tenantId),
})

/** The majors, each with its minors. */
export function departmentTree(
  { departments, products }: DepartmentsData,
  withInactive: boolean,
): ListedDepartment[] {
  const direct = new Map<string | null, number>()
  for (const { department_group_id: id } of products) direct.set(id, (direct.get(id) ?? 0) + 1)
  const listed = departments.filter((department) => withInactive || department.is_active)
  const under = (parentId: string | null): ListedDepartment[] =>
    listed
      .filter(({ parent_id }) => parent_id === parentId)
      .map((department) => {
        const minors = under(department.id)
        const inMinors = minors.reduce((sum, { productCount }) => sum + productCount, 0)
        return { ...department, minors, productCount: (direct.get(department.id) ?? 0) + inMinors }
      })
  return under(null)
}

export interface NewDepartment {
  id: string
  name: string
  parentId: string | null
  description: string | null
  sortOrder: number
}

export async function createDepartment(tenantId: string, department: NewDepartment): Promise<void> {
  await backendClient
    .rpc('create_department_group', {
      _tenant_id: tenantId,
      _name: department.name,
      _parent_id: department.parentId,
      _description: department.description,
      _sort_order: department.sortOrder,
      _id: department.id,
    })
    .throwOnError()
}

/** Moves products into a department and out of it. Returns how many have moved. */
export async function saveDepartmentAssignments(
  departmentId: string,
  { added, removed }: { added: readonly string[]; removed: readonly string[] },
): Promise<number> {
  const here = { department_group_id: departmentId }
  const moved = await updateEach('products', added, {}, here)
  // Whoever has moved one elsewhere meanwhile keeps it there.
  return moved + (await updateEach('products', removed, here, { department_group_id: null }))
}

/** Something stands in the department still. */
export class DepartmentInUseError extends Error {
  override readonly name = 'DepartmentInUseError'
}

/** Counts on the backend: products that have come since the page was read would be left without a department. */
export async function deleteDepartment({ id }: Pick<Department, 'id'>): Promise<void> {
  const { data: minors } = await backendClient
    .from('department_groups')
    .select('id')
    .eq('parent_id', id)
    .throwOnError()
  const { count } = await backendClient
    .from('products')
    .select('id', { count: 'exact', head: true })
    .in('department_group_id', [id, ...minors.map((minor) => minor.id)])
    .eq('is_active', true)
    .throwOnError()
  if (count) {
    throw new DepartmentInUseError(`Cannot delete: ${count} product(s) still assigned. Reassign them first.`)
  }
  if (minors.length > 0) {
    throw new DepartmentInUseError(
      `Cannot delete: ${minors.length} minor department(s) still nested. Delete them first.`,
    )
  }
  await deleteRow('department_groups', id)
}

export const toggleDepartmentActive = ({ id, is_active: isActive }: Pick<Department, 'id' | 'is_active'>) =>
  updateExpected('department_groups', id, {}, { is_active: !isActive })
