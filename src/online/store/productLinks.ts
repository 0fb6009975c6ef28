import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import { toCsv } from '@/shared/csv'
import type { Store, StorePlace } from './webStore'

type Reply = FunctionReply<'woocommerce-auto-link-products'>
export type Unmatched = Reply['unmatched'][number]

/** What a run has found. A preview has changed nothing. */
export type LinkResult = Pick<Reply, 'summary' | 'matched' | 'unmatched'> & { dryRun: boolean }

export async function autoLink({ branchId }: StorePlace, dryRun: boolean): Promise<LinkResult> {
  const { summary, matched, unmatched } = await callServerFunction(
    'woocommerce-auto-link-products',
    { branchId, dryRun },
    { fallback: 'Auto-link failed' },
  )
  return { summary, matched, unmatched, dryRun }
}

export interface BranchProduct {
  id: string
  name: string
  sku: string
}

/** Everything that the branch sells, by name. */
export async function readBranchProducts(branchId: string): Promise<BranchProduct[]> {
  const rows = await readAllPages((from, to) =>
    backendClient
      .from('branch_products')
      .select('product_id, products!inner(id, name, sku, is_active)')
      .eq('branch_id', branchId)
      .eq('is_available', true)
      .order('product_id')
      .range(from, to),
  )
  return rows
    .flatMap(({ products: { is_active, ...product } }) => (is_active ? [product] : []))
    .sort((one, other) => one.name.localeCompare(other.name))
}

export async function linkByHand(
  { branchId, tenantId }: StorePlace,
  store: Store,
  { wcId, wcParentId, wcSku }: Unmatched,
  productId: string,
): Promise<void> {
  await backendClient
    .from('woocommerce_product_links')
    .upsert(
      {
        tenant_id: tenantId,
        branch_id: branchId,
        store_id: store.id,
        product_id: productId,
        wc_product_id: wcId,
        wc_parent_id: wcParentId,
        wc_sku: wcSku,
        sync_state: 'synced',
        published: true,
        last_pushed_at: new Date().toISOString(),
      },
      { onConflict: 'store_id,product_id' },
    )
    .throwOnError()
}

/** The result once a row of it was linked by hand. */
export function withLink(result: LinkResult, row: Unmatched, posName: string): LinkResult {
  const { summary, matched, unmatched } = result
  const { wcId, wcName, wcSku } = row
  return {
    ...result,
    summary: { ...summary, matched: summary.matched + 1, unmatched: summary.unmatched - 1 },
    matched: [{ wcId, wcName, wcSku, posName, via: 'name' }, ...matched],
    unmatched: unmatched.filter((each) => each.wcId !== wcId),
  }
}

export function linkReport({ matched, unmatched, dryRun }: LinkResult): string {
  const state = dryRun ? 'Would link' : 'Linked'
  return toCsv(
    [
      ['Status', 'WC ID', 'WC Name', 'WC SKU', 'Tillora Name', 'Matched via'],
      ...matched.map(({ wcId, wcName, wcSku, posName, via }) => [state, wcId, wcName, wcSku, posName, via]),
      ...unmatched.map(({ wcId, wcName, wcSku }) => ['Unmatched', wcId, wcName, wcSku, '', '']),
    ],
    { byteOrderMark: false, lineEnd: '\n', quotes: true },
  )
}
