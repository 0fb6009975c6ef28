import type { CSSProperties } from 'react'
import type { TerminalSettings } from '@/device/settings/terminalSettings'
import type { ScreenShape } from '@/terminal/settings/useDisplayProfile'

const COLUMNS = {
  square: { touch: 3, mouse: 4 },
  wide: { touch: 5, mouse: 6 },
  small: { touch: 4, mouse: 4 },
  handheld: { touch: 2, mouse: 2 },
}
const ROWS = { square: 4, wide: 3, small: 3, handheld: 3 }

export function cellsOf(
  { gridCols, gridRows, inputMode }: Pick<TerminalSettings, 'gridCols' | 'gridRows' | 'inputMode'>,
  shape: ScreenShape,
) {
  return {
    columns: gridCols >= 2 ? gridCols : COLUMNS[shape][inputMode],
    rows: gridRows >= 2 ? gridRows : ROWS[shape],
  }
}

/** A page of fixed tiles. It fills a box that is its `size` container. */
export const pageStyle = (columns: number, rows: number): CSSProperties & { fontSize: string } => ({
  ...{ '--tile-height': `calc((100cqh + 0.5rem) / ${rows} - 0.5rem)` },
  // Names grow with their tiles: what is read at a glance on 15 inches is read from afar on 22.
  fontSize: `clamp(1rem, min(100cqw / ${columns} * 0.12, 100cqh / ${rows} * 0.1), 1.75rem)`,
  gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
  gridTemplateRows: `repeat(${rows}, minmax(0, 1fr))`,
})

/** Between tiles. */
const GAP_PX = 8
/** Above and below what a tile holds. */
const PADDING_PX = 20
/** From this height on a tile has room for its category. */
const WITH_CATEGORY_PX = 132
const CATEGORY_PX = 18

/** As many lines of a name as a tile has room for, above its price: goods that differ at the end look alike without it. */
export function nameLines(pageHeight: number, rows: number, fontSize: number): number {
  const tile = (pageHeight + GAP_PX) / rows - GAP_PX
  const category = tile >= WITH_CATEGORY_PX ? CATEGORY_PX : 0
  const room = tile - PADDING_PX - category - 1.35 * fontSize
  return Math.max(1, Math.floor(room / (1.2 * fontSize)))
}

/** Where a page begins in the lists of products and of combos. */
export interface PageStart {
  product: number
  combo: number
}

/**
 * Shares products and combos out over pages of so many cells; one more start than there are pages. Combos stand on the
 * first pages, and as long as there are products they never take more than half of one: a menu of fifteen combos would
 * else leave no room for anything.
 */
export function pageStarts(products: number, combos: number, cells: number): PageStart[] {
  const starts: PageStart[] = [{ product: 0, combo: 0 }]
  let product = 0
  let combo = 0
  do {
    const room = Math.max(Math.floor(cells / 2), cells - (products - product))
    const taken = Math.min(combos - combo, room)
    product = Math.min(products, product + cells - taken)
    combo += taken
    starts.push({ product, combo })
  } while (product < products || combo < combos)
  return starts
}

/** More don't fit under the grid, and nobody counts them. */
const MOST_DOTS = 12

/** The pages that have a dot, with the current one in the middle where that is possible. */
export function dottedPages(pages: number, current: number): number[] {
  const first = pages > MOST_DOTS ? Math.max(0, Math.min(pages - MOST_DOTS, current - MOST_DOTS / 2)) : 0
  return Array.from({ length: Math.min(pages, MOST_DOTS) }, (_, at) => first + at)
}

const SWIPE_DISTANCE = 50
const SWIPE_SLANT = 1.2
const SWIPE_MS = 600

/** 1 for the next page, -1 for the one before, 0 for a touch that meant something else. */
export function swipeDirection(dx: number, dy: number, ms: number): -1 | 0 | 1 {
  const isSwipe =
    Math.abs(dx) >= SWIPE_DISTANCE && Math.abs(dx) >= SWIPE_SLANT * Math.abs(dy) && ms <= SWIPE_MS
  if (!isSwipe) return 0
  return dx < 0 ? 1 : -1
}
