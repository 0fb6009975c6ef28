import { formatQuantity, padRow } from '../escpos/lines'

/*
 * What a slip is filled with, and the lines that paper and preview have in common.
 */

/** One line of an order as the kitchen needs it. */
export interface KitchenItem {
  productName: string
  /** 1 when absent. */
  quantity?: number
  /** Who prepares it; null for the branch's default kitchen printer. */
  kitchenStationId: string | null
  modifiers?: { name: string; quantity?: number }[]
  removedIngredients?: string[]
  /** The cashier's word on this line. */
  specialNote?: string
  /** What came with an order from outside. */
  notes?: string
}

export interface CashCount {
  denomination: number
  quantity: number
  subtotal: number
}

export interface SlipRecord {
  [field: string]: unknown
  items?: readonly KitchenItem[]
  counts?: readonly CashCount[]
}

type CashUpField =
  | 'businessName'
  | 'dateTime'
  | 'terminalShort'
  | 'cashUpByName'
  | 'txCount'
  | `${'totalRevenue' | 'cashSales' | 'cardSales' | 'splitSales'}R`
  | `${'totalVat' | 'totalDiscounts' | 'totalRefunds' | 'openingFloat'}R`
  | `${'totalCounted' | 'expected' | 'variance'}R`
  | `${'cardCounted' | 'otherCounted' | 'grandCounted' | 'grandExpected' | 'grandVariance'}R`

/** What designs of the cash-up slip can name. The till fills in all of it, and so does the designer's preview. */
export type CashUpRecord = Record<CashUpField, string> & { counts: readonly CashCount[] }

export interface RenderOptions {
  /** Characters in a line; 32 when it is left out. */
  width?: number
  data: SlipRecord
}

/** Empty where any step of the path is missing. */
export function valueAt(data: unknown, path = ''): string {
  const value = path
    .split('.')
    .reduce<unknown>((found, step) => (found as Record<string, unknown> | null | undefined)?.[step], data)
  return String(value ?? '')
}

export const cased = (text: string | null | undefined, upper = false): string =>
  upper ? (text ?? '').toUpperCase() : (text ?? '')

export const itemLead = ({ quantity }: KitchenItem): string =>
  `${formatQuantity(Number(quantity ?? 1)).padStart(2)} x `

export const modifierText = ({ name, quantity = 1 }: { name: string; quantity?: number }): string =>
  quantity > 1 ? `${quantity}x ${name}` : name

export function countLines(counts: readonly CashCount[] = [], width: number): string[] {
  const rows = counts
    .filter(({ quantity }) => quantity > 0)
    .map(({ denomination, quantity, subtotal }) =>
      padRow(
        `R${denomination.toFixed(2)}`,
        `${String(quantity).padStart(3)}   R${subtotal.toFixed(2)}`,
        width,
      ),
    )
  return [padRow('Denom', 'Qty   Total', width), ...rows]
}
