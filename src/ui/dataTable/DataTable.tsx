import { SearchX } from 'lucide-react'
import { type ComponentProps, type ReactNode, use, useEffect, useMemo } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { DataColumn, TableRow } from '@/ui/dataTable/columns'
import { DataTableToolbar, StaleNotice } from '@/ui/dataTable/DataTableToolbar'
import {
  type ChosenFilter,
  type DataFilter,
  type FilterOption,
  filterText,
  optionsOf,
} from '@/ui/dataTable/filters'
import {
  chosenFilters,
  type FoundRows,
  readerOf,
  useRowsInMemory,
  useRowsOfBackend,
} from '@/ui/dataTable/foundRows'
import { useListPaper } from '@/ui/dataTable/listPaper'
import { MarkedBar } from '@/ui/dataTable/MarkedBar'
import { PrintedTable } from '@/ui/dataTable/PrintedTable'
import { readForUser } from '@/ui/dataTable/readForUser'
import { type ServedRows, useServedRows } from '@/ui/dataTable/servedRows'
import { TableGrid } from '@/ui/dataTable/TableGrid'
import { TableTools } from '@/ui/dataTable/TableTools'
import type { TableFile } from '@/ui/dataTable/tableFile'
import { type Sort, type TableView, useMemory, useTableView } from '@/ui/dataTable/tableView'
import { useColumnChoice } from '@/ui/dataTable/useColumnChoice'
import { useMarks } from '@/ui/dataTable/useMarks'
import { usePrintedRows } from '@/ui/dataTable/usePrintedRows'
import { Ground, WIDE_CARD } from '@/ui/ground'
import type { MenuAction, MenuActions } from '@/ui/layers/menuActions'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { PageHeading } from '@/ui/page/PageHeading'
import { useAddress } from '@/ui/useAddress'

export type { RowOf } from '@/ui/dataTable/backendRows'
export type { DataColumn } from '@/ui/dataTable/columns'
export type { DataFilter } from '@/ui/dataTable/filters'

type Whole<Row> = {
  /** A list that is read whole. Undefined until the first answer has come. */
  rows: readonly Row[] | undefined
  error?: unknown
  onRetry?: () => unknown
  source?: undefined
  defaultSort?: Sort
}

type Endless<Row> = {
  /**
   * A list that grows without end, such as sales. The backend sorts, searches and filters it, and the table reads what
   * is scrolled to. Each column that it sorts by needs an index that begins with what the query asks for:
   * `(branch_id, created_at)`.
   */
  source: RowSource<Row>
  rows?: undefined
  defaultSort: Sort
  /** Orders the rows of one value, such as those of one day: a column in which each has its own. */
  sortWithin?: string
}

type Served<Row> = {
  /** A list without end too, which a server function sorts, searches and filters. */
  source: ServedRows<Row>
  rows?: undefined
  defaultSort: Sort
}

type Named =
  | {
      /** The page's heading. The table is the page then, and reaches to the foot of the window. */
      title: string
      label?: string
      /** Puts it in the card, on one line with the search: for a page that has tabs above it. */
      underTabs?: boolean
    }
  | {
      title?: undefined
      underTabs?: undefined
      /** Names the table to a screen reader, its file and the choice of its columns. */
      label: string
    }

type DataTableProps<Row> = (Whole<Row> | Endless<Row> | Served<Row>) & Settings<Row>

type Settings<Row> = Named & {
  columns: readonly DataColumn<Row>[]
  filters?: readonly DataFilter<Row>[]
  onRowClick?: (row: Row) => void
  /** What can be done with a row: behind "...", or in words in the row itself (`inRow`). */
  rowMenu?: (row: Row) => MenuActions
  /** The words on the buttons of the row that has most of them: all rows keep room for these. */
  rowButtons?: readonly string[]
  /**
   * With them rows can be marked. The marks go when an action has ended; they stay when it answers `false`, because it
   * failed (`attempt` of `useSave`) or somebody thought better of it.
   */
  markedActions?: readonly MenuAction<readonly Row[]>[]
  /** Buttons of the toolbar that act on all that the list has found, such as "Delete All". */
  foundActions?: readonly MenuAction<readonly Row[]>[]
  /** Hears what is marked, for a page whose own heading acts on it. Then `markedActions` may be empty. */
  onMarked?: (rows: readonly Row[], unmark: () => void) => void
  /** Keeps marks where the page changes what the list holds, such as another span of time. Else they go with the list. */
  marksOf?: string
  /** One line under the heading: what the list is for. By itself what menus say of the page. */
  subtitle?: string
  /** What its heading counts, where the title doesn't say it. */
  unit?: string
  /** The page's own buttons, in its heading or at the right of the list's own; the main one stands last. */
  actions?: ReactNode
  searchPlaceholder?: string
  /** What stands here when there are no rows at all. */
  empty?: ComponentProps<typeof EmptyState>
  /** What stands here when the search or the filters leave none. By itself it names them. */
  noMatch?: string
  /** Shows the label as the name of the card, where nothing above it says what the list holds; `counted` with how many there are. */
  named?: boolean | 'counted'
  /** What its rows are called, counted after that name: "Daily Tie-Out (7 days)". */
  rowsAre?: string
  /** How many rows there are, in words of the page's own. */
  countText?: (count: string) => string
  /** One line on what it holds, under that name. */
  note?: ReactNode
  /** Controls beside the filters. */
  toolbar?: ReactNode
  /**
   * Where other programs read the file, and it has a form of its own. `false` for a list of customers: it is neither exported
   * nor printed, for who takes their names and numbers along has to be known.
   */
  file?: TableFile<Row> | false
  /** Has "Print" as a button of its own, where people come for the paper. */
  printsInWords?: boolean
  /** Says on the button of the file how many rows go into it. */
  countsFile?: boolean
  /** A short list that is only looked at, and mostly on a phone: no search, filters, files or paper. */
  bare?: boolean
  /** Where two tables share a page: keeps their searches apart in the address. */
  name?: string
  /** Off in a dialog, which has no address of its own. */
  inAddress?: boolean
  /** Takes the height that its parent has left, as it does with a `title`. */
  fill?: boolean
  className?: string
}

