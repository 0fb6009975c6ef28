import { cn } from '@/ui/cn'
import { ALIGNED, alignment, cellContent, type DataColumn, type TableRow } from '@/ui/dataTable/columns'

type PrintedTableProps<Row> = {
  label: string
  columns: readonly DataColumn<Row>[]
  rows: readonly Row[]
  children?: React.ReactNode
}

/** The whole list for paper: nothing is cut off, and each sheet repeats the heads of the columns. */
export function PrintedTable<Row extends TableRow>(props: PrintedTableProps<Row>) {
  const { label, columns, rows, children } = props
  const cell = (column: DataColumn<Row>) => cn('px-2 py-1 align-top', ALIGNED[alignment(column)])
  return (
    <div className="hidden text-xs print:block">
      <table aria-label={label} className="w-full border-collapse">
        <thead>
          <tr className="border-foreground/60 border-b">
            {columns.map((column) => (
              <th key={column.key} scope="col" className={cn(cell(column), 'font-semibold')}>
                {column.header}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={row.id} className="break-inside-avoid border-hairline border-b">
              {columns.map((column) => (
                <td key={column.key} className={cell(column)}>
                  {cellContent(column, row)}
                </td>
              ))}
            </tr>
          ))}
          {columns.some(({ footer }) => footer) && (
            <tr className="border-foreground/60 border-t font-semibold">
              {columns.map((column) => (
                <td key={column.key} className={cell(column)}>
                  {column.footer?.(rows)}
                </td>
              ))}
            </tr>
          )}
        </tbody>
      </table>
      {children}
    </div>
  )
}
