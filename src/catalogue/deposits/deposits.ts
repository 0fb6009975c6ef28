import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, readRow } from '@/core/writes'
import { z } from '@/shared/zod'

/** A kind of container that customers bring back, with what they have paid for it. */
export type DepositItem = Row<'deposit_items'>

export const depositItemsQuery = (tenantId: string) => ({
  queryKey: ['deposit_items', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('deposit_items')
        .select('*')
        .eq('tenant_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

/** Null for that of another company. */
export async function readDepositItem(tenantId: string, id: string): Promise<DepositItem | null> {
  const item = await readRow('deposit_items', id)
  return item?.tenant_id === tenantId ? item : null
}

export const depositItemSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Name required')),
  sku: z.string().check(z.trim()),
  barcode: z.string().check(z.trim()),
  deposit_amount: z.nullable(z.number().check(z.nonnegative('Enter 0 or more'))),
  is_active: z.boolean(),
})
