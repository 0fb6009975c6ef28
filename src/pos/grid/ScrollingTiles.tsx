import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { ScreenShape } from '@/terminal/settings/useDisplayProfile'
import { PRODUCT_GRID_PAGE_SIZE } from '../catalogue/productGrid'
import { BackTile, ComboTile, ProductTile } from './ProductTile'
import type { TilesProps } from './tiles'

/** So far before its end comes into view the list grows. */
const GROW_AHEAD_PX = 300

const TWO_ROWS = { gridRow: 'span 2', '--tile-height': '16rem' }
const SPANS: Record<string, CSSProperties> = {
  large: { ...TWO_ROWS, gridColumn: 'span 2' },
  wide: { gridColumn: 'span 2' },
  tall: TWO_ROWS,
}

interface ScrollingTilesProps extends TilesProps {
  /** Another number stands for another list, which begins at its top. */
  list: number
  columns: number
  shape: ScreenShape
}

/** The whole catalogue in one list, of which only as much is made as somebody has scrolled to. */
export function ScrollingTiles({
  list,
  columns,
  shape,
  products,
  combos,
  onBack,
  ...tiles
}: ScrollingTilesProps) {
  const [grown, setGrown] = useState({ list, wanted: PRODUCT_GRID_PAGE_SIZE })
  const wanted = grown.list === list ? grown.wanted : PRODUCT_GRID_PAGE_SIZE
  const count = Math.min(wanted, products.length)
  const hasMore = count < products.length
  const end = useRef<HTMLDivElement>(null)
  // The end may still be in view after the list has grown.
  useEffect(() => {
    if (!end.current || !hasMore) return
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setGrown({ list, wanted: count + PRODUCT_GRID_PAGE_SIZE }),
      { rootMargin: `${GROW_AHEAD_PX}px` },
    )
    observer.observe(end.current)
    return () => observer.disconnect()
  }, [hasMore, count, list])

  const area = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tiles stay and get other products
  useLayoutEffect(() => {
    if (area.current?.scrollTop) area.current.scrollTop = 0
  }, [list])

  return (
    <div
      ref={area}
      className="min-h-0 flex-1 overflow-y-auto overscroll-contain [container-type:inline-size]"
    >
      <div
        className="grid auto-rows-(--tile-height) grid-flow-dense gap-2"
        style={
          {
            // Wide tiles are higher too, and so are their letters.
            '--tile-height': `max(${shape === 'wide' ? '8rem' : '7.5rem'}, 100cqw / ${columns} * 0.6)`,
            fontSize: `clamp(1rem, 100cqw / ${columns} * 0.08, 1.5rem)`,
            gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
          } as CSSProperties
        }
      >
        {products.slice(0, count).map((row, at) => (
          <ProductTile
            // biome-ignore lint/suspicious/noArrayIndexKey: another product in the same place needs no new tile
            key={at}
            row={row}
            categoryColour={tiles.categoryColors[row.product.category ?? '']}
            look={tiles.lookOf(row)}
            isInstant={false}
            onPress={tiles.onProduct}
            style={SPANS[row.button_size ?? '']}
          />
        ))}
        {combos.map((combo) => (
          <ComboTile key={combo.id} combo={combo} isInstant={false} onPress={tiles.onCombo} />
        ))}
        {onBack && <BackTile isInstant={false} onBack={onBack} />}
      </div>
      <div ref={end} className="py-3 text-center text-muted-foreground">
        {hasMore && `Loading more… (${count} of ${products.length})`}
      </div>
    </div>
  )
}
