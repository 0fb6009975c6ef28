import { type DecimalSign, shownDecimalSign } from '@/shared/amounts'
import { type CsvTable, parseCsv } from '@/shared/csv'
import { type CellType, cellValue, type ImportedValue, type ReadCell } from './cellValue'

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

/** Reads a file of such records, also one that has titles above the names of its columns. */
export const parserOf = (fields: readonly ImportField[]) => (text: string) =>
  parseCsv(text, (cells) => Object.keys(autoMapImportHeaders(cells, fields)).length)

export const unmappedFields = (fields: readonly ImportField[], mapping: ColumnMapping) =>
  fields.filter(({ key, required }) => required && mapping[key] === undefined)

export function validateImportRow(
  row: Record<string, string>,
  mapping: ColumnMapping,
  fields: readonly ImportField[],
  decimalSignOf: (header: string) => DecimalSign = () => '.',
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
    const read = readOwn ? readOwn(text) : cellValue(text, type, decimalSignOf(header!))
    if (read.fault !== undefined) errors.push(`${key}: ${read.fault}`)
    else if (positive && Number(read.value) < 0) errors.push(`${key}: below 0 ("${text}")`)
    else mapped[key] = read.value
  }
  return { mapped, errors }
}

/** A file, and what its user has said of it. */
export type FileToCheck = Pick<CsvTable, 'rows' | 'separator' | 'headerRow'> & { decimalSign?: DecimalSign }

interface DecimalSigns {
  /** Column by column, as its own cells show it, else those of others in the file. */
  of: (header: string) => DecimalSign
  /** A cell that could be two numbers, in a file that doesn't show which. Its user has to say. */
  unclear?: string
}

/** One program has written the whole file, on the settings of one computer. */
export function decimalSignsOf(
  { rows, separator, decimalSign }: FileToCheck,
  mapping: ColumnMapping,
  fields: readonly ImportField[],
): DecimalSigns {
  const usual = separator === ';' ? ',' : '.'
  const headers = fields.flatMap(({ key, type, read }) =>
    type === 'number' && !read && mapping[key] !== undefined ? [mapping[key]] : [],
  )
  let unclear: string | undefined
  const shown = new Map(
    headers.map((header) => {
      const signs = new Set<DecimalSign>()
      for (const row of rows) {
        const text = row[header] ?? ''
        const sign = shownDecimalSign(text)
        if (sign) signs.add(sign)
        else if (/\d[.,]\d{3}[ )-]*$/.test(text)) unclear ??= text
      }
      // What some cells write in one way and some in the other is read in the usual one, and the rest refused.
      return [header, signs.size > 1 ? usual : [...signs][0]] as const
    }),
  )
  const others = new Set([...shown.values()].filter(Boolean))
  const ofFile = decimalSign ?? (others.size === 1 ? [...others][0]! : undefined)
  return {
    of: (header) => shown.get(header) ?? ofFile ?? usual,
    ...(!ofFile && separator !== ';' && others.size === 0 && { unclear }),
  }
}

/** A slow laptop checks as many in some 20 ms: the page stays with whoever types or scrolls. */
const ROWS_AT_ONCE = 1000

const pause = () => new Promise((resolve) => setTimeout(resolve))

/** Checks all rows of a file, each by itself and against those before it. */
export async function validateImportRows(
  file: FileToCheck,
  mapping: ColumnMapping,
  fields: readonly ImportField[],
): Promise<ImportRow[]> {
  const { rows, headerRow } = file
  const decimalSigns = decimalSignsOf(file, mapping, fields)
  const seen = fields
    .filter(({ unique }) => unique)
    .map(({ key }) => ({ key, rows: new Map<string, number>() }))
  const checked: ImportRow[] = []
  for (const [place, raw] of rows.entries()) {
    if (place % ROWS_AT_ONCE === ROWS_AT_ONCE - 1) await pause()
    const rowNumber = headerRow + place + 1
    const { mapped, errors } = validateImportRow(raw, mapping, fields, decimalSigns.of)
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
