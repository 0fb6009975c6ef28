/*
 * Turns a report's rows into the attachments of one mail: a PDF in any case, and a CSV beside it
 * when there are more rows than the PDF may show. attachReport decides on the cut once, and the
 * caption, the totals and the second file all follow from it. periodText words the days of a scope
 * and is shared with the mail's subject and text.
 */
import { drawReport, reportFileName } from '../../src/frame/output/drawReport'
import { generationTime } from '../../src/frame/output/paperLook'
import { reportCsv, tableSpec } from '../../src/frame/output/reportTable'
import type { Report, ReportReply, ReportScope } from '../../src/reports/report/report'
import { toBase64 } from '../../src/shared/base64'
import { counted } from '../../src/shared/counted'
import { day } from '../../src/shared/officeText'
import type { Attachment } from '../outbox'

/** Nobody reads more on paper, and drawing it would keep the tills waiting. The file has them all. */
const MOST_ON_PAPER = 2000

export interface Paper {
  title: string
  organisation: string
  branch: string | undefined
  generatedBy: string
  scope: ReportScope
  /** What the reader has to know about the figures. */
  notes: readonly string[]
}

export const periodText = ({ from, to }: Pick<ReportScope, 'from' | 'to'>) =>
  from === to ? day(from) : `${day(from)} – ${day(to)}`

/** A report as the files that go with a mail. */
export function attachReport<Row extends object>(
  report: Report<Row>,
  { rows }: ReportReply<Row>,
  { title, organisation, branch, generatedBy, scope, notes }: Paper,
): Attachment[] {
  const shown = rows.slice(0, MOST_ON_PAPER)
  const period = periodText(scope)
  // False when nothing was left out, and the filter below drops it from the caption. With 2,500
  // rows it reads "The first 2000 of" them, and the CSV gets all 2,500.
  const cut =
    rows.length > shown.length &&
    `The first ${shown.length} of ${counted(rows.length, 'row')}; the rest is in the file beside this one.`
  const caption = [...notes, cut].filter(Boolean).join(' ')
  const showTotals = !report.hideTotals
  // Only the shown rows go in here, so totals under a cut table would cover a part and look like
  // the whole. The CSV carries them instead.
  const table = tableSpec(report.columns, shown, {
    caption,
    rowNumbers: true,
    showTotals: showTotals && !cut,
  })
  const meta = { title, organisation, branch, period, generatedAt: generationTime() }
  const pdf = drawReport({ meta, parts: [{ table }], generatedBy }).output('arraybuffer')
  // The PDF stays first: the caller takes its stored size from the first attachment.
  const files = [
    {
      filename: reportFileName(title),
      contentType: 'application/pdf',
      content: toBase64(new Uint8Array(pdf)),
    },
  ]
  if (cut) {
    const csv = reportCsv({
      fileName: report.fileName,
      organisation,
      branch,
      caption: [period, ...notes].join(' • '),
      columns: report.columns,
      rows,
      rowNumbers: true,
      showTotals,
    })
    files.push({ filename: `${report.fileName}.csv`, contentType: 'text/csv', content: toBase64(csv) })
  }
  return files
}
