import { cn } from '@/ui/cn'
import type { DataColumn } from '@/ui/dataTable/columns'
import { Skeleton } from '@/ui/page/Skeleton'

const ROWS = 8

/** Bars as long as words are, so that the list seems to be there already. */
const LENGTHS = ['w-3/5', 'w-4/5', 'w-1/2', 'w-2/3']

type DataTableSkeletonProps<Row> = {
  columns: readonly DataColumn<Row>[]
  selectable: boolean
  rowHeight: number
  count?: number
}

export function DataTableSkeleton<Row>(props: DataTableSkeletonProps<Row>) {
  const { columns, selectable, rowHeight, count = ROWS } = props
  return (
    <tbody aria-hidden="true" className="block">
      {Array.from({ length: count }, (_, row) => (
        <tr
          // biome-ignore lint/suspicious/noArrayIndexKey: grey bars are all the same
          key={row}
          style={{ height: rowHeight }}
          className={cn(
            'grid grid-cols-(--columns)',
            (row > 0 || count < ROWS) && '*:border-hairline *:border-t',
          )}
        >
          {selectable && <td />}
          {columns.map((column, place) => (
            <td key={column.key} className="content-center px-(--cell) first:pl-3">
              <Skeleton
                className={cn('h-3', LENGTHS[(row + place) % LENGTHS.length], column.numeric && 'ml-auto')}
              />
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  )
}