/** The one table for lists: search, filters, order, marks, export and paper come with it. */
export function DataTable<Row extends TableRow>({ inAddress = true, ...props }: DataTableProps<Row>) {
  return inAddress ? <InAddress {...props} /> : <InMemory {...props} />
}

function InAddress<Row extends TableRow>(props: DataTableProps<Row>) {
  return <WithRows {...props} view={useTableView(useAddress(), props.name, props.defaultSort)} />
}

function InMemory<Row extends TableRow>(props: DataTableProps<Row>) {
  return <WithRows {...props} view={useTableView(useMemory(), props.name, props.defaultSort)} />
}

type Viewed = { view: TableView }

function WithRows<Row extends TableRow>(props: DataTableProps<Row> & Viewed) {
  if (!props.source) return <OfMemory {...props} />
  return 'read' in props.source ? (
    <OfServer {...(props as Served<Row> & Settings<Row> & Viewed)} />
  ) : (
    <OfBackend {...(props as Endless<Row> & Settings<Row> & Viewed)} />
  )
}

const noFilters: readonly never[] = []

function OfMemory<Row extends TableRow>(props: Whole<Row> & Settings<Row> & Viewed) {
  const { columns, filters = noFilters, view } = props
  return <Table {...props} found={useRowsInMemory(props, { columns, filters, view })} />
}

function OfBackend<Row extends TableRow>(props: Endless<Row> & Settings<Row> & Viewed) {
  const { source, columns, filters = noFilters, view, defaultSort, sortWithin } = props
  // The backend sorts by what it holds, not by what a page makes of it.
  const held = useMemo(
    () => columns.map((column): DataColumn<Row> => (column.value ? { ...column, sortable: false } : column)),
    [columns],
  )
  const found = useRowsOfBackend(source, { columns: held, filters, view }, defaultSort, sortWithin)
  return <Table {...props} columns={held} found={found} />
}

function OfServer<Row extends TableRow>(props: Served<Row> & Settings<Row> & Viewed) {
  const { source, columns, filters = noFilters, view, defaultSort } = props
  return <Table {...props} found={useServedRows(source, { columns, filters, view }, defaultSort)} />
}

