import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { resolveRetailPrice } from '@/shared/prices'
import type { Product } from './products'

/** What tills ask for one item, VAT included: in a branch those of that branch, which may have a price of its own. */
export function useTillPrice(product: Product): number {
  const { branchId } = usePortalContext().context
  const { data: listing } = useQuery({
    queryKey: ['branch-products', branchId, product.id, 'price'],
    queryFn: async () => {
      const { data } = await backendClient
        .from('branch_products')
        .select('price')
        .eq('branch_id', branchId!)
        .eq('product_id', product.id)
        .maybeSingle()
        .throwOnError()
      return data
    },
    enabled: Boolean(branchId),
  })
  return resolveRetailPrice(product, listing?.price)
}
