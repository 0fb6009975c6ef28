import { containing } from '@/catalogue/productChoices'
import { backendClient } from '@/core/backendClient'
import { readAllPages, readByIds } from '@/core/readPages'
import { type Row, RowChangedError, reachedRow, type Update, updateExpected } from '@/core/writes'
import { resolveRetailPrice } from '@/shared/prices'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { withDescendants } from '@/terminal/catalogue/catalogueView'
import type { MovedTile } from './tileOrder'

export type Department = Row<'department_groups'>

/** What the tills of a page's own browser read of departments is asked for anew as well. */
export const DEPARTMENT_QUERIES = ['department_groups', 'pos-departments-check']
export const TILE_QUERIES = ['branch_products']

/** All that are in use, also those that tills don't show. */
export const departmentsQuery = (tenantId: string) => ({
  queryKey: ['department_groups', tenantId, 'layout'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('department_groups')
        .select('*')
        .eq('tenant_id', tenantId)
        .eq('is_active', true)
        .order('sort_order')
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

/** Whether guests order by themselves at the branch. */
export const kioskQuery = (branchId: string) => ({
  queryKey: ['terminals', branchId, 'kiosk'],
  async queryFn() {
    const { data } = await backendClient
      .from('terminals')
      .select('id')
      .eq('branch_id', branchId)
      .eq('kind', 'kiosk')
      .eq('is_active', true)
      .limit(1)
      .throwOnError()
    return data.length > 0
  },
})

/** The number of products that a branch sells of each department; under null those that stand in none. */
export const countsQuery = (branchId: string) => ({
  queryKey: ['branch_products', branchId, 'by-department'],
  async queryFn() {
    const { data } = await backendClient.rpc('sold_by_department', { _branch_id: branchId }).throwOnError()
    return new Map<string | null, number>(data.map((row) => [row.department_id, row.products]))
  },
})

/** A department's id, or what tills show without choosing one. */
export type View = string
export const ALL_ITEMS: View = 'all'
export const UNASSIGNED: View = 'unassigned'

const soldAt = (branchId: string) =>
  backendClient
    .from('branch_products')
    .select('*, product:products!inner(*)')
    .eq('branch_id', branchId)
    .eq('is_available', true)
    .eq('product.is_active', true)
    .order('id')

type Sold = Row<'branch_products'> & { product: Row<'products'> }

const toRow = ({ product, ...listing }: Sold): CatalogueRow => ({
  ...listing,
  price: resolveRetailPrice(product, listing.price),
  product: { ...product, variants: [] },
})

async function readTiles(branchId: string, departments: readonly Department[], view: View) {
  if (view === ALL_ITEMS) return readAllPages((from, to) => soldAt(branchId).range(from, to))
  if (view === UNASSIGNED) {
    return readAllPages((from, to) =>
      soldAt(branchId).is('product.department_group_id', null).range(from, to),
    )
  }
  const shown = departments.filter(({ show_on_pos }) => show_on_pos)
  return readByIds([...withDescendants(shown, view)], (ids, from, to) =>
    soldAt(branchId).in('product.department_group_id', ids).range(from, to),
  )
}

/** What a till shows when the department is opened there. */
export const tilesQuery = (branchId: string, departments: readonly Department[], view: View) => ({
  queryKey: ['branch_products', branchId, 'layout', view],
  queryFn: async () => (await readTiles(branchId, departments, view)).map(toRow),
})

/** Where somebody else has moved one of them meanwhile, none is moved. */
export async function saveTiles(branchId: string, tiles: readonly MovedTile[]): Promise<void> {
  if (tiles.length === 0) return
  const { data: areMoved } = await backendClient
    .rpc('arrange_tiles', { _branch_id: branchId, _tiles: tiles.map((tile) => ({ ...tile })) })
    .throwOnError()
  if (!areMoved) throw new RowChangedError('Somebody else has moved these tiles meanwhile. Try again.')
}

export const changeTile = ({ id, ...changes }: Update<'branch_products'> & { id: string }) =>
  updateExpected('branch_products', id, {}, changes)

/** Only while the department is as the user has seen it. */
export function changeDepartment({ department, changes }: DepartmentChange): Promise<Department> {
  const seen = Object.keys(changes).map((column) => [column, department[column as keyof Department]])
  return updateExpected('department_groups', department.id, Object.fromEntries(seen), changes)
}

export interface DepartmentChange {
  department: Department
  changes: Update<'department_groups'>
}

/**
 * Two top departments change their places. Where some share one, as after a deletion or an import, each gets its own first: two
 * in the same place could never change it.
 */
export async function swapDepartments(
  departments: readonly Department[],
  [one, other]: readonly [Department, Department],
): Promise<void> {
  const top = departments.filter(({ parent_id }) => !parent_id)
  const places = top.map(({ sort_order }) => sort_order ?? 0)
  const areOwn = new Set(places).size === places.length
  const swapped = top.map((each) => (each.id === one.id ? other : each.id === other.id ? one : each))
  for (const [at, department] of swapped.entries()) {
    const sort_order = areOwn ? places[at]! : at
    if (department.sort_order !== sort_order) await changeDepartment({ department, changes: { sort_order } })
  }
}

export type NewDepartment = Pick<Department, 'id' | 'name' | 'parent_id' | 'button_color' | 'button_icon'>

/** Behind all others. */
export async function addDepartment(
  tenantId: string,
  departments: readonly Department[],
  department: NewDepartment,
): Promise<void> {
  const last = Math.max(0, ...departments.map(({ sort_order }) => sort_order ?? 0))
  await backendClient
    .rpc('create_department_group', {
      _tenant_id: tenantId,
      _name: department.name,
      _parent_id: department.parent_id,
      _sort_order: last + 1,
      _button_color: department.button_color,
      _button_icon: department.button_icon,
      _show_on_pos: true,
      _id: department.id,
    })
    .throwOnError()
}

/** A product stands in the same department at every branch. */
export async function assignProduct({ id, departmentId }: { id: string; departmentId: string | null }) {
  const { data } = await backendClient
    .from('products')
    .update({ department_group_id: departmentId })
    .eq('id', id)
    .select('id')
    .throwOnError()
  reachedRow(data)
}

/** More than anybody reads through: he types a name instead. */
export const MOST_FOUND = 50

const PRODUCT = 'id, name, department_group_id, retail_incl, base_price, vat_type'

/**
 * The branch's products whose name holds the text. Without one, those that the department has, and after them those that
 * stand in none.
 */
export const productsToAssignQuery = (branchId: string, departmentId: string, search: string) => ({
  queryKey: ['branch_products', branchId, 'to-assign', departmentId, search],
  async queryFn() {
    const request = backendClient
      .from('products')
      .select(`${PRODUCT}, branch_products!inner(price)`)
      .eq('branch_products.branch_id', branchId)
      .eq('branch_products.is_available', true)
      .eq('is_active', true)
    const found = search
      ? request.ilike('name', containing(search))
      : request
          .or(`department_group_id.eq.${departmentId},department_group_id.is.null`)
          .order('department_group_id', { nullsFirst: false })
    const { data } = await found.order('name').order('id').limit(MOST_FOUND).throwOnError()
    return data.map(({ branch_products, ...product }) => ({
      ...product,
      price: resolveRetailPrice(product, branch_products[0]?.price),
    }))
  },
})

const MOST_UNASSIGNED = 15

/** The first names of what stands in no department. */
export const unassignedQuery = (branchId: string) => ({
  queryKey: ['branch_products', branchId, 'unassigned-names'],
  async queryFn() {
    const { data } = await backendClient
      .from('products')
      .select('id, name, branch_products!inner()')
      .eq('branch_products.branch_id', branchId)
      .eq('branch_products.is_available', true)
      .eq('is_active', true)
      .is('department_group_id', null)
      .order('name')
      .order('id')
      .limit(MOST_UNASSIGNED)
      .throwOnError()
    return data
  },
})

/** The names of the stores whose tills show the company's departments. */
export const storesQuery = (tenantId: string) => ({
  queryKey: ['branches', tenantId, 'names'],
  async queryFn() {
    const branches = await readAllPages((from, to) =>
      backendClient
        .from('branches')
        .select('id, name')
        .eq('customer_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    )
    return branches.map(({ name }) => name)
  },
})
