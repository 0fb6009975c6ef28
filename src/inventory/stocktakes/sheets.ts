import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Stocktake } from './stocktakes'

const PRINTED = 'sheet_printed'

/** Whether counts may come from paper, on any device: then they are older than the moment in which they are typed. */
export const sheetPrintedQuery = (stocktakeId: string) => ({
  queryKey: ['stocktake_events', stocktakeId, PRINTED],
  queryFn: async () => {
    const { data } = await backendClient
      .from('stocktake_events')
      .select('id')
      .eq('stocktake_id', stocktakeId)
      .eq('event_type', PRINTED)
      .limit(1)
      .throwOnError()
    return data.length > 0
  },
})

export async function noteSheetPrinted(stocktake: Stocktake, userId: string): Promise<void> {
  await backendClient
    .from('stocktake_events')
    .insert({
      tenant_id: stocktake.tenant_id,
      branch_id: stocktake.branch_id,
      stocktake_id: stocktake.id,
      event_type: PRINTED,
      actor_id: userId,
    })
    .throwOnError()
}

/** What customers pay at the branch. Read ahead: a browser opens the sheet's window straight from the click, or not at all. */
export const sellingPricesQuery = (branchId: string, isWanted: boolean) => ({
  queryKey: ['branch_products', branchId, 'selling prices'],
  enabled: isWanted,
  queryFn: async () => {
    const rows = await readAllPages((from, to) =>
      backendClient
        .from('branch_products')
        .select('product_id, price, products(retail_incl)')
        .eq('branch_id', branchId)
        .order('id')
        .range(from, to),
    )
    return new Map(
      rows.map(({ product_id, price, products }) => [product_id, price ?? products?.retail_incl ?? 0]),
    )
  },
})
