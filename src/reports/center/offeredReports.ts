import { REPORT_CATALOGUE, type ReportDefinition } from './catalogue'

interface Reader {
  isBranch: boolean
  isEnabled: (option: string) => boolean
  /** Undefined until it is known: what most readers have then stays where it is. */
  keepsBook: boolean | undefined
}

/** The reports that are there for somebody, in the order of the catalogue. */
export const offeredReports = (
  { isBranch, isEnabled, keepsBook = true }: Reader,
  catalogue: readonly ReportDefinition[] = REPORT_CATALOGUE,
) =>
  catalogue.filter(
    ({ load, hqOnly, needsBook, requiresOption }) =>
      load &&
      !(hqOnly && isBranch) &&
      !(needsBook && !keepsBook) &&
      (!requiresOption || isEnabled(requiresOption)),
  )

/** Those that have the text in their name or description, or are of that category. */
export function searchReports(reports: readonly ReportDefinition[], text: string) {
  const wanted = text.trim().toLowerCase()
  return reports.filter(({ name, description, category }) =>
    [name, description, category].some((words) => words.toLowerCase().includes(wanted)),
  )
}

/** The report that the address names. One whose feature is off opens all the same: somebody has sent it. */
export const addressedReport = (
  id: string | null,
  isBranch: boolean,
  catalogue: readonly ReportDefinition[] = REPORT_CATALOGUE,
) => catalogue.find((report) => report.id === id && report.load && !(report.hqOnly && isBranch))
