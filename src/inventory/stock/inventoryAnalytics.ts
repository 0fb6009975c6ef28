import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

export interface InventoryScope {
  /** Counts before the company. */
  branchId?: string
  customerId?: string
}

export interface InventoryAnalyticsRow {
  product_id: string
  product_name: string
  category: string | null
  current_stock: number
  min_quantity: number
  max_quantity: number
  stock_status: string
  branch_count: number
}

export function scopeText({ branchId, customerId }: InventoryScope): string {
  if (branchId) return `branch:${branchId}`
  return customerId ? `tenant:${customerId}` : 'none'
}

/** Of a company, the products' stock at all its branches together. */
export async function loadInventoryAnalytics({
  branchId,
  customerId,
}: InventoryScope): Promise<InventoryAnalyticsRow[]> {
  if (!branchId && !customerId) return []
  const rows = branchId
    ? await readAllPages((from, to) =>
        backendClient
          .rpc('get_inventory_analytics', { p_branch_id: branchId })
          .order('product_name')
          .order('product_id')
          .range(from, to),
      )
    : await readAllPages((from, to) =>
        backendClient
          .rpc('get_inventory_analytics_tenant', { p_customer_id: customerId! })
          .order('product_name')
          .order('product_id')
          .range(from, to),
      )
  return rows.map((row) => ({
    ...row,
    current_stock: Number(row.current_stock),
    min_quantity: Number(row.min_quantity),
    max_quantity: Number(row.max_quantity),
    branch_count: 'branch_count' in row ? Number(row.branch_count ?? 0) : 1,
  }))
}
