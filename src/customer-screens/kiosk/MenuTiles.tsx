/*
 * Draws catalogue rows as a scrolling grid of tiles to tap, at first the leading sixty and sixty
 * more whenever the end of the list comes near. `wanted` counts the tiles asked for, and an
 * observer on a thin element below the grid raises it. A tile gets its count by product id and its
 * look by row, and hands its row back on a tap. Tiles are memoised, so one is skipped in a redraw
 * only if `onPress`, its row and the values from `lookOf` are the same as before.
 */
import { memo, useEffect, useRef, useState } from 'react'
import { tileName } from '@/pos/grid/tileName'
import { formatMoney } from '@/shared/money'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { ProductPicture } from './ProductPicture'
import type { MenuLook } from './useMenuLooks'

/** Some four screens of a tablet. What nobody has scrolled to yet costs the first tap nothing. */
const AT_ONCE = 60
/**
 * Measured against the scroll area: in one that is 800 px high, more tiles are asked for once the
 * end is within 800 px below it.
 */
const GROW_AHEAD = '100%'

interface MenuTilesProps {
  rows: readonly CatalogueRow[]
  counts: ReadonlyMap<string, number>
  lookOf: (row: CatalogueRow) => MenuLook
  onPress: (row: CatalogueRow) => void
}

export function MenuTiles({ rows, counts, lookOf, onPress }: MenuTilesProps) {
  const [wanted, setWanted] = useState(AT_ONCE)
  const area = useRef<HTMLDivElement>(null)
  const end = useRef<HTMLDivElement>(null)
  // With 130 rows `wanted` goes 60, 120, 180. At 180 this turns false and the watching stops;
  // `slice` ends at the last row by itself.
  const hasMore = wanted < rows.length
  // The end may still be in view after the list has grown: a new observer says so.
  useEffect(() => {
    if (!end.current || !hasMore) return
    // The callback holds the `wanted` of its own render, so several calls from one observer still
    // add a single step.
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setWanted(wanted + AT_ONCE),
      { root: area.current, rootMargin: GROW_AHEAD },
    )
    observer.observe(end.current)
    return () => observer.disconnect()
  }, [hasMore, wanted])

  return (
    <div ref={area} className="h-full overflow-y-auto overscroll-contain p-3">
      <div className="grid grid-cols-[repeat(auto-fill,minmax(12.5rem,1fr))] gap-3 portrait:grid-cols-3">
        {rows.slice(0, wanted).map((row) => (
          <MenuTile
            key={row.id}
            row={row}
            count={counts.get(row.product.id) ?? 0}
            {...lookOf(row)}
            onPress={onPress}
          />
        ))}
      </div>
      <div ref={end} className="h-px" />
    </div>
  )
}

interface MenuTileProps extends MenuLook {
  row: CatalogueRow
  /** Of it in the order. */
  count: number
  onPress: (row: CatalogueRow) => void
}

/** A tap draws this one tile anew. */
const MenuTile = memo(function MenuTile({ row, count, tone, drawing, onPress }: MenuTileProps) {
  const { product, price } = row
  return (
    <button
      type="button"
      className={`pressable-tile focus-ring relative flex h-60 flex-col rounded-xl p-3 text-left [content-visibility:auto] ${tone}`}
      onClick={() => onPress(row)}
    >
      <ProductPicture
        key={product.image_url}
        src={product.image_url}
        drawing={drawing}
        className="mb-3 h-32 w-full shrink-0"
      />
      <span className="line-clamp-2 font-semibold text-card-foreground text-lg leading-6">
        {tileName(product.name)}
      </span>
      <span className="mt-auto text-card-foreground text-lg tabular-nums leading-6">
        {formatMoney(price)}
      </span>
      {count > 0 && (
        <span className="absolute top-2 right-2 grid h-9 min-w-9 place-items-center rounded-full bg-foreground px-2 font-semibold text-background text-lg tabular-nums">
          {count}
          <span className="sr-only"> in your order</span>
        </span>
      )}
    </button>
  )
})
