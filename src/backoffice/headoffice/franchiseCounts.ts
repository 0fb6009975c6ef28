import { backendClient } from '@/core/backendClient'

export interface FranchiseCounts {
  branches: number
  users: number
  sales: number
  products: number
}

const COUNT = { count: 'exact', head: true } as const

export async function loadFranchiseCounts(tenantId: string): Promise<FranchiseCounts> {
  const [branches, users, sales, products] = await Promise.all([
    backendClient.from('branches').select('id', COUNT).eq('customer_id', tenantId),
    backendClient.from('user_assignments').select('user_id', COUNT).eq('customer_id', tenantId),
    backendClient
      .from('sales')
      .select('id, branches!inner()', COUNT)
      .eq('branches.customer_id', tenantId)
      // An open table isn't sold yet, and what was voided never was.
      .eq('payment_status', 'completed')
      .eq('is_sandbox', false),
    backendClient.from('products').select('id', COUNT).eq('customer_id', tenantId).eq('is_active', true),
  ])
  for (const { error } of [branches, users, sales, products]) {
    if (!error) continue
    console.error('Error fetching customer stats:', error)
    throw error
  }
  return {
    branches: branches.count ?? 0,
    users: users.count ?? 0,
    sales: sales.count ?? 0,
    products: products.count ?? 0,
  }
}
