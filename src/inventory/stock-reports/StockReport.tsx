/*
 * Draws the common frame of a stock report: heading, export buttons, controls, summary figures,
 * table and notes. A report passes its rows and says how to show them; the same rows feed the
 * table and the CSV, each with its own columns. The figures and the heading are also put into
 * `ReportExportRegistry` under an id that the printed container shares, so they have to be kept up
 * to date there as props change. Loading, failure and an empty result are told apart here, so that
 * reports need not do it.
 */
import { Download } from 'lucide-react'
import { type ReactNode, useEffect, useId, useMemo } from 'react'
import { DataTableReport, type ReportColumn } from '@/frame/output/DataTableReport'
import { ReportExportRegistry } from '@/frame/output/exportRegistry'
import { generationTime } from '@/frame/output/paperLook'
import { ReportActions } from '@/frame/output/ReportActions'
import { type CsvCell, toCsv } from '@/shared/csv'
import { day } from '@/shared/officeText'
import { cn } from '@/ui/cn'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { type ListFormat, saveList } from '@/ui/dataTable/saveList'
import { FactRow } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import type { StockReportScope } from './stockReports'

/** A cell that bears `data-shaded` colours its row, on paper too. Nothing shows through: one column stays while others scroll. */
const SHADED = [
  '[&_tr:has([data-shaded])]:[print-color-adjust:exact]',
  '[&_tr:has([data-shaded=now])]:bg-[color-mix(in_srgb,var(--destructive-base)_9%,var(--card-base))]',
  'print:[&_tr:has([data-shaded=loss])]:bg-[color-mix(in_srgb,var(--destructive-base)_9%,var(--card-base))]',
  '[&_tr:has([data-shaded=soon])]:bg-[color-mix(in_srgb,var(--warning-base)_12%,var(--card-base))]',
].join(' ')

interface StockReportProps<Row> {
  title: string
  subtitle: string
  scope: StockReportScope
  figures: readonly { label: string; value: string }[]
  columns: readonly ReportColumn<Row>[]
  /** Rows that are shaded on paper: there nobody sorts them to the top. Made once, outside the component. */
  isLoss?: (row: Row) => boolean
  /** Undefined until they are read. */
  rows: readonly Row[] | undefined
  /**
   * `position` is for rows that have no id of their own.
   */
  rowKey: (row: Row, position: number) => string | number
  error: unknown
  onRetry: () => unknown
  empty: ReactNode
  notes?: readonly string[]
  /**
   * `headers` and the result of `cells` must have the same length and order, since they are joined
   * by position alone.
   */
  file: { name: string; headers: readonly string[]; cells: (row: Row) => CsvCell[] }
  /** Controls above the figures. */
  children?: ReactNode
}

/**
 * Only the first column is wrapped, because one marked cell is enough for the `:has` rules in
 * `SHADED` to colour the whole row. A column without `render`, or whose `render` gives null, falls
 * back to its `accessor`. Without columns there is nothing to mark, and the list stays empty.
 */
function withLosses<Row>([first, ...others]: readonly ReportColumn<Row>[], isLoss: (row: Row) => boolean) {
  if (!first) return []
  const render = (row: Row) => (
    <span data-shaded={isLoss(row) ? 'loss' : undefined}>{first.render?.(row) ?? first.accessor(row)}</span>
  )
  return [{ ...first, render }, ...others]
}

/** One report: its figures, its table, and what they can be made into. */
export function StockReport<Row>(props: StockReportProps<Row>) {
  const { title, subtitle, scope, figures, rows, isLoss, rowKey, error, onRetry, empty, notes = [] } = props
  // The columns are rebuilt when `isLoss` is another function, so one written inline in a report
  // would defeat the memo at every render.
  const columns = useMemo(
    () => (isLoss ? withLosses(props.columns, isLoss) : props.columns),
    [props.columns, isLoss],
  )
  // `useId` can return punctuation, as in ":r1:", which is awkward in selectors; with it stripped
  // the id becomes "reportr1". Two reports on one page still get different ids.
  const id = `report${useId().replace(/\W/g, '')}`
  const { organisation, branch, logoUrl, from, to } = scope
  // Reports build `figures` and `notes` anew at each render. As text they are compared by content,
  // so the effect below runs again only when something in them has changed.
  const summary = JSON.stringify(figures)
  const noteText = notes.join(' ')
  useEffect(() => {
    ReportExportRegistry.setMeta(id, {
      title,
      subtitle,
      organisation,
      branch,
      period: `${day(from)} to ${day(to)}`,
      generatedAt: generationTime(),
      brandLogo: logoUrl,
    })
    // The key is the same as the `data-report-table-id` on the summary block below, and both must
    // change together. The figures are read back from their text so that the effect depends on
    // nothing but the text.
    ReportExportRegistry.setTable(`${id}-figures`, {
      caption: noteText,
      columns: [
        { key: 'label', label: 'Summary' },
        { key: 'value', label: '', align: 'right' },
      ],
      rows: JSON.parse(summary),
    })
    // Takes the figures out again before the effect runs anew and when the report leaves the page.
    return () => ReportExportRegistry.removeTable(`${id}-figures`)
  }, [id, title, subtitle, organisation, branch, logoUrl, from, to, summary, noteText])

  // The file is made from `rows` in the order in which they came, with the headers of the report
  // and not the table's columns. The name always ends in `.csv` here, and `format` is passed on
  // separately.
  function exportRows(format: ListFormat) {
    const { name, headers, cells } = props.file
    const csv = toCsv([headers, ...(rows ?? []).map(cells)])
    return saveList({ name: `${name}.csv`, csv }, format)
  }
  // An error is tested first, so it hides rows from an earlier read. An empty list is truthy and
  // reaches the table, which shows `empty`; only undefined means loading. The table's own export
  // is hidden because the buttons above replace it.
  return (
    <Section
      title={title}
      note={subtitle}
      action={
        <div className="flex items-center gap-2 print:hidden">
          <ExportButtons disabled={!rows?.length} onExport={exportRows}>
            <Download /> CSV
          </ExportButtons>
          <ReportActions compact printContainerId={id} reportTitle={title} />
        </div>
      }
    >
      {props.children}
      <div id={id} className={cn('grid grid-cols-1 gap-4', SHADED)}>
        <div data-report-table-id={`${id}-figures`}>
          <FactRow facts={figures} />
        </div>
        {error ? (
          <LoadError what="The report" error={error} onRetry={onRetry} />
        ) : rows ? (
          <DataTableReport
            columns={columns}
            rows={rows}
            rowKey={rowKey}
            empty={empty}
            fileName={title.toLowerCase().replaceAll(' ', '-')}
            hideExport
            showTotals={false}
            rowNumbers={false}
          />
        ) : (
          <p className="text-muted-foreground">Loading…</p>
        )}
        {notes.map((note) => (
          <p key={note} className="text-muted-foreground text-xs">
            {note}
          </p>
        ))}
      </div>
    </Section>
  )
}
