/*
 * Draws a day's report and registers the same tables for paper and export. An effect stores the
 * report's details and its tables in ReportExportRegistry, under keys made of `id` and heading.
 * The markup carries the same keys in `data-report-table-id`, so both places must change together.
 * On the screen a table with more than two columns becomes a full-width list with a totals row,
 * and a smaller one becomes a plain set of facts.
 */
import { useEffect } from 'react'
import { ReportExportRegistry, type ReportTableSpec } from '@/frame/output/exportRegistry'
import { generationTime } from '@/frame/output/paperLook'
import { figure, money } from '@/shared/officeText'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
import { Facts } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import type { DayEndState } from '../closeDay'
import { longDay } from './dayNames'
import type { ReportSection } from './dayReport'

interface ReportSectionsProps {
  /** Of the element around it, by which `printReport` finds the report. */
  id: string
  title: string
  day: Pick<DayEndState, 'tradingDate' | 'tenantName' | 'branchName'>
  /**
   * Headings must be unique within a report, being both React keys and part of the registry keys.
   * Pass the same array between renders where nothing has changed, or the effect registers the
   * tables again each time.
   */
  sections: readonly ReportSection[]
  /** Over the report on the screen. Paper has a head of its own. */
  head?: { title: string; lines: readonly string[] }
  /** What its paper must say beside the title. */
  subtitle?: string
}

/** A day's report as it is read and as it is printed. */
export function ReportSections({ id, title, day, sections, head, subtitle }: ReportSectionsProps) {
  const { tradingDate, tenantName, branchName } = day
  useEffect(() => {
    // `generatedAt` is the moment this effect runs, not the time the day was closed, and it is
    // taken anew whenever one of the dependencies changes.
    ReportExportRegistry.setMeta(id, {
      title,
      subtitle,
      organisation: tenantName,
      branch: branchName,
      period: longDay(tradingDate),
      generatedAt: generationTime(),
    })
    // For the id `reprint-slip` and a heading `Sales`, say, the key is `reprint-slip Sales`.
    for (const { heading, table } of sections) ReportExportRegistry.setTable(`${id} ${heading}`, table)
    // Runs with the headings of the previous render, so a section that drops out of the report
    // does not stay behind in the registry.
    return () => {
      for (const { heading } of sections) ReportExportRegistry.removeTable(`${id} ${heading}`)
    }
  }, [id, title, tenantName, branchName, tradingDate, sections, subtitle])
  return (
    <div id={id} className="grid grid-cols-1 gap-4 till:gap-x-12 till:gap-y-6 md:grid-cols-2">
      {head && (
        <div className="text-center md:col-span-2">
          <p className="font-semibold text-base uppercase">{head.title}</p>
          {head.lines.map((line) => (
            <p key={line} className="text-muted-foreground tabular-nums">
              {line}
            </p>
          ))}
        </div>
      )}
      {sections.map(({ heading, table }) => {
        // Up to two columns are read as label and value. From three on, the table needs column
        // heads and the full width.
        const isList = table.columns.length > 2
        return (
          <Section key={heading} title={heading} className={isList ? 'md:col-span-2' : undefined}>
            <div data-report-table-id={`${id} ${heading}`}>
              {isList ? <ItemTable table={table} /> : <Facts facts={factsOf(table)} />}
            </div>
          </Section>
        )
      })}
    </div>
  )
}

/**
 * Reads the cells by the names `label` and `value`, whatever the columns say, so a small table
 * must use these keys for its rows.
 */
const factsOf = ({ rows }: ReportTableSpec) =>
  rows.map(({ label, value }) => ({ label: String(label), value }))

function ItemTable({ table: { columns, rows } }: { table: ReportTableSpec }) {
  // Only true numbers are formatted, as money or as a plain figure. A number held as text is shown
  // as it stands, and null or undefined gives an empty cell.
  const cell = (value: unknown, currency?: boolean) =>
    typeof value === 'number' ? (currency ? money(value) : figure(value)) : String(value ?? '')
  // A missing cell counts as 0: cells of 5, null and 7 come to 12. Text that is no number would
  // turn the sum into NaN, so `total` belongs on numeric columns only.
  const total = (key: string) => rows.reduce((sum, row) => sum + Number(row[key] ?? 0), 0)
  return (
    <Table>
      <TableHeader>
        <TableRow>
          {columns.map(({ key, label, align }) => (
            <TableHead key={key} numeric={align === 'right'}>
              {label}
            </TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {rows.map((row, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two products may have one name, and no row keeps anything
          <TableRow key={at}>
            {columns.map(({ key, align, currency }) => (
              <TableCell key={key} numeric={align === 'right'}>
                {cell(row[key], currency)}
              </TableCell>
            ))}
          </TableRow>
        ))}
      </TableBody>
      <TableFooter>
        <TableRow>
          {columns.map(({ key, align, currency, total: isSummed }) => (
            <TableCell key={key} numeric={align === 'right'}>
              {isSummed ? cell(total(key), currency) : 'Total Items'}
            </TableCell>
          ))}
        </TableRow>
      </TableFooter>
    </Table>
  )
}
