import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { PRODUCT_GRID_PAGE_SIZE } from '../catalogue/productGrid'
import { BackTile, ComboTile, ProductTile } from './ProductTile'
import type { TilesProps } from './tiles'

/** So far before its end comes into view the list grows. */
const GROW_AHEAD_PX = 300

const SPANS: Record<string, CSSProperties> = {
  large: { gridColumn: 'span 2', gridRow: 'span 2' },
  wide: { gridColumn: 'span 2' },
  tall: { gridRow: 'span 2' },
}

interface ScrollingTilesProps extends TilesProps {
  columns: number
  profile: 'square' | 'wide'
}

/** The whole catalogue in one list, of which only as much is made as somebody has scrolled to. */
export function ScrollingTiles({
  columns,
  profile,
  products,
  combos,
  onBack,
  ...tiles
}: ScrollingTilesProps) {
  const [wanted, setWanted] = useState(PRODUCT_GRID_PAGE_SIZE)
  const count = Math.min(wanted, products.length)
  const hasMore = count < products.length
  const end = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end may still be in view after the list has grown
  useEffect(() => {
    if (!end.current || !hasMore) return
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setWanted((before) => before + PRODUCT_GRID_PAGE_SIZE),
      { rootMargin: `${GROW_AHEAD_PX}px` },
    )
    observer.observe(end.current)
    return () => observer.disconnect()
  }, [hasMore, count])

  return (
    <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain">
      <div
        className={cn(
          'grid grid-flow-dense gap-2',
          profile === 'square' ? 'auto-rows-[minmax(7.5rem,auto)]' : 'auto-rows-[minmax(8rem,auto)]',
        )}
        style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
      >
        {products.slice(0, count).map((row) => (
          <ProductTile
            key={row.id}
            row={row}
            categoryColour={tiles.categoryColors[row.product.category ?? '']}
            icon={tiles.iconFor(row)}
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
