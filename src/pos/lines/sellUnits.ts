import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Row } from '@/core/writes'
import { readExtras } from '@/device/storedExtras'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'
import { multiplyMoney } from '@/shared/money'
import { useTillRows } from './useTillRows'

export type SellUnit = Row<'product_units'>

export interface ChosenUnit {
  unitName: string
  /** Of the whole pack, with VAT. */
  unitPrice: number
  quantityPerUnit: number
  /** Empty for the plain item. */
  unitId: string
}

const FRESH_MS = 5 * 60_000

/**
 * All units in which the company sells something. One read serves the whole grid, so that the picker opens with its
 * choices in it.
 */
export const useSellUnits = () =>
  useTillRows<SellUnit>(['pos-product-units'], {
    kept: () => readExtras<SellUnit>('product_units'),
    live: readSellUnits,
    staleTime: FRESH_MS,
  })

export const readSellUnits = (): Promise<SellUnit[]> =>
  selectWithProxyFallback('product_units', readTerminalSession()?.branch_id ?? '', async () => ({
    data: await readAllPages((from, to) =>
      backendClient
        .from('product_units')
        .select('*')
        .eq('is_sell_unit', true)
        .eq('is_active', true)
        .order('id')
        .range(from, to),
    ),
    error: null,
  }))

/** In the order in which the picker offers them. */
export function unitsOf(units: readonly SellUnit[], productId: string, basePrice: number): ChosenUnit[] {
  return units
    .filter((unit) => unit.product_id === productId)
    .sort((one, other) => (one.sort_order ?? 0) - (other.sort_order ?? 0))
    .map((unit) => {
      const quantityPerUnit = unit.quantity_per_unit ?? 1
      return {
        unitName: unit.unit_name,
        unitPrice: unit.sell_price ?? multiplyMoney(basePrice, quantityPerUnit),
        quantityPerUnit,
        unitId: unit.id,
      }
    })
}

export const plainItem = (basePrice: number): ChosenUnit => ({
  unitName: 'Each',
  unitPrice: basePrice,
  quantityPerUnit: 1,
  unitId: '',
})
