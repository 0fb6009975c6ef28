import { ChevronLeft, ChevronRight } from 'lucide-react'
import { memo, type TouchEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { fastTapHandlers } from '@/ui/touch/fastTap'
import { dottedPages, nameLines, pageStarts, pageStyle, swipeDirection } from './gridLayout'
import { BackTile, ComboTile, ProductTile } from './ProductTile'
import type { TilesProps } from './tiles'

interface PagedTilesProps extends TilesProps {
  /** Another number stands for another list, which begins at its first page. */
  list: number
  columns: number
  rows: number
}

/** Fixed pages: every product keeps its place, where a practised hand finds it without looking. */
export function PagedTiles({ list, columns, rows, products, combos, onBack, ...tiles }: PagedTilesProps) {
  const cells = Math.max(1, columns * rows - (onBack ? 1 : 0))
  const starts = useMemo(
    () => pageStarts(products.length, combos.length, cells),
    [products.length, combos.length, cells],
  )
  const pages = starts.length - 1
  const [lastTurned, setTurned] = useState({ list, page: 0, from: 0 })
  const turned = lastTurned.list === list ? lastTurned : { list, page: 0, from: 0 }
  const current = Math.min(turned.page, pages - 1)
  const isSingle = pages === 1
  const goTo = useCallback(
    (page: number) => {
      if (page >= 0 && page < pages && page !== current) setTurned({ list, page, from: current })
    },
    [list, pages, current],
  )
  const [start, end] = [starts[current]!, starts[current + 1]!]
  const slide = { '--slide-from': turned.page > turned.from ? '3rem' : '-3rem' }

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-2">
      <div
        ref={useNameLines(rows)}
        className="min-h-0 flex-1 touch-pan-y select-none overflow-hidden [container-type:size]"
        {...useSwipe((by) => goTo(current + by))}
      >
        <div
          key={current}
          className={cn('grid h-full gap-2', turned.page !== turned.from && 'animate-slide-in')}
          style={{ ...slide, ...pageStyle(columns, rows) }}
        >
          {products.slice(start.product, end.product).map((row, at) => (
            <ProductTile
              // biome-ignore lint/suspicious/noArrayIndexKey: another product in the same place needs no new tile
              key={at}
              row={row}
              categoryColour={tiles.categoryColors[row.product.category ?? '']}
              look={tiles.lookOf(row)}
              isInstant={isSingle}
              onPress={tiles.onProduct}
            />
          ))}
          {combos.slice(start.combo, end.combo).map((combo) => (
            <ComboTile key={combo.id} combo={combo} isInstant={isSingle} onPress={tiles.onCombo} />
          ))}
          {onBack && (
            <div className="grid" style={{ gridColumn: columns, gridRow: rows }}>
              <BackTile isInstant={isSingle} onBack={onBack} />
            </div>
          )}
        </div>
      </div>
      {!isSingle && <Pager pages={pages} current={current} onPage={goTo} />}
    </div>
  )
}

/** Tells the tiles without drawing any of them. */
function useNameLines(rows: number) {
  const pages = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const element = pages.current!
    const observer = new ResizeObserver(() => {
      const fontSize = Number.parseFloat(getComputedStyle(element.firstElementChild!).fontSize)
      element.style.setProperty('--name-lines', String(nameLines(element.clientHeight, rows, fontSize)))
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [rows])
  return pages
}

function useSwipe(onSwipe: (direction: 1 | -1) => void) {
  const start = useRef<{ x: number; y: number; at: number } | null>(null)
  return {
    onTouchStart({ touches, timeStamp }: TouchEvent) {
      const finger = touches[0]
      start.current =
        finger && touches.length === 1 ? { x: finger.clientX, y: finger.clientY, at: timeStamp } : null
    },
    onTouchEnd({ changedTouches, timeStamp }: TouchEvent) {
      const finger = changedTouches[0]
      if (!start.current || !finger) return
      const { x, y, at } = start.current
      start.current = null
      const direction = swipeDirection(finger.clientX - x, finger.clientY - y, timeStamp - at)
      if (direction) onSwipe(direction)
    },
  }
}

interface PagerProps {
  pages: number
  current: number
  onPage: (page: number) => void
}

const Pager = memo(function Pager({ pages, current, onPage }: PagerProps) {
  return (
    <nav aria-label="Pages" className="@container flex shrink-0 items-center justify-between gap-2">
      <Button variant="outline" disabled={current === 0} onClick={() => onPage(current - 1)}>
        <ChevronLeft />
        Prev
      </Button>
      <div className="flex min-w-0 flex-1 items-center justify-center">
        {dottedPages(pages, current).map((page) => (
          <button
            key={page}
            type="button"
            aria-label={`Page ${page + 1}`}
            aria-current={page === current ? 'page' : undefined}
            // Without room for them they would lie over the buttons.
            className="@max-md:hidden group focus-ring flex h-control min-w-5 max-w-11 flex-1 items-center justify-center rounded-sm"
            {...fastTapHandlers(() => onPage(page))}
          >
            <span className="h-2 w-2 rounded-full bg-mark group-aria-[current]:w-6 group-aria-[current]:bg-foreground" />
          </button>
        ))}
        <span className="@md:ml-3 whitespace-nowrap text-muted-foreground tabular-nums">
          {current + 1} / {pages}
        </span>
      </div>
      <Button variant="outline" disabled={current === pages - 1} onClick={() => onPage(current + 1)}>
        Next
        <ChevronRight />
      </Button>
    </nav>
  )
})
