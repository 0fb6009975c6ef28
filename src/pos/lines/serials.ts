import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { isQueuedSale } from '@/device/queue/queueRecords'
import { readExtras } from '@/device/storedExtras'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { withTimeout } from '@/shared/withTimeout'
import { readWholeQueue } from '@/terminal/queue/emergencySales'
import type { SerialPickMap } from './trackedLines'

/** A line of the cart whose units are known by their serial numbers. */
export interface PosSerialPickerLine {
  productId: string
  name: string
  quantity: number
  trackingMode: string
  /** What was picked for this line before, and what the receipt calls it; both of one length. */
  selectedUnitIds?: string[]
  selectedUnitLabels?: string[]
}

export type StockUnit = Pick<
  Row<'stock_units'>,
  'id' | 'serial_number' | 'unit_number' | 'status' | 'condition' | 'batch_id'
>

export interface PickedUnit {
  id: string
  label: string
}

/** All that the cart needs of one product, whatever number of lines it stands on. */
export interface SerialNeed {
  productId: string
  name: string
  quantity: number
  trackingMode: string
  picked: PickedUnit[]
}

export const labelOf = (unit: Pick<StockUnit, 'id' | 'serial_number' | 'unit_number'>) =>
  unit.serial_number || unit.unit_number || unit.id.slice(0, 8)

/**
 * Lines of one product draw on one list: with a list each, the same unit could leave the shop on both. Batches have
 * no units of their own to pick.
 */
export function serialNeeds(lines: readonly PosSerialPickerLine[]): SerialNeed[] {
  const needs = new Map<string, SerialNeed>()
  for (const line of lines) {
    if (line.trackingMode !== 'serial') continue
    const { productId, name, trackingMode } = line
    const need = needs.get(productId) ?? { productId, name, trackingMode, quantity: 0, picked: [] }
    need.quantity += line.quantity
    line.selectedUnitIds?.forEach((id, at) => {
      if (need.picked.some((unit) => unit.id === id)) return
      need.picked.push({ id, label: line.selectedUnitLabels?.[at] ?? id.slice(0, 8) })
    })
    needs.set(productId, need)
  }
  return [...needs.values()]
}

export const isComplete = ({ picked, quantity }: SerialNeed) => picked.length === quantity

export function pickMapOf(needs: readonly SerialNeed[]): SerialPickMap {
  return Object.fromEntries(
    needs
      .filter(({ picked }) => picked.length > 0)
      .map(({ productId, picked }) => [
        productId,
        { unitIds: picked.map(({ id }) => id), labels: picked.map(({ label }) => label) },
      ]),
  )
}

/** The oldest come first. A shop that holds more of one product types the number. */
const UNITS_LISTED = 500

export function matching(units: readonly StockUnit[], search: string): StockUnit[] {
  const text = search.trim().toLowerCase()
  const contains = (number: string | null) => number?.toLowerCase().includes(text)
  const found = text
    ? units.filter((unit) => contains(unit.serial_number) || contains(unit.unit_number))
    : units
  return found.slice(0, UNITS_LISTED)
}

const ANSWER_LIMIT_MS = 5000

/**
 * Throws when neither the backend nor the device knows. What this till has sold stays on the backend's list until
 * the sale has arrived there, which may take until tomorrow: such units are left out.
 */
export async function readStockUnits(productId: string, branchId?: string | null): Promise<StockUnit[]> {
  const read = withTimeout(readFromBackend(productId, branchId), ANSWER_LIMIT_MS, 'units in stock')
  const [units, queue] = await Promise.all([
    read.catch((error) => readKept(productId, branchId, error)),
    readWholeQueue(),
  ])
  const sold = new Set(queue.filter(isQueuedSale).flatMap((sale) => sale.stock_unit_ids ?? []))
  return units.filter(({ id }) => !sold.has(id)).sort(byArrival)
}

/** A delivery comes in at one moment; its units are then found by their numbers. */
const byArrival = (one: Row<'stock_units'>, other: Row<'stock_units'>) =>
  (one.received_at ?? '').localeCompare(other.received_at ?? '') ||
  labelOf(one).localeCompare(labelOf(other), undefined, { numeric: true })

function readFromBackend(productId: string, branchId?: string | null): Promise<Row<'stock_units'>[]> {
  const direct = () => {
    const inStock = backendClient
      .from('stock_units')
      .select('*')
      .eq('product_id', productId)
      .eq('status', 'in_stock')
      .order('received_at')
    return branchId ? inStock.eq('branch_id', branchId) : inStock
  }
  return selectWithProxyFallback('stock_units', branchId ?? '', direct, { productId })
}

async function readKept(productId: string, branchId: string | null | undefined, failure: unknown) {
  const units = await readExtras<Row<'stock_units'>>('stock_units', branchId)
  const kept = units.filter((unit) => unit.product_id === productId && unit.status === 'in_stock')
  if (kept.length === 0) throw failure
  return kept
}
