import { queryOptions } from '@tanstack/react-query'
import { type DepartmentChoice, inDepartment } from '@/catalogue/products/departmentTree'
import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { type Row, updateExpected } from '@/core/writes'
import { toCsv } from '@/shared/csv'
import type { RowOf } from '@/ui/dataTable/DataTable'

export interface StockScope extends PartialPlace {
  isDemoMode: boolean
}

/** The shelves of a branch, or of all the company's; with a department, what lies in it and below. */
export function loadBranchStock(
  { tenantId, branchId, isDemoMode }: StockScope,
  departments: readonly DepartmentChoice[] = [],
  departmentId = '',
) {
  const wanted = inDepartment(
    departments.map(({ id }) => ({ department_group_id: id })),
    departments,
    departmentId,
  )
  return () => {
    const query = backendClient
      .rpc('stock_list', undefined, { get: true })
      .select(
        'id, branch_id, branch_name, branch_code, product_id, product_name, sku, quantity, min_quantity, max_quantity, last_restocked_at, stock_level',
      )
      .eq('is_demo', isDemoMode)
    if (branchId) query.eq('branch_id', branchId)
    else if (tenantId) query.eq('customer_id', tenantId)
    if (departmentId) {
      query.in(
        'department_id',
        wanted.map(({ department_group_id: id }) => id),
      )
    }
    return query
  }
}

export type StockRow = RowOf<ReturnType<typeof loadBranchStock>>

type Levels = Pick<Row<'branch_stock'>, 'quantity' | 'min_quantity'>

export const STOCK_LEVELS = [
  { value: 'in', label: 'In stock' },
  { value: 'low', label: 'Low' },
  { value: 'out', label: 'Out' },
]

/** The backend says the same in `stock_list`, for the filter. */
export function stockLevelStatus({ quantity, min_quantity: lowest }: Levels) {
  if (quantity <= 0) return 'Out of Stock'
  return quantity <= (lowest ?? 0) ? 'Low Stock' : 'In Stock'
}

export type StockField = 'quantity' | 'min_quantity' | 'max_quantity'

/** Sets one figure of a row, and no other: sales change the quantity while somebody sets its levels. */
export const updateStockField = (id: string, field: StockField, value: number) =>
  updateExpected(
    'branch_stock',
    id,
    {},
    {
      [field]: value,
      ...(field === 'quantity' && { last_restocked_at: new Date().toISOString() }),
    },
  )

const place = ({ tenantId, branchId, isDemoMode }: StockScope) => ({
  _customer_id: tenantId!,
  _is_demo: isDemoMode,
  ...(branchId && { _branch_id: branchId }),
})

/** How many products are on sale, and how many stock records they lack here. */
export const missingStock = (scope: StockScope) =>
  queryOptions({
    queryKey: ['missing_stock', scope],
    queryFn: async () => {
      const [products, branches, missing] = await Promise.all([
        backendClient
          .from('products')
          .select('id', { count: 'exact', head: true })
          .eq('customer_id', scope.tenantId!)
          .eq('is_active', true)
          .throwOnError(),
        backendClient
          .from('branches')
          .select('id', { count: 'exact', head: true })
          .eq('customer_id', scope.tenantId!)
          .eq('is_active', true)
          .throwOnError(),
        backendClient
          .rpc('missing_stock', place(scope), { get: true, head: true, count: 'exact' })
          .throwOnError(),
      ])
      return { products: products.count ?? 0, branches: branches.count ?? 0, missing: missing.count ?? 0 }
    },
    enabled: Boolean(scope.tenantId),
  })

/** Creates what is missing, part by part, so that tills can sell in between. */
export async function initialiseMissingStock(
  scope: StockScope,
): Promise<{ records: number; branches: number }> {
  const branches = new Set<string>()
  let records = 0
  for (;;) {
    const { data } = await backendClient.rpc('create_missing_stock', place(scope)).throwOnError()
    if (data.length === 0) return { records, branches: branches.size }
    for (const part of data) {
      branches.add(part.branch_id)
      records += part.records
    }
  }
}

/** Other programs read this file: plain lines, without the mark that spreadsheets like. */
export function exportStockCsv(rows: readonly StockRow[]) {
  const lines = rows.map((row) => [
    row.sku,
    row.product_name,
    row.branch_name,
    row.branch_code,
    row.quantity,
    row.min_quantity,
    row.max_quantity,
    stockLevelStatus(row),
    row.last_restocked_at,
  ])
  const header = [
    'SKU',
    'Product',
    'Branch',
    'Branch Code',
    'Quantity',
    'Min',
    'Max',
    'Status',
    'Last Restocked',
  ]
  return {
    name: `stock-export-${new Date().toISOString().slice(0, 10)}.csv`,
    csv: toCsv([header, ...lines], { byteOrderMark: false, lineEnd: '\n' }),
  }
}
