import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { RowChangedError, readRow, updateExpected } from '@/core/writes'
import { normalizeBarcode } from '@/shared/barcodes'
import type { Stocktake } from './stocktakes'

const readLines = (stocktakeId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('stocktake_items')
      .select(
        'id, branch_id, product_id, system_qty, cost_price, counted_qty, counted_at, counted_by, notes, products(name, sku, barcode, category, sold_unit)',
      )
      .eq('stocktake_id', stocktakeId)
      .order('id')
      .range(from, to),
  )

const byName = new Intl.Collator('en-ZA', { sensitivity: 'base', numeric: true }).compare

/** Numbered by name: the number stays, whatever the list is narrowed to. */
export const linesQuery = (stocktakeId: string) => ({
  queryKey: ['stocktake_items', stocktakeId],
  queryFn: async () => {
    const rows = (await readLines(stocktakeId)).map(({ products, ...line }) => ({
      ...line,
      name: products?.name ?? '(product)',
      sku: products?.sku ?? null,
      barcode: products?.barcode ?? null,
      category: products?.category ?? null,
      /** Stock is kept in the unit in which it is sold. */
      unit: products?.sold_unit ?? null,
    }))
    rows.sort((one, other) => byName(one.name, other.name))
    return rows.map((line, index) => ({ ...line, line_no: index + 1 }))
  },
})

export type CountLine = Awaited<ReturnType<ReturnType<typeof linesQuery>['queryFn']>>[number]

type Counted = Pick<CountLine, 'counted_qty' | 'system_qty'>

/** How much more lies there than the system had. Null while nobody has counted. */
export const varianceOf = ({ counted_qty, system_qty }: Counted): number | null =>
  counted_qty === null ? null : Math.round((counted_qty - (system_qty ?? 0)) * 1e6) / 1e6

export const varianceValueOf = (line: Counted & Pick<CountLine, 'cost_price'>): number | null => {
  const variance = varianceOf(line)
  return variance === null ? null : variance * (line.cost_price ?? 0)
}

export interface CountFigures {
  total: number
  counted: number
  uncounted: number
  zero: number
  variance: number
  varianceValue: number
  /** What the uncounted lines are worth, by what the system has of them. */
  uncountedValue: number
  percent: number
}

export function figuresOf(lines: readonly CountLine[]): CountFigures {
  const figures = { counted: 0, zero: 0, variance: 0, varianceValue: 0, uncountedValue: 0 }
  for (const line of lines) {
    if (line.counted_qty === null) {
      figures.uncountedValue += (line.system_qty ?? 0) * (line.cost_price ?? 0)
      continue
    }
    figures.counted++
    if (line.counted_qty === 0) figures.zero++
    if (varianceOf(line)) figures.variance++
    figures.varianceValue += varianceValueOf(line) ?? 0
  }
  const total = lines.length
  return {
    ...figures,
    total,
    uncounted: total - figures.counted,
    percent: total > 0 ? Math.round((figures.counted / total) * 100) : 0,
  }
}

export type LineFilter = 'all' | 'uncounted' | 'counted' | 'zero' | 'variance'

export const passes: Record<LineFilter, (line: CountLine) => boolean> = {
  all: () => true,
  uncounted: (line) => line.counted_qty === null,
  counted: (line) => line.counted_qty !== null,
  zero: (line) => line.counted_qty === 0,
  variance: (line) => Boolean(varianceOf(line)),
}

/** Two counts of one product, of which the second is just being saved. */
export interface SecondCount {
  line: CountLine
  others: number
  mine: number
  /** By how much the stock has changed between the two. */
  moved: number
}

/** The same place, or is there more of it elsewhere? Gives what is there in all; null changes nothing. */
export type AskWhere = (second: SecondCount) => Promise<number | null>

async function movedSince({ branch_id, product_id, counted_at }: CountLine): Promise<number> {
  const moved = await readAllPages((from, to) =>
    backendClient
      .from('stock_movements')
      .select('quantity')
      .eq('branch_id', branch_id!)
      .eq('product_id', product_id)
      .gt('moved_at', counted_at!)
      .not('balance_after', 'is', null)
      .order('id')
      .range(from, to),
  )
  return addUp(moved.map(({ quantity }) => quantity))
}

/** What somebody has typed. It is kept until it is saved, with what he answered meanwhile. */
export interface Count {
  quantity: number | null
  /** As it was typed, where that was more than a number. */
  expression?: string | null
  /** When it was counted; without it that is now. */
  at?: string
  /** What becomes of another one's count. */
  answered?: { others: number; total: number }
}

/** Two people save one line at the same moment: more than a few times in a row it is something else. */
const ATTEMPTS = 5

/**
 * Saves what somebody has counted, unless the line holds another one's count: then he is asked. Gives the line as it then
 * stands, or null where nothing was to be changed.
 */
