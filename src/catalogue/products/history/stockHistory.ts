import {
  ArrowDownToLine,
  ArrowUpFromLine,
  ChefHat,
  ClipboardCheck,
  type LucideIcon,
  PackageCheck,
  ShoppingCart,
  SlidersHorizontal,
  Trash2,
} from 'lucide-react'
import { backendClient } from '@/core/backendClient'
import type { Database } from '@/core/database.types'
import type { Tone } from '@/ui/figures/tones'

type Entry = Database['public']['Functions']['stock_history']['Returns'][number]

/** One change of a product's stock. A movement that touched no quantity on hand has no balance. */
export type StockChange = {
  [Column in keyof Entry]: Column extends 'id' | 'created_at' | 'movement_type' | 'quantity' | 'is_sandbox'
    ? Entry[Column]
    : Entry[Column] | null
}

interface MovementType {
  label: string
  /** In the filter, where they stand for many. */
  plural: string
  icon: LucideIcon
  tone?: Tone
}

export const STOCK_MOVEMENT_TYPES: Record<string, MovementType> = {
  grv: { label: 'GRV', plural: 'GRV Receipts', icon: PackageCheck, tone: 'success' },
  sale: { label: 'Sale', plural: 'Sales', icon: ShoppingCart, tone: 'primary' },
  stocktake: { label: 'Stocktake', plural: 'Stocktakes', icon: ClipboardCheck, tone: 'warning' },
  transfer_in: { label: 'Transfer In', plural: 'Transfers In', icon: ArrowDownToLine, tone: 'info' },
  transfer_out: { label: 'Transfer Out', plural: 'Transfers Out', icon: ArrowUpFromLine, tone: 'warning' },
  adjustment: { label: 'Adjustment', plural: 'Adjustments', icon: SlidersHorizontal },
  waste: { label: 'Waste', plural: 'Waste', icon: Trash2, tone: 'destructive' },
  production: { label: 'Production', plural: 'Production', icon: ChefHat, tone: 'info' },
}

export const movementType = (type: string): MovementType =>
  STOCK_MOVEMENT_TYPES[type] ?? STOCK_MOVEMENT_TYPES.adjustment!

/** The changes at one branch, or at all that the user may see. */
export const stockHistoryOf = (productId: string, branchId: string | undefined) => () =>
  backendClient
    .rpc(
      'stock_history',
      { _product_id: productId, ...(branchId && { _branch_id: branchId }) },
      { get: true },
    )
    .select('*')

/** A sale that an earlier system has kept. */
export const LEGACY_SALE = 'legacy_sale'

const DOCUMENTS: Record<string, string> = {
  sale: 'Sale',
  [LEGACY_SALE]: 'Sale',
  refund: 'Refund',
  grv: 'GRV',
  transfer: 'Transfer',
  stock_issue: 'Issue',
  stocktake: 'Stocktake',
  production: 'Batch',
}

const SHOWN_OF_ID = 8

/** The document as people know it. What has none is explained by its note. */
export function referenceOf(
  change: Omit<StockChange, 'id' | 'created_at' | 'quantity' | 'is_sandbox'>,
): string {
  const { document_type: type, document_id: id, document_number: number, movement_type, notes } = change
  if (number) return number
  const name = DOCUMENTS[type ?? '']
  if (name && id) return `${name} ${id.slice(0, SHOWN_OF_ID)}`
  return notes || movementType(movement_type).label
}

export async function readSalePreview(id: string) {
  const { data } = await backendClient
    .from('sales')
    .select(
      'id, order_number, created_at, total_amount, subtotal, tax_amount, payment_method, payment_status, customer_name, table_number, is_historical, lines:sale_items(id, quantity, unit_price, subtotal, product_name, products(name))',
    )
    .eq('id', id)
    .order('created_at', { referencedTable: 'sale_items' })
    .maybeSingle()
    .throwOnError()
  return data
}

export type SalePreview = NonNullable<Awaited<ReturnType<typeof readSalePreview>>>
