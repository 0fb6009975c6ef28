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

/**
 * A spreadsheet runs what looks like a formula: a customer called `=HYPERLINK(...)` would send the file's other cells
 * to whoever chose the name. After an apostrophe it is text. Numbers and phone numbers stay as they are.
 */
const withoutFormula = (text: string) =>
  /^[=+\-@\t\r]/.test(text) && !/^[+-]?[\d\s.,()-]+$/.test(text) ? `'${text}` : text

/** Files for users by default; partners that want another form name what differs. */
export function toCsv(
  rows: readonly (readonly CsvCell[])[],
  { byteOrderMark = true, lineEnd = '\r\n', quotes = false, separator = ',' }: CsvFormat = {},
): string {
  const quoted = (column: number) => (Array.isArray(quotes) ? quotes[column] === true : quotes)
  const field = (cell: CsvCell, column: number) => {
    const text = typeof cell === 'string' ? withoutFormula(cell) : String(cell ?? '')
    const needsQuotes = quoted(column) || /["\r\n]/.test(text) || text.includes(separator)
    return needsQuotes ? `"${text.replaceAll('"', '""')}"` : text
  }
  const lines = rows.map((row) => row.map(field).join(separator))
  return (byteOrderMark ? '\uFEFF' : '') + lines.join(lineEnd)
}

export interface CsvTable {
  headers: string[]
  /** Each row by header; a cell that the line doesn't have is the empty text. */
  rows: Record<string, string>[]
}

/** Reads a file with a header line, whatever its separator and line ends; throws when it isn't a table. */
export function parseCsv(text: string): CsvTable {
  const { data, errors } = Papa.parse<string[]>(text.replace(/^\uFEFF/, ''), { skipEmptyLines: 'greedy' })
  const fault = errors.find((error) => error.type === 'Quotes')
  if (fault) throw new Error(`Line ${(fault.row ?? 0) + 1}: ${fault.message}`)
  const headers = (data[0] ?? []).map((header) => header.trim())
  const rows = data
    .slice(1)
    .map((cells) =>
      Object.fromEntries(
        headers.map((header, column) => [header, (cells[column] ?? '').trim().replace(/^'(?=[=+\-@])/, '')]),
      ),
    )
  return { headers, rows }
}
