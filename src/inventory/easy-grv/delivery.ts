import type { ActionReply } from '@/device/terminalProxy'
import { newId } from '@/shared/ids'
import { multiplyMoney, roundCents } from '@/shared/money'

/** A product as it may come in. */
export type Goods = ActionReply<'find_goods'>['goods'][number]

/** How a line was captured first. */
export type Capture = 'scan' | 'ocr' | 'manual'

export interface DraftLine {
  key: string
  goods: Goods
  /** In the product's own unit, whatever pack was scanned. */
  quantity: number
  /** Without VAT. */
  unitCost: number
  source: Capture
}

interface Captured {
  quantity?: number
  /** Without one it has cost what it did last. */
  unitCost?: number | null
  source: Capture
}

/** What comes twice stands in one line, at the cost and in the place of the first. */
export function addGoods(
  lines: readonly DraftLine[],
  goods: Goods,
  { quantity = 1, unitCost, source }: Captured,
): DraftLine[] {
  if (lines.some((line) => line.goods.id === goods.id)) {
    return lines.map((line) =>
      line.goods.id === goods.id ? { ...line, quantity: line.quantity + quantity } : line,
    )
  }
  return [...lines, { key: newId(), goods, quantity, unitCost: unitCost ?? goods.cost_excl ?? 0, source }]
}

/** Per cent by which a cost may move before somebody should look. */
const COST_VARIANCE_LIMIT = 30

/** By how many per cent a line costs more than last time. Null where either is unknown. */
export function costChange({ unitCost, goods: { cost_excl: last } }: Pick<DraftLine, 'unitCost' | 'goods'>) {
  return last && last > 0 && unitCost > 0 ? ((unitCost - last) / last) * 100 : null
}

export const isCostFlagged = (line: Pick<DraftLine, 'unitCost' | 'goods'>) =>
  Math.abs(costChange(line) ?? 0) > COST_VARIANCE_LIMIT

export const lineTotal = ({ quantity, unitCost }: DraftLine) => multiplyMoney(unitCost, quantity)

export const draftTotal = (lines: readonly DraftLine[]) =>
  roundCents(lines.reduce((sum, line) => sum + lineTotal(line), 0))
