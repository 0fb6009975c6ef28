import type { jsPDF } from 'jspdf'
import { autoTable, type CellDef, type Styles } from 'jspdf-autotable'
import type { ReportCell, ReportColumnSpec, ReportTableSpec } from './exportRegistry'
import { CONTENT_WIDTH, PAPER } from './paperFrame'
import { REPORT_COLORS } from './paperLook'
import { paperText } from './paperText'
import { formatReportCell } from './reportCell'

const NUMBER_COLUMN = 9
/** Four digits and more would break into two lines there. */
const widthOfNumbers = (rows: number) => Math.max(NUMBER_COLUMN, 4.5 + 1.6 * String(rows).length)

const isNumeric = ({ numeric, currency }: ReportColumnSpec) => Boolean(numeric || currency)

const alignOf = (column: ReportColumnSpec) => column.align ?? (isNumeric(column) ? 'right' : 'left')

function cellText(column: ReportColumnSpec, value: ReportCell | undefined): string {
  return paperText(isNumeric(column) ? formatReportCell(value, column.currency) : String(value ?? ''))
}

function sumOf({ key }: ReportColumnSpec, rows: ReportTableSpec['rows']): number {
  return rows.reduce((total, row) => {
    const value = Number(row[key])
    return Number.isFinite(value) ? total + value : total
  }, 0)
}

function totalsOf({ columns, rows }: ReportTableSpec): CellDef[] {
  return columns.map((column, place) => {
    const isSummed = column.total ?? column.currency
    const label = place === 0 ? 'TOTAL' : ''
    const total = column.totalValue ?? sumOf(column, rows)
    return {
      content: isSummed && !Number.isNaN(total) ? paperText(formatReportCell(total, column.currency)) : label,
      styles: { halign: alignOf(column) },
    }
  })
}

/** Of one line of text. */
const ROW_HEIGHT = 6.9
const HEAD_HEIGHT = 8.3

/** How much room a table needs at least to begin on a page: its whole height, or a few rows where it takes more pages. */
export function roomFor({ rows, showTotals }: ReportTableSpec): number {
  const whole = HEAD_HEIGHT + ROW_HEIGHT * (rows.length + (showTotals ? 1 : 0))
  return whole < PAPER.bottom - PAPER.top - 10 ? whole : HEAD_HEIGHT + 3 * ROW_HEIGHT
}

const NOTHING = 'No data'
const FONT_SIZE = 8
const PADDING = 2
/** Smaller letters are hard to read on paper. */
const SMALLEST = 5.5 / FONT_SIZE
/** An amount, a day with its time and most names are no longer, and stay on one line. Longer texts take several. */
const SHORT = 20

/** How wide a column must be for its texts, in letters of the usual size. */
function neededWidth(page: jsPDF, texts: readonly string[]): number {
  const longest = texts.reduce((known, text) => (text.length > known.length ? text : known), '')
  return (
    page.setFont('helvetica', 'bold').setFontSize(FONT_SIZE).getTextWidth(longest.slice(0, SHORT)) +
    2 * PADDING
  )
}

/** Draws the table from `y` on, over as many pages as it takes, and returns where it ends on the last. */
export function drawTable(page: jsPDF, table: ReportTableSpec, y: number): number {
  const { columns, rows, rowNumbers = false, showTotals = false } = table
  const numbered = <Cell>(number: string, cells: Cell[]) => (rowNumbers ? [number, ...cells] : cells)
  const head = columns.map(({ label }) => paperText(label))
  const body = rows.map((row) => columns.map((column) => cellText(column, row[column.key])))
  const totals = showTotals && rows.length > 0 ? totalsOf(table) : []
  const widths = columns.map(
    ({ width }, place) =>
      width ??
      neededWidth(
        page,
        [head, ...body, totals.map(({ content }) => String(content))].map((texts) => texts[place] ?? ''),
      ),
  )
  const needed = widths.reduce((sum, width) => sum + width, rowNumbers ? widthOfNumbers(rows.length) : 0)
  // Many columns get smaller letters, or amounts and days would break in the middle.
  const scale = Math.max(Math.min(CONTENT_WIDTH / needed, 1), SMALLEST)
  const fits = needed * scale <= CONTENT_WIDTH
  const columnStyles: Partial<Styles>[] = columns.map((column, place) => ({
    halign: alignOf(column),
    ...(column.width ? { cellWidth: column.width } : fits && { minCellWidth: widths[place]! * scale }),
  }))
  if (rowNumbers) {
    columnStyles.unshift({
      cellWidth: widthOfNumbers(rows.length) * scale,
      halign: 'right',
      textColor: REPORT_COLORS.muted,
      fontStyle: 'normal',
    })
  }
  let end = y
  autoTable(page, {
    startY: y,
    theme: 'grid',
    tableWidth: CONTENT_WIDTH,
    margin: { left: PAPER.margin, right: PAPER.margin, top: PAPER.top, bottom: 22 },
    head: [numbered('#', head)],
    body:
      rows.length > 0
        ? body.map((cells, place) => numbered(String(place + 1), cells))
        : [
            [
              {
                content: NOTHING,
                colSpan: columns.length + (rowNumbers ? 1 : 0),
                styles: { halign: 'left' },
              },
            ],
          ],
    foot: totals.length > 0 ? [numbered<CellDef | string>('', totals)] : [],
    showFoot: 'lastPage',
    styles: {
      font: 'helvetica',
      fontSize: FONT_SIZE * scale,
      cellPadding: { vertical: 1.8, horizontal: PADDING * scale },
      textColor: REPORT_COLORS.text,
      lineColor: REPORT_COLORS.line,
      lineWidth: 0.1,
      overflow: 'linebreak',
      valign: 'middle',
    },
    headStyles: {
      fillColor: REPORT_COLORS.primary,
      textColor: '#ffffff',
      fontStyle: 'bold',
      halign: 'left',
      cellPadding: { vertical: 2.5, horizontal: PADDING * scale },
    },
    footStyles: {
      fillColor: REPORT_COLORS.totalsFill,
      textColor: REPORT_COLORS.text,
      fontStyle: 'bold',
      fontSize: (FONT_SIZE + 0.5) * scale,
    },
    alternateRowStyles: { fillColor: REPORT_COLORS.zebra },
    columnStyles: Object.fromEntries(columnStyles.entries()),
    didDrawPage: ({ cursor }) => {
      end = cursor?.y ?? end
    },
  })
  return end
}
