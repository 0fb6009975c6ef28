import { downloadCsv } from '@/shared/files'
import { notify } from '@/ui/layers/toast'

export interface ListFile {
  /** Ends in .csv. */
  name: string
  /** A year of a busy company's books is too long for one text. */
  csv: string | Blob
}

export type ListFormat = 'csv' | 'xlsx'

/** Saves a list as text, or as the workbook in which its amounts add up. */
export async function saveList({ name, csv }: ListFile, format: ListFormat): Promise<void> {
  if (format === 'csv') return downloadCsv(name, csv)
  try {
    const { downloadWorkbook } = await import('@/shared/workbook')
    await downloadWorkbook(name, typeof csv === 'string' ? csv : await csv.text())
  } catch (error) {
    notify.error(error)
  }
}
