import type { DecimalSign } from '@/shared/amounts'
import { type CsvTable, parseCsv } from '@/shared/csv'

export interface CsvFile extends CsvTable {
  name: string
  /** Where the file doesn't show it, its user says it. */
  decimalSign?: DecimalSign
}

/** Excel's plain CSV is in the alphabet of Windows; "CSV UTF-8" and most other programs write UTF-8. */
function decode(bytes: ArrayBuffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

/** Throws what to tell the user when it is no table. */
export async function readCsvFile(
  file: File,
  parse: (text: string) => CsvTable = parseCsv,
): Promise<CsvFile> {
  const text = decode(await file.arrayBuffer())
  // Workbooks and other files of programs are full of them.
  if (text.includes('\0')) {
    throw new Error('This is no CSV file. In Excel, choose Save As, then "CSV UTF-8".')
  }
  return { name: file.name, ...parse(text) }
}
