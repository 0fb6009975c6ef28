import { Skeleton } from '@/ui/Skeleton'

const ROWS = 8

/** Bars as long as words are, so that the list seems to be there already. */
const LENGTHS = ['w-3/5', 'w-4/5', 'w-1/2', 'w-2/3']

export function DataTableSkeleton({ columns, rowHeight }: { columns: number; rowHeight: number }) {
  return (
    <tbody aria-hidden="true">
      {Array.from({ length: ROWS }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: these rows are all alike and never move.
        <tr key={row} style={{ height: rowHeight }}>
          {Array.from({ length: columns }, (_, column) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above.
            <td key={column} className="border-b px-3 py-0">
              <Skeleton className={`h-3 ${LENGTHS[(row + column) % LENGTHS.length]}`} />
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  )
}
