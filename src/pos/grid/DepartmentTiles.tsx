import { ChevronLeft, ChevronRight, type LucideIcon } from 'lucide-react'
import { type ReactNode, type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import type { PosDepartment } from '@/terminal/catalogue/usePosDepartments'
import { Button } from '@/ui/Button'
import type { CategoryTileStyle } from '../catalogue/categoryTiles'
import { toTitleCase } from '../catalogue/categoryTiles'
import { DepartmentPicture } from './DepartmentPicture'
import { departmentIcon } from './departmentTree'
import { tonedWith } from './tileColours'

/** Tiles in a row, by the width of the window. */
const COLUMNS = [
  [2000, 7],
  [1700, 6],
  [1400, 5],
  [900, 4],
  // On an upright tablet a fourth would break names inside their words.
  [640, 3],
] as const
/** Of a hand-held till. */
const FEWEST_COLUMNS = 2
const FEWEST_ROWS = 2
/** With the gap beside it; a finger misses smaller ones. */
const SMALLEST_TILE_PX = 96
/** On a lower screen they would lie over each other. */
const ROOM_FOR_FEWEST_ROWS_PX = FEWEST_ROWS * SMALLEST_TILE_PX - 8

export const columnsFor = (width: number): number =>
  COLUMNS.find(([from]) => width >= from)?.[1] ?? FEWEST_COLUMNS

interface DepartmentTilesProps {
  /** In the order in which they are shown. */
  shown: readonly PosDepartment[]
  allDepartments: readonly PosDepartment[]
  styles: ReadonlyMap<string, CategoryTileStyle>
  heading: (page: number, pages: number) => { title: string; caption?: string }
  /** Stands before the heading. */
  before?: ReactNode
  onDepartment: (department: PosDepartment) => void
}

/** Departments as large tiles, on pages that are swiped sideways. */
export function DepartmentTiles({
  shown,
  allDepartments,
  styles,
  heading,
  before,
  onDepartment,
}: DepartmentTilesProps) {
  const strip = useRef<HTMLDivElement>(null)
  const { columns, rows } = useCells(strip)
  const pages = useMemo(() => {
    const count = Math.max(1, Math.ceil(shown.length / (columns * rows)))
    return Array.from({ length: count }, (_, at) =>
      shown.slice(at * columns * rows, (at + 1) * columns * rows),
    )
  }, [shown, columns, rows])
  const [scrolledTo, setScrolledTo] = useState(0)
  const current = scrolledTo < pages.length ? scrolledTo : 0
  const { title, caption } = heading(current, pages.length)

  function goTo(page: number) {
    strip.current?.scrollTo({ left: page * strip.current.clientWidth, behavior: 'smooth' })
  }

  return (
    <section className="flex min-h-0 flex-1 flex-col gap-2">
      <header className="flex min-h-control shrink-0 items-center gap-2">
        {before}
        <h2 className="shrink-0 font-semibold">{title}</h2>
        <span className="mr-auto truncate text-muted-foreground text-sm">{caption}</span>
        {pages.length > 1 && (
          <>
            <Button
              variant="outline"
              size="icon"
              className="max-sm:hidden"
              aria-label="Previous page"
              disabled={current === 0}
              onClick={() => goTo(current - 1)}
            >
              <ChevronLeft />
            </Button>
            <Button
              variant="outline"
              size="icon"
              className="max-sm:hidden"
              aria-label="Next page"
              disabled={current === pages.length - 1}
              onClick={() => goTo(current + 1)}
            >
              <ChevronRight />
            </Button>
          </>
        )}
      </header>
      <div
        ref={strip}
        className="flex min-h-0 flex-1 snap-x snap-mandatory overflow-x-auto overscroll-contain [container-type:size] [scrollbar-width:none]"
        onScroll={({ currentTarget }) =>
          setScrolledTo(Math.round(currentTarget.scrollLeft / Math.max(1, currentTarget.clientWidth)))
        }
      >
        {pages.map((page) => (
          <div
            key={page[0]?.id ?? 'empty'}
            className="grid w-full shrink-0 snap-start gap-2 px-px"
            style={{
              // Names and icons grow with their tiles.
              fontSize: `clamp(1rem, min(100cqw / ${columns} * 0.1, 100cqh / ${rows} * 0.125), 1.75rem)`,
              gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
              gridTemplateRows: `repeat(${rows}, minmax(0, 1fr))`,
            }}
          >
            {page.map((department) => (
              <DepartmentTile
                key={department.id}
                department={department}
                icon={departmentIcon(department, allDepartments)}
                colour={styles.get(department.id)?.colour ?? '#666'}
                onPress={() => onDepartment(department)}
              />
            ))}
          </div>
        ))}
      </div>
      {pages.length > 1 && (
        // The arrows above do the same. A hand-held till has only these.
        <div className="low:hidden flex shrink-0 justify-center">
          {pages.map((page, at) => (
            <button
              key={page[0]!.id}
              type="button"
              aria-label={`Go to page ${at + 1}`}
              aria-current={at === current ? 'page' : undefined}
              className="group focus-ring flex size-11 items-center justify-center rounded-sm"
              onClick={() => goTo(at)}
            >
              <span className="size-2 rounded-full bg-mark group-aria-[current]:w-6 group-aria-[current]:bg-foreground" />
            </button>
          ))}
        </div>
      )}
    </section>
  )
}

interface DepartmentTileProps {
  department: Pick<PosDepartment, 'name' | 'image_url'>
  icon: LucideIcon
  colour: string
  onPress?: () => void
}

/** Its letters are those of the page around it. */
export function DepartmentTile({ department, icon, colour, onPress }: DepartmentTileProps) {
  return (
    <button
      type="button"
      className={`pressable-tile focus-ring flex min-h-22 min-w-0 flex-col justify-between gap-2 rounded-md p-3 text-left ${tonedWith(colour)}`}
      onClick={onPress}
    >
      <DepartmentPicture
        src={department.image_url}
        size={192}
        icon={icon}
        colour={colour}
        className="size-[2.2em] min-h-0 shrink"
      />
      <span className="line-clamp-2 w-full shrink-0 break-words font-semibold text-foreground leading-[1.2]">
        {toTitleCase(department.name)}
      </span>
    </button>
  )
}

/** As many rows of roughly square tiles as there is room for. */
function useCells(strip: RefObject<HTMLDivElement | null>) {
  const [cells, setCells] = useState(() => ({ columns: columnsFor(window.innerWidth), rows: FEWEST_ROWS }))
  useEffect(() => {
    const element = strip.current
    if (!element) return
    const observer = new ResizeObserver(() => {
      const columns = columnsFor(window.innerWidth)
      const size = Math.max(SMALLEST_TILE_PX, element.clientWidth / columns)
      const fewest = element.clientHeight < ROOM_FOR_FEWEST_ROWS_PX ? 1 : FEWEST_ROWS
      const rows = Math.max(fewest, Math.floor(element.clientHeight / size))
      setCells((before) => (before.columns === columns && before.rows === rows ? before : { columns, rows }))
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [strip])
  return cells
}
