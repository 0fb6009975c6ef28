import { cn } from '@/ui/cn'
import { alignment, type DataColumn, STAYS_AT_END, stayingPlace } from '@/ui/dataTable/columns'

type DataTableFooterProps<Row> = {
  rows: readonly Row[]
  columns: readonly DataColumn<Row>[]
  selectable: boolean
  menu: boolean
}

/** Totals stay in sight at the foot of the list. */
export function DataTableFooter<Row>({ rows, columns, selectable, menu }: DataTableFooterProps<Row>) {
  if (!columns.some((column) => column.footer)) return null
  const staying = stayingPlace(columns)
  return (
    <tfoot className="sticky block bottom-0 z-20">
      <tr className="grid h-row grid-cols-(--columns) bg-card font-semibold">
        {selectable && <td className="sticky left-0 z-10 border-foreground/60 border-t bg-inherit" />}
        {columns.map((column, place) => (
          <td
            key={column.key}
            className={cn(
              'border-foreground/60 border-t px-(--cell) first:pl-3',
              // A long total reaches over its neighbour: half an amount reads like another amount.
              alignment(column) === 'right'
                ? 'flex items-center justify-end whitespace-nowrap tabular-nums'
                : 'content-center truncate',
              place === staying && ['sticky z-10 bg-inherit', selectable ? 'left-10' : 'left-0'],
            )}
          >
            {column.footer?.(rows)}
          </td>
        ))}
        {menu && <td className={cn('border-foreground/60 border-t', STAYS_AT_END)} />}
      </tr>
    </tfoot>
  )
}
