import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import type { RowSource } from '@/ui/dataTable/backendRows'

export type Batch = Pick<
  Row<'stock_batches'>,
  'id' | 'batch_number' | 'branch_id' | 'received_at' | 'expiry_date' | 'quantity_remaining'
> & { product_name: string; branch_name: string }

/** Those of all stores: what expires in one may still be sold in another. */
export const batchesOf = (tenantId: string, isInStock: boolean) => () => {
  const batches = backendClient
    .from('stock_batch_list')
    .select(
      'id, batch_number, product_name, branch_id, branch_name, received_at, expiry_date, quantity_remaining',
    )
    .eq('tenant_id', tenantId)
  // Types take every column of a view for one that may be empty.
  return (isInStock ? batches.gt('quantity_remaining', 0) : batches) as unknown as ReturnType<
    RowSource<Batch>
  >
}

const DAY_MS = 24 * 60 * 60_000
const SOON_DAYS = 30

/** A batch may no longer be sold on the day that is printed on it. */
export function expiryOf(expiryDate: string | null, now = Date.now()): 'none' | 'expired' | 'soon' | 'valid' {
  if (!expiryDate) return 'none'
  const left = Date.parse(`${expiryDate}T00:00:00+02:00`) - now
  if (left <= 0) return 'expired'
  return Math.floor(left / DAY_MS) <= SOON_DAYS ? 'soon' : 'valid'
}
