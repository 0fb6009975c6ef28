import { ChevronLeft, ChevronRight } from 'lucide-react'
import { Button } from '@/ui/Button'
import { Select } from '@/ui/fields/Select'

const ALL = 0
const SIZES = [5, 10, 50, 100, ALL]

export interface PagePlace {
  size: number
  page: number
}

export const FIRST_PAGE: PagePlace = { size: 50, page: 1 }

/** The page that can be shown: a list may have become shorter than the place in it. */
export function pageOf(count: number, { size, page }: PagePlace) {
  const pages = size === ALL ? 1 : Math.max(1, Math.ceil(count / size))
  const shown = Math.min(page, pages)
  const start = (shown - 1) * size
  return { pages, shown, start, end: size === ALL ? count : Math.min(start + size, count) }
}

interface ReportPagerProps {
  count: number
  place: PagePlace
  onChange: (place: PagePlace) => void
}

export function ReportPager({ count, place, onChange }: ReportPagerProps) {
  const { pages, shown, start, end } = pageOf(count, place)
  const turnTo = (page: number) => onChange({ ...place, page })
  const first = count === 0 ? 0 : start + 1
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2 text-muted-foreground text-xs tabular-nums print:hidden">
      <div className="flex items-center gap-2">
        <span aria-hidden="true">Rows per page</span>
        <Select
          aria-label="Rows per page"
          className="h-control-sm w-20"
          value={String(place.size)}
          onValueChange={(size) => onChange({ size: Number(size), page: 1 })}
          options={SIZES.map((size) => ({ value: String(size), label: size === ALL ? 'All' : String(size) }))}
        />
      </div>
      <p role="status">
        {first.toLocaleString()}–{end.toLocaleString()} of {count.toLocaleString()}
      </p>
      {pages > 1 && (
        <div className="ml-auto flex items-center gap-2">
          <Button
            variant="outline"
            size="sm"
            className="px-2"
            aria-label="Previous page"
            disabled={shown === 1}
            onClick={() => turnTo(shown - 1)}
          >
            <ChevronLeft />
          </Button>
          <span>
            Page {shown} / {pages}
          </span>
          <Button
            variant="outline"
            size="sm"
            className="px-2"
            aria-label="Next page"
            disabled={shown === pages}
            onClick={() => turnTo(shown + 1)}
          >
            <ChevronRight />
          </Button>
        </div>
      )}
    </div>
  )
}
