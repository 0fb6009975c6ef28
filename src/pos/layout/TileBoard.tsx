/*
 * Draws the tiles of one view as the pages a till would make of them, stacked below each other,
 * and lets a tile be chosen, dragged or moved by arrow keys. The order comes in with the tiles and
 * is not changed here: drag and keys both end in onMove, with an index into the whole list, and
 * the board follows once new tiles are passed in. Both find that index in one map from tile id to
 * place. A page's contents are built only when it comes near the viewport.
 */
import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { cn } from '@/ui/cn'
import { useCombos } from '../grid/combos'
import { cellsOf, pageStarts, pageStyle } from '../grid/gridLayout'
import { BackTile, ComboTile, ProductTile } from '../grid/ProductTile'
import { useProductLooks } from '../grid/useProductLooks'
import { useTileDrag } from './useTileDrag'

/** The tiles' part of a till's screen of 1366 by 768 pixels. */
const SCREEN = { width: 758, height: 584 }
/** On a phone tiles are narrower than high. */
const LOWEST_TILE_PX = 128

/** Beside the till's own letters, which grow with their tiles. */
const LABELS = { small: 0.85, medium: 1, large: 1.2 }

/**
 * Affects the drawing alone: columns also sets how far the up and down arrows go, and label picks
 * a factor from LABELS.
 */
export interface Preview {
  columns: number
  label: keyof typeof LABELS
  hasImages: boolean
}

interface TileBoardProps {
  tenantId: string
  branchId: string
  /** In their order. */
  tiles: readonly CatalogueRow[]
  preview: Preview
  /**
   * The id of the outlined tile; with null none is outlined.
   */
  selected: string | null
  onSelect: (tile: CatalogueRow) => void
  /** Absent for whoever may only look. */
  onMove?: (id: string, index: number) => void
}

/** What a till shows of a department, with all its pages under each other, so that a tile can be carried to any of them. */
export function TileBoard(props: TileBoardProps) {
  const { tenantId, branchId, tiles, preview, selected, onSelect, onMove } = props
  // Combos take up cells and so count for the pages, but here they are inert: they can be neither
  // chosen nor moved.
  const combos = useCombos(tenantId, branchId, '')
  const lookOf = useProductLooks(tenantId, branchId)
  const { columns, rows } = cellsOf({ gridCols: preview.columns, gridRows: 0, inputMode: 'touch' }, 'wide')
  // One cell of each page is kept for the back tile, in the last column and row: 5 columns and 4
  // rows leave 19. There is one entry more than there are pages, as each page ends where the next
  // starts, counted apart for products and combos.
  const starts = useMemo(
    () => pageStarts(tiles.length, combos.length, columns * rows - 1),
    [tiles.length, combos.length, columns, rows],
  )
  // Keeps the order and length of the tiles, since the page bounds are counted on those and
  // applied to this.
  const shown = useMemo(
    () => (preview.hasImages ? tiles : tiles.map(withoutImage)),
    [tiles, preview.hasImages],
  )
  const places = useMemo(() => new Map(tiles.map(({ id }, at) => [id, at])), [tiles])
  // The tile takes the place of the one it is dropped on, counted over all pages: the second tile
  // of page 2, after 19 on page 1, has index 20.
  const { ref: area, ...dragging } = useTileDrag((id, over) => onMove?.(id, places.get(over)!))
  const { said, handleKey } = useTileKeys({ area, tiles, places, columns, onMove })

  const style = pageStyle(columns, rows)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the tiles inside are buttons
    <div
      ref={area}
      data-density="till"
      className="grid select-none grid-cols-1 gap-6"
      style={{ maxWidth: SCREEN.width }}
      onKeyDown={handleKey}
      {...(onMove && dragging)}
    >
      <p role="status" className="sr-only">
        {said}
      </p>
      {starts.slice(1).map((end, page) => (
        <BoardPage
          // biome-ignore lint/suspicious/noArrayIndexKey: a page is its number
          key={page}
          label={`Page ${page + 1} of ${starts.length - 1}`}
          minHeight={rows * LOWEST_TILE_PX}
        >
          {() => (
            <div
              className="grid h-full gap-2"
              style={{ ...style, fontSize: `calc(${style.fontSize} * ${LABELS[preview.label]})` }}
            >
              {shown.slice(starts[page]!.product, end.product).map((tile) => (
                <div key={tile.id} data-tile={tile.id} className={cn(TILE, tile.id === selected && CHOSEN)}>
                  <ProductTile
                    row={tile}
                    categoryColour={undefined}
                    look={lookOf(tile)}
                    isInstant={false}
                    onPress={onSelect}
                  />
                </div>
              ))}
              {combos.slice(starts[page]!.combo, end.combo).map((combo) => (
                <div key={combo.id} inert className="grid">
                  <ComboTile combo={combo} isInstant={false} onPress={nothing} />
                </div>
              ))}
              <div inert className="grid" style={{ gridColumn: columns, gridRow: rows }}>
                <BackTile isInstant={false} onBack={nothing} />
              </div>
            </div>
          )}
        </BoardPage>
      ))}
    </div>
  )
}

