/*
 * Draws a report's rows as a table that can be searched, sorted, paged and exported, and hands a
 * second copy to the registry for print. Rows pass through a chain of memoised steps: sorted, then
 * searched in the visible columns, then numbered, and cut to one page only when drawn. Totals, the
 * CSV file and the table for printing take the searched rows before that cut, so they cover every
 * page. The registered copy skips the chain and holds all rows and columns as they were given.
 */
import { Columns3, Download } from 'lucide-react'
import { type CSSProperties, type ReactNode, useContext, useEffect, useId, useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { counted } from '@/shared/counted'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { ColumnItems } from '@/ui/dataTable/ColumnItems'
import type { DataColumn } from '@/ui/dataTable/columns'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { sortedBy } from '@/ui/dataTable/foundRows'
import { PrintedTable } from '@/ui/dataTable/PrintedTable'
import { type ListFormat, saveList } from '@/ui/dataTable/saveList'
import { shownText } from '@/ui/dataTable/shownText'
import { searchRows } from '@/ui/dataTable/sortRows'
import { TableGrid } from '@/ui/dataTable/TableGrid'
import type { Sort } from '@/ui/dataTable/tableView'
import { useColumnChoice } from '@/ui/dataTable/useColumnChoice'
import { useCard } from '@/ui/ground'
import { Menu, MenuContent, MenuTrigger } from '@/ui/layers/Menu'
import { usePrinting } from '@/ui/usePrinting'
import { ChosenBranch } from './chosenBranch'
import { ReportExportRegistry } from './exportRegistry'
import { REPORT_COLORS } from './paperLook'
import { FIRST_PAGE, pageOf, ReportPager } from './ReportPager'
import {
  alignOf,
  isFigure,
  isSummed,
  type ReportColumn,
  type ReportFile,
  reportCsv,
  screenCell,
  searchedText,
  tableSpec,
  totalsOf,
} from './reportTable'

export type { ReportColumn } from './reportTable'

interface DataTableReportProps<Row> {
  columns: readonly ReportColumn<Row>[]
  /**
   * The registration and the memoised steps depend on the identity of this array and of `columns`:
   * passing new ones at each render runs them again.
   */
  rows: readonly Row[]
  /** Of a row and its position, from 0, among those that were found. */
  rowKey: (row: Row, position: number) => string | number
  showTotals?: boolean
  rowNumbers?: boolean
  empty?: ReactNode
  /** Names the file, and the choice of columns on this device. */
  fileName?: string
  hideExport?: boolean
  /** What the rows are narrowed to. It stands in the file and on paper too. */
  caption?: ReactNode
  onRowClick?: (row: Row) => void
  searchable?: boolean
  searchPlaceholder?: string
  /** Stands beside the word before the totals. */
  totalNote?: string
  write?: ReportFile<Row>['write']
}

/** A row at its place in the list, which the table below tells from others by its key. */
interface Numbered<Row> {
  id: string
  /**
   * Counts from 1 through the whole found list, so a second page after 50 rows starts at 51.
   */
  number: number
  row: Row
}

const NUMBER_WIDTH = 56

/** The table of a report: `DataTable`'s own rows, with pages and totals, and a registered copy for the paper. */
export function DataTableReport<Row>({
  columns,
  rows,
  rowKey,
  showTotals = true,
  rowNumbers = true,
  empty = 'No data for the selected period.',
  fileName = 'report',
  hideExport = false,
  caption,
  onRowClick,
  searchable = true,
  searchPlaceholder = 'Search…',
  totalNote,
  write,
}: DataTableReportProps<Row>) {
  const { tenantName, branchName, type } = usePortalContext().context
  const chosenBranch = useContext(ChosenBranch)
  // Keeps letters and digits only: an id such as `:r1:` becomes `tabler1`.
  const tableId = `table${useId().replace(/[^a-z\d]/gi, '')}`
  // A caption that isn't plain text is left out of the registered copy, and the table is then
  // labelled with the file name.
  const captionText = typeof caption === 'string' ? caption : undefined
  useEffect(() => {
    const spec = tableSpec(columns, rows, { caption: captionText, rowNumbers, showTotals })
    ReportExportRegistry.setTable(tableId, spec)
    // Runs before each new registration as well as on unmount, so an outdated copy doesn't stay
    // behind.
    return () => ReportExportRegistry.removeTable(tableId)
  }, [tableId, columns, rows, captionText, rowNumbers, showTotals])

  const card = useCard()
  // Tables with the same file name share one choice, and those without a name share that of
  // `report`.
  const choice = useColumnChoice(`report-cols:${fileName}`)
  const [sort, setSort] = useState<Sort>()
  const [search, setSearch] = useState('')
  const [place, setPlace] = useState(FIRST_PAGE)
  const isPrinted = usePrinting()

  const shown = useMemo(() => columns.filter(({ key }) => !choice.isHidden(key)), [columns, choice])
  const sorted = useMemo(() => {
    // Looked up among all columns, so the order stays when the sorted column is hidden. Before a
    // header is clicked there is no sort, and the rows keep the order given.
    const column = columns.find(({ key }) => key === sort?.key)
    return column && sort
      ? sortedBy(rows, { key: column.key, header: column.label, value: column.accessor }, sort.direction)
      : rows
  }, [rows, columns, sort])
  const found = useMemo(() => {
    // A hidden column isn't searched, so hiding one can take rows out of the result, and out of
    // the totals and the file with them.
    const texts = shown.map((column) => (row: Row) => searchedText(column, row))
    // Without a column there is nothing that could hold the text.
    return search.trim() && texts.length === 0 ? [] : searchRows(sorted, texts, search.trim())
  }, [sorted, shown, search])
  const numbered = useMemo(
    () => found.map((row, position) => ({ id: String(rowKey(row, position)), number: position + 1, row })),
    [found, rowKey],
  )
  const drawn = useMemo(() => {
    // Sums all found rows and not just the page: 120 rows of R1 give R120.00 while 50 are on the
    // screen.
    const totals = showTotals ? totalsOf(columns, found) : undefined
    return tableColumns(shown, rowNumbers, totals, totalNote)
  }, [columns, shown, found, rowNumbers, showTotals, totalNote])

  // Must stay below the hooks, which React needs to run in the same order at every render. The
  // effect above still registers the empty table under this id.
  if (rows.length === 0) {
    return (
      <p data-report-table-id={tableId} className={cn('px-4 py-8 text-center text-muted-foreground', card)}>
        {empty}
      </p>
    )
  }

  function exportRows(format: ListFormat) {
    // Sorting, search and hidden columns count here, the page doesn't. An empty branch name falls
    // through to the chosen branch, then to all branches for the global scope; otherwise no branch
    // is passed.
    const csv = reportCsv({
      fileName,
      organisation: tenantName,
      branch: branchName || chosenBranch || (type === 'global' ? 'All branches' : undefined),
      caption: shownText(caption),
      write,
      columns: shown,
      rows: found,
      rowNumbers,
      showTotals,
    })
    return saveList({ name: `${fileName}.csv`, csv }, format)
  }

  // The stored page may lie past the end once rows have become fewer, so the bounds are worked out
  // from the present count. Page 2 of 60 rows runs from 50 up to 60.
  const { start, end } = pageOf(found.length, place)
  return (
    <div data-report-table-id={tableId} className={cn('flex flex-col gap-2', card)}>
      <div className="flex flex-wrap items-center gap-2 print:hidden">
        {searchable && (
          <SearchField
            text={search}
            placeholder={searchPlaceholder}
            onType={(text) => {
              setSearch(text)
              // Results of a new search are read from the first page; the rest of the place is
              // kept.
              setPlace({ ...place, page: 1 })
            }}
          />
        )}
        {caption && <span className="text-muted-foreground text-xs">{caption}</span>}
        <Menu>
          <MenuTrigger asChild>
            <Button variant="outline" size="sm" className="ml-auto">
              <Columns3 /> Columns{' '}
              {shown.length < columns.length && (
                <span className="text-muted-foreground tabular-nums">
                  {shown.length}/{columns.length}
                </span>
              )}
            </Button>
          </MenuTrigger>
          <MenuContent align="end">
            <ColumnItems columns={columns} choice={choice} />
          </MenuContent>
        </Menu>
        {!hideExport && (
          <ExportButtons size="sm" onExport={exportRows}>
            <Download /> CSV
          </ExportButtons>
        )}
      </div>
      <div style={{ '--report-head': REPORT_COLORS.primary } as CSSProperties}>
        <TableGrid
          label={captionText ?? fileName}
          isReport
          found={{
            rows: numbered.slice(start, end),
            order: JSON.stringify([sort, search, place]),
            count: found.length,
            isBusy: false,
          }}
          columns={drawn}
          sort={sort}
          onSort={(key) =>
            setSort({ key, direction: sort?.key === key && sort.direction === 'asc' ? 'desc' : 'asc' })
          }
          onRowClick={onRowClick && (({ row }) => onRowClick(row))}
          className="mx-0"
          headerClassName={HEADER}
        />
      </div>
      {isPrinted && (
        <PrintedTable label={captionText ?? fileName} columns={drawn} rows={numbered}>
          <p className="pt-2">{counted(found.length, 'row')}</p>
        </PrintedTable>
      )}
      <ReportPager count={found.length} place={place} onChange={setPlace} />
    </div>
  )
}

const HEADER = [
  'bg-(--report-head) **:font-bold **:text-white [&_button:hover]:bg-white/15 [&_th]:border-transparent',
  // Every column says that it can be sorted.
  '[&_[data-sorted=false]]:opacity-40',
].join(' ')

function tableColumns<Row>(
  shown: readonly ReportColumn<Row>[],
  rowNumbers: boolean,
  totals: ReadonlyMap<string, number> | undefined,
  totalNote: string | undefined,
): DataColumn<Numbered<Row>>[] {
  const columns = shown.map((column, place): DataColumn<Numbered<Row>> => {
    const { key, label, accessor, render, width, tooltip } = column
    const total = () => {
      // The place counts visible columns, so the word moves on when the first one is hidden. If
      // the leading column holds figures, the word is left out and that column's own sum can stand
      // there.
      if (place === 0 && !isFigure(column)) {
        return (
          <>
            <span className="uppercase">Total</span>
            {totalNote && ` ${totalNote}`}
          </>
        )
      }
      // Gives false for a column without a sum, which React draws as nothing.
      return isSummed(column) && screenCell({ ...column, numeric: true }, totals?.get(key))
    }
    return {
      key,
      header: label,
      hint: tooltip,
      align: alignOf(column),
      width,
      value: ({ row }) => accessor(row),
      cell: ({ row }) => (render ? render(row) : screenCell(column, accessor(row))),
      footer: totals && total,
    }
  })
  if (!rowNumbers) return columns
  // Not sortable, as the numbers follow from the order itself. It has no footer, so the totals
  // begin one cell further on.
  const numbers: DataColumn<Numbered<Row>> = {
    key: 'number',
    header: '#',
    width: NUMBER_WIDTH,
    align: 'right',
    sortable: false,
    scrollsAway: true,
    cell: ({ number }) => <span className="text-muted-foreground">{number}</span>,
  }
  return [numbers, ...columns]
}