function Table<Row extends TableRow>(props: Settings<Row> & Viewed & { found: FoundRows<Row> }) {
  const { title, underTabs, columns, filters = noFilters, view, found, markedActions } = props
  const { fill = Boolean(title) } = props
  const hasHeader = title !== undefined && !underTabs
  const label = props.label ?? title ?? ''
  const choice = useColumnChoice(`table-columns:${label}`)
  const marks = useMarks(props.marksOf ? { ...found, list: props.marksOf } : found)
  const { onMarked } = props
  const { marked } = marks
  // biome-ignore lint/correctness/useExhaustiveDependencies: taking the marks away is the same act each time
  useEffect(() => onMarked?.([...marked.values()], marks.unmark), [onMarked, marked])
  const { printed, print } = usePrintedRows(found.rows ?? [])
  const shown = useMemo(
    () => columns.filter(({ key }, place) => place === 0 || !choice.isHidden(key)),
    [columns, choice],
  )

  const { sort } = view
  // A click on another column starts where people look: amounts at the largest, names at A.
  function sortBy(key: string) {
    const amounts = columns.find((column) => column.key === key)?.numeric
    const turned = sort?.direction === 'asc' ? 'desc' : 'asc'
    view.sortBy({ key, direction: sort?.key === key ? turned : amounts ? 'desc' : 'asc' })
  }

  const read = readerOf(columns)
  const options = (filter: DataFilter<Row>) => optionsOf(filter, found.everyRow, read)
  const chosen = chosenFilters({ filters, view })
  const isSearched = columns.some(({ searchable }) => searchable)
  const tools = (
    <TableTools
      label={label}
      found={found}
      columns={columns}
      choice={choice}
      print={print}
      wide={hasHeader}
      printsInWords={props.printsInWords}
      file={props.file}
      countsFile={props.countsFile}
    />
  )
  const paper = useListPaper(shown, found)
  const foundButtons = props.foundActions?.map(({ label: word, disabled, onSelect }) => (
    <Button
      key={word}
      size="sm"
      variant="outline"
      disabled={disabled}
      onClick={async () => {
        const rows = await readForUser(found, label)
        if (rows) await onSelect(rows)
      }}
    >
      {word}
    </Button>
  ))
  const isCard = use(Ground) === 'page'
  const counted =
    props.rowsAre && found.count !== undefined ? ` (${count(found.count)} ${props.rowsAre})` : ''
  return (
    <div
      ref={paper}
      data-list
      data-fills-page={fill || undefined}
      className={cn('flex min-h-0 flex-col gap-3', fill && 'h-full grow', props.className)}
    >
      {hasHeader && (
        <PageHeader
          title={title}
          subtitle={props.subtitle}
          count={found.everyRow?.length}
          unit={props.unit}
          actions={
            <>
              {tools}
              {props.actions}
            </>
          }
        />
      )}
      <div
        className={cn(
          'flex min-h-0 flex-col gap-2',
          // A short list ends after its last row.
          isCard ? [WIDE_CARD, 'px-3', props.bare || 'pt-2', fill && 'sm:mb-3'] : fill && 'grow',
        )}
      >
        {!props.bare && (
          <DataTableToolbar
            name={
              underTabs ? (
                <PageHeading className="font-semibold text-xl leading-6 tracking-[-0.01em]">
                  {title}
                </PageHeading>
              ) : (
                props.named && label + (props.named === 'counted' ? ` (${count(found.count)})` : counted)
              )
            }
            countText={props.countText}
            note={props.note}
            filters={filters}
            optionsOf={options}
            view={view}
            isSearched={isSearched}
            placeholder={props.searchPlaceholder}
            count={found.count}
            tools={!hasHeader && tools}
            actions={!hasHeader && props.actions}
          >
            {props.toolbar}
            {foundButtons}
          </DataTableToolbar>
        )}
        {Boolean(found.error) && found.rows && <StaleNotice onRetry={found.retry} />}
        {found.error && !found.rows ? (
          <LoadError what="This list" error={found.error} onRetry={found.retry} />
        ) : (
          <TableGrid
            label={label}
            found={found}
            columns={shown}
            sort={sort}
            onSort={sortBy}
            onRowClick={props.onRowClick}
            rowMenu={props.rowMenu}
            marks={markedActions && marks}
            fill={fill}
            rowButtons={props.rowButtons}
            className={isCard ? 'rounded-b-lg max-sm:rounded-none' : undefined}
          >
            {found.rows?.length === 0 &&
              (found.everyRow?.length === 0 || (!view.typed && chosen.length === 0) ? (
                <EmptyState
                  title="Nothing here yet"
                  className={props.bare ? 'py-6' : undefined}
                  {...props.empty}
                />
              ) : (
                <NothingFound
                  title={
                    chosen.length === 1 && !view.typed
                      ? (noneOf(chosen[0]!, options(chosen[0]!.filter)) ?? props.noMatch)
                      : props.noMatch
                  }
                  search={view.typed}
                  filters={chosen.map(
                    (each) => `${each.filter.label}: ${filterText(each, options(each.filter))}`,
                  )}
                  onClear={view.clear}
                />
              ))}
            {found.more?.failed && (
              <p role="alert" className="flex items-center justify-center gap-3 py-3">
                The rest could not be loaded.
                <Button size="sm" variant="outline" onClick={found.more.read}>
                  Try again
                </Button>
              </p>
            )}
          </TableGrid>
        )}
      </div>
      {printed && (
        <PrintedTable label={label} columns={shown} rows={printed}>
          {found.count !== undefined && printed.length < found.count && (
            <p className="pt-2">
              The first {count(printed.length)} of {count(found.count)}
            </p>
          )}
        </PrintedTable>
      )}
      {markedActions && marks.marked.size > 0 && (
        <MarkedBar label={label} found={found} marks={marks} actions={markedActions} />
      )}
    </div>
  )
}

/** What a list that is narrowed to one value says without rows. */
const noneOf = <Row,>({ values }: ChosenFilter<Row>, options: readonly FilterOption[]) =>
  values.length === 1 ? options.find(({ value }) => value === values[0])?.none : undefined

type NothingFoundProps = { title?: string; search: string; filters: readonly string[]; onClear: () => void }

/** Names what the list is narrowed to: a filter that was set yesterday looks like an empty list. */
function NothingFound({ title, search, filters, onClear }: NothingFoundProps) {
  return (
    <EmptyState
      icon={SearchX}
      title={title ?? (search ? `Nothing matches “${search}”` : 'Nothing matches')}
      description={filters.join(' · ')}
    >
      <Button variant="outline" className="mt-5" onClick={onClear}>
        {filters.length > 0 ? 'Clear all' : 'Clear the search'}
      </Button>
    </EmptyState>
  )
}