/**
 * The outline has its width from the start and only changes colour. A carried tile lets the
 * pointer through, so that the tile beneath it can be hit.
 */
const TILE = cn(
  'grid rounded-md outline-3 outline-transparent outline-offset-2 data-over:outline-ring',
  'data-carried:pointer-events-none data-carried:z-10 data-carried:shadow-popup',
)
const CHOSEN = 'outline-foreground'

const nothing = () => {}

/**
 * Copies the row and its product, so that the rows passed in keep their image.
 */
const withoutImage = (tile: CatalogueRow): CatalogueRow => ({
  ...tile,
  product: { ...tile.product, image_url: null },
})

interface BoardPageProps {
  label: string
  minHeight: number
  /**
   * A function, so that the tiles of a page that is not drawn yet are not even created.
   */
  children: () => ReactNode
}

/** Drawn as soon as somebody comes near: a store with 10,000 products has 700 pages. */
function BoardPage({ label, minHeight, children }: BoardPageProps) {
  const page = useRef<HTMLElement>(null)
  const [isDrawn, setDrawn] = useState(false)
  useEffect(() => {
    // The margin adds a viewport's height above and below, so a page is drawn one screen ahead. It
    // stays drawn from then on, and watching ends.
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (!entry?.isIntersecting) return
        setDrawn(true)
        observer.disconnect()
      },
      { rootMargin: '100%' },
    )
    observer.observe(page.current!)
    return () => observer.disconnect()
  }, [])
  // The height doesn't depend on the contents, so nothing shifts when they appear. At 758 pixels
  // wide it is 584; at 360 the ratio gives only 277, and 4 rows of 128 make it 512.
  return (
    <section ref={page} aria-label={label} className="grid grid-cols-1 gap-1.5 [container-type:inline-size]">
      <h3 className="text-muted-foreground text-xs tabular-nums">{label}</h3>
      <div
        className="relative [container-type:size] has-data-carried:z-10"
        style={{ height: `max(${minHeight}px, ${(100 * SCREEN.height) / SCREEN.width}cqw)` }}
      >
        {isDrawn && children()}
      </div>
    </section>
  )
}

interface TileKeys extends Pick<TileBoardProps, 'tiles' | 'onMove'> {
  area: RefObject<HTMLElement | null>
  places: ReadonlyMap<string, number>
  columns: number
}

/** The arrows go from tile to tile, and with Shift they take the tile along. */
function useTileKeys({ area, tiles, places, columns, onMove }: TileKeys) {
  const [said, say] = useState('')
  // The tile that was moved by key, until the new order has been rendered.
  const moved = useRef<string | null>(null)
  // Does nothing where the tile's button isn't in the document, as on a page not drawn yet.
  const focus = (id: string) =>
    area.current?.querySelector<HTMLElement>(`[data-tile="${id}"] button`)?.focus()

  // A tile that is put elsewhere in the page loses the focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it has moved once the tiles have
  useLayoutEffect(() => {
    if (moved.current) focus(moved.current)
    // Cleared each time, or a later change of the tiles would pull the focus back here.
    moved.current = null
  }, [tiles])

  function handleKey(event: KeyboardEvent) {
    const id = (event.target as Element).closest<HTMLElement>('[data-tile]')?.dataset.tile
    const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -columns, ArrowDown: columns }[event.key]
    if (!id || !step) return
    event.preventDefault()
    const from = places.get(id)!
    // Stays within the list: down from index 17 of 19 tiles in 5 columns would be 22 and becomes
    // 18.
    const to = Math.min(tiles.length - 1, Math.max(0, from + step))
    if (!event.shiftKey) focus(tiles[to]!.id)
    else if (onMove && to !== from) {
      // Set before the move, so that the effect finds it when the new tiles arrive.
      moved.current = id
      onMove(id, to)
      say(`${tiles[from]!.product.name}: place ${to + 1} of ${tiles.length}`)
    }
  }
  return { said, handleKey }
}
