import { type CellObject, read, SSF, type WorkSheet } from '@e965/xlsx'

/** As the file holds it, not as the sheet shows it: a long barcode is shown as 6.00123E+12. */
export type Cell = string | number | boolean | null

/** Cells that a sheet shows as one. The text stands in the first of them, the others are empty. */
export interface MergedCells {
  row: number
  column: number
  rows: number
  columns: number
}

/** A sheet from its first filled row and column on. Blank rows in between are there. */
export interface Sheet {
  name: string
  rows: Cell[][]
  merged: MergedCells[]
}

const MB = 1_000_000

/** An old workbook isn't packed and takes some ten times its size in memory. A costing with 500 recipes has 0.4 MB. */
const MOST_BYTES = 20 * MB

/** All of it is unpacked at once, pictures too, and a sheet then takes four times its size: 400 MB, which a tablet still has. */
const MOST_UNPACKED_BYTES = 100 * MB

/** A menu has some thousand rows; one cell that was touched at the very end of a sheet would make a million of them. */
const MOST_ROWS = 50_000
/** More columns than this hold no table that a person keeps. */
const MOST_COLUMNS = 200

const FORMAT = { dense: true, cellNF: true, cellFormula: false, cellHTML: false } as const

/** Throws in words for whoever chose the file. */
export function readWorkbook(bytes: Uint8Array): Sheet[] {
  if (bytes.length > MOST_BYTES) throw new Error(`The workbook is larger than ${MOST_BYTES / MB} MB.`)
  if (!isWorkbook(bytes))
    throw new Error('This is not an Excel workbook. Open it in Excel and save it as one.')
  if (unpackedSize(bytes) > MOST_UNPACKED_BYTES) {
    throw new Error(
      `The workbook unpacks to more than ${MOST_UNPACKED_BYTES / MB} MB. Save a copy without its pictures.`,
    )
  }
  const { SheetNames, Sheets } = read(bytes, { type: 'array', ...FORMAT })
  return SheetNames.map((name) => ({ name, ...gridOf(Sheets[name]!) }))
}

const startsWith = (bytes: Uint8Array, start: number[]) => start.every((byte, at) => bytes[at] === byte)
const isZip = (bytes: Uint8Array) => startsWith(bytes, [0x50, 0x4b])

/** The library reads any text as a table of one column, a photo too. */
const isWorkbook = (bytes: Uint8Array) => isZip(bytes) || startsWith(bytes, [0xd0, 0xcf, 0x11, 0xe0])

/** By these the library knows a workbook of Excel, and one of LibreOffice. */
const KINDS = ['[Content_Types].xml', 'META-INF/manifest.xml']

const DIRECTORY_ENTRY = 0x02014b50
const DIRECTORY_END = 0x06054b50
const FILE = 0x04034b50

/**
 * What a packed workbook takes once it is open. For each file in it the library makes room by what stands in front of the
 * file or, failing that, by what comes out. So the largest size that is named anywhere counts, and one that stands in the
 * directory alone is copied to where the library looks.
 */
function unpackedSize(bytes: Uint8Array): number {
  if (!isZip(bytes)) return 0
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  try {
    let end = bytes.length - 4
    while (view.getUint32(end, true) !== DIRECTORY_END) end--
    const names = new Set<string>()
    let total = 0
    let at = view.getUint32(end + 16, true)
    for (let left = view.getUint16(end + 10, true); left > 0; left--) {
      const file = view.getUint32(at + 42, true)
      if (view.getUint32(at, true) !== DIRECTORY_ENTRY || view.getUint32(file, true) !== FILE)
        throw new Error()
      const name = view.getUint16(at + 28, true)
      const extra = view.getUint16(at + 30, true)
      const size = Math.max(
        view.getUint32(at + 24, true),
        longSize(view, at + 46 + name, extra),
        view.getUint32(file + 22, true),
        longSize(view, file + 30 + view.getUint16(file + 26, true), view.getUint16(file + 28, true)),
      )
      const isPacked = view.getUint16(file + 8, true) !== 0
      if (isPacked && size === 0 && view.getUint32(at + 20, true) > EMPTY_PACKED) throw new Error()
      if (view.getUint32(file + 22, true) === 0) view.setUint32(file + 22, size, true)
      total += size
      names.add(new TextDecoder().decode(bytes.subarray(at + 46, at + 46 + name)))
      at += 46 + name + extra + view.getUint16(at + 32, true)
    }
    // Without it the library looks for a packed file within this one, and opens that unseen.
    if (!KINDS.some((name) => names.has(name))) throw new Error()
    return total
  } catch {
    throw new Error('The workbook is damaged.')
  }
}

/** What an empty file takes when it is packed all the same. */
const EMPTY_PACKED = 2

/** The size among the further fields of an entry, where files of more than 4 GB have theirs; else 0. */
function longSize(view: DataView, start: number, length: number): number {
  for (let at = start; at + 12 <= start + length; at += 4 + view.getUint16(at + 2, true)) {
    if (view.getUint16(at, true) === 1) return Number(view.getBigUint64(at + 4, true))
  }
  return 0
}

function gridOf(sheet: WorkSheet): Omit<Sheet, 'name'> {
  const filled: { row: number; column: number; value: Cell }[] = []
  // Both lists have gaps, which `forEach` passes over: a stray cell in the last row costs nothing.
  const lines = (sheet['!data'] ?? []) as (CellObject | undefined)[][]
  lines.forEach((cells, row) => {
    cells?.forEach((cell, column) => {
      const value = cell ? readCellValue(cell) : null
      if (value !== null && value !== '') filled.push({ row, column, value })
    })
  })
  const top = filled[0]?.row ?? 0
  const left = filled.reduce((least, { column }) => Math.min(least, column), Number.POSITIVE_INFINITY)
  const rows: Cell[][] = []
  for (const { row, column, value } of filled) {
    if (row - top >= MOST_ROWS || column - left >= MOST_COLUMNS) continue
    while (rows.length <= row - top) rows.push([])
    const cells = rows[row - top]!
    while (cells.length < column - left) cells.push(null)
    cells[column - left] = value
  }
  const merged = (sheet['!merges'] ?? []).map(({ s, e }) => ({
    row: s.r - top,
    column: s.c - left,
    rows: e.r - s.r + 1,
    columns: e.c - s.c + 1,
  }))
  return { rows, merged }
}

function readCellValue({ t: type, v: value, w: shown, z: format }: CellObject): Cell {
  // Its value is the fault's number, which would be read as a price.
  if (type === 'e') return shown ?? '#N/A'
  // 000123 is stored as 123, and a price that was typed as 12.05 may have become the twelfth of May, which is 45789.
  const isShown = format !== undefined && (/^0{2,}$/.test(String(format)) || SSF.is_date(String(format)))
  if (type === 'n' && isShown) return shown ?? null
  return value instanceof Date ? value.toISOString() : (value ?? null)
}
