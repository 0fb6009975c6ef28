import { backendClient } from '@/core/backendClient'
import type { Database, Json } from '@/core/database.types'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { readAllPages } from '@/core/readPages'
import { toCsv } from '@/shared/csv'

export type SaleWithoutLines = Database['public']['Functions']['sales_without_items']['Returns'][number]

export const readSalesWithoutLines = (branchId: string): Promise<SaleWithoutLines[]> =>
  readAllPages((from, to) =>
    backendClient
      .rpc('sales_without_items', { p_branch_id: branchId })
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )

type Line = Record<string, Json>

/** What this device still knows of a sale's lines: from its history, or from the sale as it waited to be sent. */
async function linesOnDevice({ id, client_sale_id }: SaleWithoutLines): Promise<Line[]> {
  const kept = await offlineStorage.get<{ items?: Line[] }>(STORES.SALE_ITEMS_HISTORY, id)
  if (kept?.items?.length) return kept.items
  if (!client_sale_id) return []
  const waiting = await offlineStorage.get<{ sale_items?: Line[] }>(STORES.PENDING_SALES, client_sale_id)
  return waiting?.sale_items ?? []
}

export class NoLocalLinesError extends Error {
  override readonly name = 'NoLocalLinesError'
}

/** Returns how many lines the sale has got back. */
export async function reattachLines(sale: SaleWithoutLines): Promise<number> {
  const lines = await linesOnDevice(sale)
  if (lines.length === 0) {
    throw new NoLocalLinesError(
      'No local record for this sale exists on this device. Open this page on the terminal where the sale was rung up.',
    )
  }
  const { data } = await backendClient
    .rpc('reattach_sale_items', { p_sale_id: sale.id, p_items: lines })
    .throwOnError()
  return data
}

export async function reclassifyAsHdc({ id }: SaleWithoutLines): Promise<void> {
  await backendClient.rpc('reclassify_sale_as_hdc', { p_sale_id: id }).throwOnError()
}

const COLUMNS = [
  'order_number',
  'total_amount',
  'payment_method',
  'created_at',
  'client_sale_id',
  'terminal_id',
  'id',
] as const

/** Captured sales first, as the page's other readers expect them. */
export function saleIntegrityCsv(sales: readonly SaleWithoutLines[]): string {
  const line = (sale: SaleWithoutLines) => [
    sale.is_historical_capture ? 'HDC' : 'OFFLINE_ORPHAN',
    ...COLUMNS.map((column) => sale[column]),
  ]
  const sorted = [
    ...sales.filter((sale) => sale.is_historical_capture),
    ...sales.filter((sale) => !sale.is_historical_capture),
  ]
  const format = { byteOrderMark: false, lineEnd: '\n' } as const
  const head = toCsv([['category', ...COLUMNS.slice(0, -1), 'sale_id']], format)
  return sorted.length > 0 ? `${head}\n${toCsv(sorted.map(line), { ...format, quotes: true })}` : head
}
