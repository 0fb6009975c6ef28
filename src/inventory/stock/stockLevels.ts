import { backendClient } from '@/core/backendClient'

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

export interface StockLevels {
  /** How many products have each status; those that none has are missing. */
  counts: Record<string, number>
  rows: InventoryAnalyticsRow[] | null
}

/** Of a company, the products' stock at all its branches together. The rows come only where somebody looks at them. */
export async function loadStockLevels(
  { branchId, customerId }: InventoryScope,
  isWhole: boolean,
): Promise<StockLevels> {
  if (!branchId && !customerId) return { counts: {}, rows: [] }
  const { data } = await backendClient
    .rpc('stock_levels', { _customer_id: customerId, _branch_id: branchId, _is_whole: isWhole })
    .throwOnError()
  return data as unknown as StockLevels
}
