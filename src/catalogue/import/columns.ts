import type { CsvTable } from '@/shared/csv'
import { type CellType, cellValue, type DecimalSign, type ImportedValue, type ReadCell } from './cellValue'

/** What a file may hold of each record. The same text is the column's header in the template. */
export interface ImportField {
  key: string
  /** What people call it, where the header isn't its name. */
  label?: string
  type: CellType
  required?: boolean
  description?: string
  /** No two rows can have the same: the later one is refused. */
  unique?: boolean
  /** An amount below 0 is a slip of the pen. */
  positive?: boolean
  /** What other programs head the column with. */
  aliases?: readonly string[]
  /** Where a file has forms of its own, such as a bank's days and amounts. */
  read?: (text: string) => ReadCell
}

/** Field by field the header that holds it, written as in the file. A field without one is left out. */
export type ColumnMapping = Record<string, string>

export type Mapped = Record<string, ImportedValue>

export interface ImportRow {
  /** As in the spreadsheet, where the headers are row 1. */
  rowNumber: number
  raw: Record<string, string>
  mapped: Mapped
  /** In the order of the fields; none when the row can be imported. */
  errors: string[]
}

const plainHeader = (text: string) => text.toLowerCase().replace(/[\s_-]+/g, '')

/** "Base Price Incl VAT" is the column of `base_price_incl_vat`. */
export function autoMapImportHeaders(
  headers: readonly string[],
  fields: readonly ImportField[],
): ColumnMapping {
  return Object.fromEntries(
    fields.flatMap(({ key, aliases = [] }) => {
      const names = [key, ...aliases].map(plainHeader)
      const header = headers.find((header) => names.includes(plainHeader(header)))
      return header === undefined ? [] : [[key, header]]
    }),
  )
}

export const unmappedFields = (fields: readonly ImportField[], mapping: ColumnMapping) =>
  fields.filter(({ key, required }) => required && mapping[key] === undefined)

export function validateImportRow(
  row: Record<string, string>,
  mapping: ColumnMapping,
  fields: readonly ImportField[],
  decimalSign: DecimalSign = '.',
): Pick<ImportRow, 'mapped' | 'errors'> {
  const mapped: Mapped = {}
  const errors: string[] = []
  for (const { key, type, required, positive, read: readOwn } of fields) {
    const header = mapping[key]
    const text = header === undefined ? '' : (row[header] ?? '').trim()
    mapped[key] = null
    if (text === '') {
      if (required) errors.push(`Missing required: ${key}`)
      continue
    }
    const read = readOwn ? readOwn(text) : cellValue(text, type, decimalSign)
    if (read.fault !== undefined) errors.push(`${key}: ${read.fault}`)
    else if (positive && Number(read.value) < 0) errors.push(`${key}: below 0 ("${text}")`)
    else mapped[key] = read.value
  }
  return { mapped, errors }
}

/** A slow laptop checks as many in some 20 ms: the page stays with whoever types or scrolls. */
const ROWS_AT_ONCE = 1000

const pause = () => new Promise((resolve) => setTimeout(resolve))

/** Checks all rows of a file, each by itself and against those before it. */
export async function validateImportRows(
  { rows, separator }: Pick<CsvTable, 'rows' | 'separator'>,
  mapping: ColumnMapping,
  fields: readonly ImportField[],
): Promise<ImportRow[]> {
  const decimalSign = separator === ';' ? ',' : '.'
  const seen = fields
    .filter(({ unique }) => unique)
    .map(({ key }) => ({ key, rows: new Map<string, number>() }))
  const checked: ImportRow[] = []
  for (const [place, raw] of rows.entries()) {
    if (place % ROWS_AT_ONCE === ROWS_AT_ONCE - 1) await pause()
    const rowNumber = place + 2
    const { mapped, errors } = validateImportRow(raw, mapping, fields, decimalSign)
    // One that isn't imported takes nothing from those after it.
    if (errors.length === 0) {
      const values = seen.flatMap(({ key, rows }) =>
        mapped[key] === null ? [] : [{ key, rows, value: String(mapped[key]) }],
      )
      for (const { key, rows, value } of values) {
        const first = rows.get(value)
        if (first !== undefined) errors.push(`${key}: the same as in row ${first} ("${value}")`)
      }
      if (errors.length === 0) for (const { rows, value } of values) rows.set(value, rowNumber)
    }
    checked.push({ rowNumber, raw, mapped, errors })
  }
  return checked
}
