import Papa from 'papaparse'

export interface CsvFormat {
  /** Spreadsheets on Windows read the file as UTF-8 only with the mark. */
  byteOrderMark?: boolean
  lineEnd?: '\r\n' | '\n'
  /** Quote every field, only those that need it, or those of the named columns beside them. */
  quotes?: boolean | boolean[]
  separator?: string
}

export type CsvCell = string | number | boolean | null | undefined

const isNumber = (text: string) => /^[+-]?[\d\s.,()-]+$/.test(text)

/**
 * A spreadsheet runs what looks like a formula: a customer called `=HYPERLINK(...)` would send the file's other cells
 * to whoever chose the name. After an apostrophe it is text. Numbers and phone numbers stay as they are.
 *
 * Spreadsheets also split at what their country or user takes for the separator, inside quotes too where the cell isn't
 * the line's first. So a formula may begin at any of the other separators, and at a line's end.
 */
function withoutFormulas(text: string, separator: string): string {
  const ends = [';', ',', '\t', '\r', '\n'].filter((end) => end !== separator).join('')
  const starts = new RegExp(`(^|[${ends}]"*)([=+\\-@][^${ends}]*)`, 'g')
  const safe = text.replace(starts, (whole, before, cell) => (isNumber(cell) ? whole : `${before}'${cell}`))
  return /^[\t\r]/.test(text) ? `'${safe}` : safe
}

/** Takes back what was put before a formula. */
const withFormulas = (text: string) => text.replace(/(^|[;,\t\r\n]"*)'(?=[=+\-@])/g, '$1')

/** Files for users by default; partners that want another form name what differs. */
export function toCsv(
  rows: readonly (readonly CsvCell[])[],
  { byteOrderMark = true, lineEnd = '\r\n', quotes = false, separator = ',' }: CsvFormat = {},
): string {
  const quoted = (column: number) => (Array.isArray(quotes) ? quotes[column] === true : quotes)
  const field = (cell: CsvCell, column: number) => {
    const text = typeof cell === 'string' ? withoutFormulas(cell, separator) : String(cell ?? '')
    const needsQuotes = quoted(column) || /["\r\n]/.test(text) || text.includes(separator)
    return needsQuotes ? `"${text.replaceAll('"', '""')}"` : text
  }
  const lines = rows.map((row) => row.map(field).join(separator))
  return (byteOrderMark ? '\uFEFF' : '') + lines.join(lineEnd)
}

export interface CsvTable {
  /** No two are the same: the second "Price" is "Price (2)". */
  headers: string[]
  /** Each row by header; a cell that the line doesn't have is the empty text. */
  rows: Record<string, string>[]
  /** Spreadsheets write semicolons where the comma is the decimal sign. */
  separator: string
  /** As the spreadsheet counts. Banks and bookkeeping programs write titles above it. */
  headerRow: number
}

/** How many columns this line names, to who knows what they may be called. */
export type NamesColumns = (cells: readonly string[]) => number

const SEPARATORS = [';', ',', '\t']

/** Goes by the header line alone: names and amounts below it are full of commas. */
function separatorOf(text: string): string {
  const header =
    text
      .replace(/^\s+/, '')
      .replace(/"[^"]*"/g, '')
      .split('\n', 1)[0] ?? ''
  const times = (separator: string) => header.split(separator).length - 1
  return SEPARATORS.reduce((most, separator) => (times(separator) > times(most) ? separator : most))
}

const read = (text: string, delimiter: string, preview = 0) =>
  Papa.parse<string[]>(text, { delimiter, newline: '\n', preview })

/** More than the head of any statement. */
const LINES_BEFORE_HEADER = 30

/** A single known word may stand in a title as well. */
const FEWEST_NAMES = 2

function findHeader(text: string, separators: readonly string[], namesColumns: NamesColumns) {
  const [best] = separators
    .flatMap((separator) =>
      read(text, separator, LINES_BEFORE_HEADER).data.map((cells, line) => ({
        separator,
        line,
        names: namesColumns(cells),
      })),
    )
    .sort((one, other) => other.names - one.names || one.line - other.line)
  return best && best.names >= FEWEST_NAMES ? best : undefined
}

/** The cells of a file in which no line names them. */
export function parseLines(text: string): string[][] {
  const plain = text.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n')
  return read(plain, separatorOf(plain)).data
}

/** The cells of a file that `toCsv` has made, as they were before. */
export const cellsOfCsv = (csv: string): string[][] =>
  read(csv.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n'), ',').data.map((cells) => cells.map(withFormulas))

/** The first line of some files says by which sign they part their columns. Spreadsheets don't count it. */
const SAID = /^"?sep=(.)"?[;,\t]*\n/i

/** Spreadsheets keep the zeros of ="0012". */
const withoutFormula = (text: string) => text.replace(/^="([^"]*)"$/, '$1')

function unique(headers: readonly string[]): string[] {
  const times = new Map<string, number>()
  return headers.map((header) => {
    const nth = (times.get(header) ?? 0) + 1
    times.set(header, nth)
    return nth > 1 && header ? `${header} (${nth})` : header
  })
}

/**
 * Reads a file with a header line, whatever its separator and line ends; throws when it isn't a table. Blank lines stay, so
 * that a row's number is that of the spreadsheet, but for those at the end. Who knows what the columns may be called also
 * finds a header that stands below titles.
 */
export function parseCsv(text: string, namesColumns: NamesColumns = () => 0): CsvTable {
  // With both kinds of line ends in one file, lines would run into each other.
  const whole = text.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n')
  const said = SAID.exec(whole)
  const plain = said ? whole.slice(said[0].length) : whole
  const found = findHeader(plain, said ? [said[1]!] : SEPARATORS, namesColumns)
  const separator = said?.[1] ?? found?.separator ?? separatorOf(plain)
  const { data, errors } = read(plain, separator)
  const fault = errors.find((error) => error.type === 'Quotes')
  if (fault) throw new Error(`Line ${(fault.row ?? 0) + 1}: ${fault.message}`)
  const last = data.findLastIndex((cells) => cells.some((cell) => cell.trim() !== ''))
  const headerLine = found?.line ?? 0
  const [first = [], ...lines] = data.slice(headerLine, last + 1)
  const headers = unique(first.map((header) => header.trim()))
  const rows = lines.map((cells) =>
    Object.fromEntries(
      headers.map((header, column) => [header, withFormulas(withoutFormula((cells[column] ?? '').trim()))]),
    ),
  )
  return { headers, rows, separator, headerRow: headerLine + 1 }
}