export async function saveCount(
  line: CountLine,
  count: Count,
  userId: string,
  ask: AskWhere,
): Promise<CountLine | null> {
  let seen = line
  for (let attempt = 1; ; attempt++) {
    const others = seen.counted_qty
    const isSecond = others !== null && (seen !== line || seen.counted_by !== userId)
    if (isSecond && count.quantity !== null && count.answered?.others !== others) {
      const total = await ask({ line: seen, others, mine: count.quantity, moved: await movedSince(seen) })
      if (total === null) return null
      count.answered = { others, total }
    }
    const total = isSecond && count.answered ? count.answered.total : count.quantity
    try {
      const saved = await updateExpected(
        'stocktake_items',
        line.id,
        { counted_qty: others },
        { counted_qty: total, counted_by: userId, ...(count.at && { counted_at: count.at }) },
      )
      return { ...line, ...changed(saved) }
    } catch (error) {
      const row = error instanceof RowChangedError && (await readRow('stocktake_items', line.id))
      if (!row || row.counted_qty === others || attempt === ATTEMPTS) throw error
      seen = { ...line, ...changed(row) }
      const hasLanded = row.counted_by === userId && [total, count.answered?.total].includes(row.counted_qty)
      // Nor does anybody clear a count that he hasn't seen.
      if (hasLanded || count.quantity === null) return seen
    }
  }
}

/** One more has gone through the counter's hands, on top of whatever was counted by then. */
export async function addToCount(line: CountLine, amount: number, userId: string): Promise<CountLine> {
  let seen = line.counted_qty
  for (let attempt = 1; ; attempt++) {
    try {
      const saved = await updateExpected(
        'stocktake_items',
        line.id,
        { counted_qty: seen },
        { counted_qty: addUp([seen ?? 0, amount]), counted_by: userId },
      )
      return { ...line, ...changed(saved) }
    } catch (error) {
      const row = error instanceof RowChangedError && (await readRow('stocktake_items', line.id))
      if (!row || row.counted_qty === seen || attempt === ATTEMPTS) throw error
      seen = row.counted_qty
    }
  }
}

/** 0.1 and 0.2 are 0.3. */
export const addUp = (quantities: readonly number[]) =>
  Math.round(quantities.reduce((sum, quantity) => sum + quantity, 0) * 1e6) / 1e6

type StoredLine = Pick<
  CountLine,
  'system_qty' | 'cost_price' | 'counted_qty' | 'counted_at' | 'counted_by' | 'notes'
>

/** What the backend says of a line that is shown already. */
const changed = ({ system_qty, cost_price, counted_qty, counted_at, counted_by, notes }: StoredLine) => ({
  system_qty,
  cost_price,
  counted_qty,
  counted_at,
  counted_by,
  notes,
})

export async function saveNote(line: CountLine, note: string): Promise<CountLine> {
  const saved = await updateExpected('stocktake_items', line.id, {}, { notes: note || null })
  return { ...line, ...changed(saved) }
}

/** The count's own record: what stood there before, and what was typed. Counting doesn't wait for it. */
export function noteCounted(
  { tenant_id, branch_id, id }: Pick<Stocktake, 'id' | 'tenant_id' | 'branch_id'>,
  before: CountLine,
  after: CountLine,
  userId: string,
  expression: string | null = null,
): void {
  if (after.counted_qty === null || (after.counted_qty === before.counted_qty && !expression)) return
  backendClient
    .from('stocktake_events')
    .insert({
      tenant_id,
      branch_id,
      stocktake_id: id,
      item_id: after.id,
      event_type: before.counted_qty === null ? 'item_counted' : 'item_recounted',
      actor_id: userId,
      details: {
        product_id: after.product_id,
        product_name: after.name,
        prior_qty: before.counted_qty,
        new_qty: after.counted_qty,
        expression,
        base_unit: after.unit,
      },
    })
    .then(({ error }) => {
      if (error) console.warn('[stocktake] audit event failed', error)
    })
}

/** A scanned code means what it means at the till: also that of a case, with all that is in it. */
export async function findScanned(
  lines: readonly CountLine[],
  code: string,
  tenantId: string,
): Promise<{ line: CountLine; amount: number } | null> {
  const text = normalizeBarcode(code)
  const own = lines.find(({ barcode, sku }) => barcode === text || sku === code.trim())
  if (own) return { line: own, amount: 1 }
  const { data } = await backendClient
    .from('product_barcodes')
    .select('product_id, pack_qty, products!inner(customer_id)')
    .eq('barcode', text)
    .eq('products.customer_id', tenantId)
    .limit(1)
    .throwOnError()
  const found = data[0]
  const line = found && lines.find(({ product_id }) => product_id === found.product_id)
  return line ? { line, amount: found.pack_qty || 1 } : null
}
