import { Printer, ScanBarcode } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { count, figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { CountQuantityInput, countFieldId } from './CountQuantityInput'
import {
  type CountFigures,
  type CountLine,
  type LineFilter,
  passes,
  varianceOf,
  varianceValueOf,
} from './countLines'
import type { Counting } from './useCounting'

/** Whoever scans one thing after another scans into the field of the last: the shortest barcode has eight digits. */
const BARCODE = /^\d{8,14}$/

interface CountTableProps {
  lines: readonly CountLine[] | undefined
  error: unknown
  onRetry: () => unknown
  figures: CountFigures
  counting: Counting
  isOpen: boolean
  /** Counters don't see how much there should be. */
  isBlind: boolean
  onPrintSheet: () => void
}

export function CountTable(props: CountTableProps) {
  const { lines, figures, counting, isOpen, isBlind } = props
  const { unsaved, type, note, scan } = counting
  const [filter, setFilter] = useState<LineFilter>('all')
  const [shownIds, setShownIds] = useState<ReadonlySet<string> | null>(null)
  const [scanned, setScanned] = useState('')

  async function scanAndShow(code: string) {
    const line = await scan(code)
    const field = line && document.getElementById(countFieldId(line.id))
    field?.focus()
  }

  /** A line that was counted stays until the list is narrowed anew: nothing moves under the finger. */
  function narrow(next: LineFilter) {
    setFilter(next)
    setShownIds(next === 'all' ? null : new Set(lines?.filter(passes[next]).map(({ id }) => id)))
  }
  const rows = useMemo(
    () => (shownIds ? lines?.filter(({ id }) => shownIds.has(id)) : lines),
    [lines, shownIds],
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: a scan reads what is there by then
  const columns = useMemo((): DataColumn<CountLine>[] => {
    const secret: DataColumn<CountLine>[] = isBlind
      ? []
      : [
          {
            key: 'system_qty',
            header: 'System Qty',
            numeric: true,
            width: 96,
            hideOnPhone: true,
            cell: ({ system_qty }) => figure(system_qty ?? 0),
          },
        ]
    const differences: DataColumn<CountLine>[] = isBlind
      ? []
      : [
          {
            key: 'variance',
            header: 'Variance',
            numeric: true,
            width: 84,
            hideOnPhone: true,
            value: varianceOf,
            cell: (line) => <Difference value={varianceOf(line)} format={signed} />,
          },
          {
            key: 'variance_value',
            header: 'Var Value',
            numeric: true,
            width: 112,
            hideOnPhone: 'entirely',
            value: varianceValueOf,
            cell: (line) => <Difference value={varianceValueOf(line)} format={money} />,
          },
        ]
    return [
      {
        key: 'name',
        header: 'Product',
        searchable: ({ name, sku, barcode }) => `${name} ${sku ?? ''} ${barcode ?? ''}`,
        cell: (line) => (
          <span className="flex items-center gap-2">
            <Mark line={line} isBlind={isBlind} />
            <span className="grid min-w-0 leading-4">
              <span className="truncate">{line.name}</span>
              {line.barcode && (
                <span className="truncate text-muted-foreground text-xs leading-3.5 tabular-nums max-sm:hidden">
                  {line.barcode}
                </span>
              )}
            </span>
          </span>
        ),
      },
      { key: 'line_no', header: '#', numeric: true, width: 52, hideOnPhone: 'entirely' },
      { key: 'sku', header: 'SKU', width: 92, hideOnPhone: 'entirely' },
      { key: 'category', header: 'Category', width: 108, hideOnPhone: 'entirely' },
      ...secret,
      {
        key: 'counted_qty',
        header: 'Counted',
        numeric: true,
        width: isOpen ? 148 : 100,
        cell: (line) =>
          isOpen ? (
            <CountQuantityInput
              line={line}
              unsaved={unsaved.get(line.id)}
              onCommit={(text) =>
                BARCODE.test(text.trim()) ? scanAndShow(text) : type(line.id, text, line.unit)
              }
            />
          ) : line.counted_qty === null ? (
            '—'
          ) : (
            figure(line.counted_qty)
          ),
      },
      ...differences,
      {
        key: 'notes',
        header: 'Notes',
        width: 112,
        sortable: false,
        hideOnPhone: 'entirely',
        cell: (line) => (isOpen ? <NoteField line={line} onCommit={note} /> : line.notes || '—'),
      },
    ]
  }, [isOpen, isBlind, unsaved, type, note, scan])

  const options = [
    { value: 'all', label: `All (${count(figures.total)})` },
    { value: 'uncounted', label: `Uncounted (${count(figures.uncounted)})` },
    { value: 'counted', label: `Counted (${count(figures.counted)})` },
    { value: 'zero', label: `Zero counted (${count(figures.zero)})` },
    ...(isBlind ? [] : [{ value: 'variance', label: `Variance (${count(figures.variance)})` }]),
  ]
  return (
    <DataTable
      label="Count lines"
      rows={rows}
      error={props.error}
      onRetry={props.onRetry}
      columns={columns}
      searchPlaceholder="Search products..."
      empty={{ title: 'No items match your filter' }}
      toolbar={
        <>
          {isOpen && (
            <div className="relative">
              <ScanBarcode
                aria-hidden
                className="absolute top-1/2 left-2.5 size-4 -translate-y-1/2 text-muted-foreground"
              />
              <Input
                aria-label="Scan barcode"
                placeholder="Scan barcode..."
                autoComplete="off"
                className="h-control-sm w-44 pl-8"
                value={scanned}
                onValueChange={setScanned}
                onEnter={(code) => {
                  setScanned('')
                  if (code.trim()) void scanAndShow(code)
                }}
              />
            </div>
          )}
          <Select
            aria-label="Show"
            className="h-control-sm w-44"
            options={options}
            value={filter}
            onValueChange={(next) => narrow(next as LineFilter)}
          />
          <Button variant="outline" size="sm" disabled={!lines} onClick={props.onPrintSheet}>
            <Printer />
            Count Sheet
          </Button>
        </>
      }
    />
  )
}

/** What has become of a line, for who runs over a hundred of them. A blind count keeps the difference to itself. */
function Mark({ line, isBlind }: { line: CountLine; isBlind: boolean }) {
  const [text, colour] =
    line.counted_qty === null
      ? ['Uncounted', 'border border-mark']
      : line.counted_qty === 0
        ? ['Counted zero', 'bg-warning']
        : !isBlind && varianceOf(line)
          ? ['With variance', 'bg-destructive']
          : ['Counted', 'bg-success']
  return (
    <span role="img" aria-label={text} title={text} className={cn('size-2 shrink-0 rounded-full', colour)} />
  )
}

const signed = (value: number) => (value > 0 ? `+${figure(value)}` : figure(value))

/** Less than there should be is red, more is green. */
export function Difference({ value, format }: { value: number | null; format: (value: number) => string }) {
  if (value === null) return '—'
  return (
    <span
      className={cn(value < 0 ? 'text-destructive' : value > 0 ? 'text-success' : 'text-muted-foreground')}
    >
      {format(value)}
    </span>
  )
}

interface NoteFieldProps {
  line: CountLine
  onCommit: (id: string, text: string) => Promise<void>
}

function NoteField({ line, onCommit }: NoteFieldProps) {
  const [text, setText] = useState(line.notes ?? '')
  useEffect(() => setText(line.notes ?? ''), [line.notes])
  return (
    <Input
      aria-label={`Note on ${line.name}`}
      placeholder="Note..."
      className="h-control-sm"
      value={text}
      onValueChange={setText}
      onBlur={() => void onCommit(line.id, text.trim())}
    />
  )
}
