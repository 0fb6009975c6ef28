/*
 * Builds a complete HTML document for printing a report, with its styles inside. `buildReportHtml`
 * takes finished texts and lays them out as header, summary, table and notes, escaping each text
 * as it goes in. Columns and cells belong together by position alone. The time of generation is
 * part of the page, so the same report can give different HTML later.
 */
import {
  generationTime,
  REPORT_COLORS,
  REPORT_COPYRIGHT_LINE,
  REPORT_PROPERTY_NOTICE,
} from '@/frame/output/paperLook'
import { escapeHtml } from '@/shared/html'

type Tone = 'negative' | 'positive'

/** A report as an A4 page. All its texts are plain. */
export interface ReportPrintSpec {
  title: string
  subtitle?: string
  organisation?: string
  branch?: string
  /**
   * Both ends are calendar days such as 2025-03-05; if only one is given, the other prints as an
   * ellipsis.
   */
  periodFrom?: string
  periodTo?: string
  generatedBy?: string
  logoUrl?: string
  summary: readonly { label: string; value: string; tone?: Tone }[]
  /**
   * Alignment and `numeric` apply to the heading as well as to the cells below it.
   */
  columns: readonly { label: string; align?: 'right' | 'center'; numeric?: boolean }[]
  /**
   * The cells must stand in the order of `columns`, and numbers must already be formatted.
   */
  rows: readonly { cells: readonly string[]; tone?: Tone }[]
  /**
   * Takes the place of the whole table, headings included, when there are no rows.
   */
  emptyMessage?: string
  notes?: readonly string[]
}

/**
 * A day without a time is parsed as midnight UTC. Formatting it in UTC too keeps 2025-03-05 from
 * turning into 4 March on a machine west of Greenwich.
 */
const DAY = new Intl.DateTimeFormat('en-ZA', {
  day: '2-digit',
  month: 'short',
  year: 'numeric',
  timeZone: 'UTC',
})
const dayText = (day: string | undefined) => (day ? DAY.format(new Date(day)) : '…')

/**
 * The exact colour adjustment asks the browser to print backgrounds, which it may otherwise drop,
 * leaving white header text on white paper. The header group lets column headings repeat on each
 * page, and `break-inside` keeps a row from being split between two.
 */
const STYLE = `
@page { size: A4 portrait; margin: 0 0 22mm; }
* { box-sizing: border-box; }
body { margin: 0; font: 9.5pt Arial, Helvetica, sans-serif; color: ${REPORT_COLORS.text}; print-color-adjust: exact; -webkit-print-color-adjust: exact; }
footer { position: fixed; left: 12mm; right: 12mm; bottom: 6mm; padding-top: 2mm; border-top: 0.2mm solid ${REPORT_COLORS.line}; text-align: center; font-size: 7.2pt; color: ${REPORT_COLORS.muted}; }
footer b { color: ${REPORT_COLORS.primaryDark}; }
header { display: flex; justify-content: space-between; align-items: flex-start; padding: 8mm 12mm; background: ${REPORT_COLORS.primary}; color: #fff; }
header h1 { margin: 0; font-size: 20pt; font-weight: 800; }
header p { margin: 1mm 0 0; }
header img { max-height: 18mm; max-width: 42mm; }
main { padding: 6mm 12mm; }
.summary { display: flex; flex-wrap: wrap; gap: 3mm; margin-bottom: 5mm; }
.summary div { flex: 1 1 25mm; padding: 2mm 3mm; background: ${REPORT_COLORS.zebra}; border-left: 1mm solid ${REPORT_COLORS.primary}; }
.summary span { display: block; font-size: 7.5pt; font-variant: small-caps; color: ${REPORT_COLORS.muted}; }
.summary .negative b { color: #b91c1c; }
.summary .positive b { color: #15803d; }
table { width: 100%; border-collapse: collapse; }
thead { display: table-header-group; }
tr { break-inside: avoid; }
th { background: ${REPORT_COLORS.primary}; color: #fff; }
th, td { padding: 1.5mm 2mm; border: 0.2mm solid ${REPORT_COLORS.line}; text-align: left; }
tbody tr:nth-child(even) { background: ${REPORT_COLORS.zebra}; }
tbody tr.negative { background: #fdeeee; }
tbody tr.positive { background: #eefaf1; }
.right { text-align: right; }
.center { text-align: center; }
.numeric { font-variant-numeric: tabular-nums; white-space: nowrap; }
.empty { padding: 8mm; border: 0.3mm dashed ${REPORT_COLORS.line}; text-align: center; color: ${REPORT_COLORS.muted}; }
`

/**
 * Gives the whole attribute with a leading space, so it can follow a tag name directly: `right`
 * and `numeric` become ` class="right numeric"`. Without any name it gives an empty string and the
 * tag stays bare.
 */
const classes = (...names: (string | false | undefined)[]) => {
  const given = names.filter(Boolean).join(' ')
  return given && ` class="${given}"`
}

export function buildReportHtml(spec: ReportPrintSpec): string {
  const { title, subtitle, logoUrl, periodFrom, periodTo, columns, rows, notes = [] } = spec
  // Organisation and period may be empty here and are filtered out when the header is written; the
  // branch line stays, with a default for reports over all branches.
  const meta = [
    spec.organisation && `Organisation: ${spec.organisation}`,
    `Branch: ${spec.branch || 'All branches'}`,
    (periodFrom || periodTo) && `Period: ${dayText(periodFrom)} → ${dayText(periodTo)}`,
    `Generated: ${generationTime()}${spec.generatedBy ? ` by ${spec.generatedBy}` : ''}`,
  ]
  // Both headings and body cells pass through here, so this is where table texts are escaped. A
  // cell beyond the last column gets no classes instead of failing.
  const cell = (tag: 'th' | 'td', text: string, place: number) => {
    const { align, numeric } = columns[place] ?? {}
    return `<${tag}${classes(align, numeric && 'numeric')}>${escapeHtml(text)}</${tag}>`
  }
  const table = `<table><thead><tr>${columns.map(({ label }, place) => cell('th', label, place)).join('')}</tr></thead>
<tbody>${rows
    .map(
      ({ cells, tone }) =>
        `<tr${classes(tone)}>${cells.map((text, place) => cell('td', text, place)).join('')}</tr>`,
    )
    .join('\n')}</tbody></table>`
  // The logo address is escaped like the texts, because a quote in it would end the attribute. The
  // notes, with their heading, are left out when there are none.
  return `<!doctype html>
<html lang="en"><head><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>${STYLE}</style></head>
<body>
<footer><b>${escapeHtml(REPORT_COPYRIGHT_LINE)}</b><br><i>${escapeHtml(REPORT_PROPERTY_NOTICE)}</i></footer>
<header><div><h1>${escapeHtml(title)}</h1>${subtitle ? `<p>${escapeHtml(subtitle)}</p>` : ''}
${meta
  .filter(Boolean)
  .map((line) => `<p>${escapeHtml(line)}</p>`)
  .join('\n')}</div>${logoUrl ? `<img alt="" src="${escapeHtml(logoUrl)}">` : ''}</header>
<main><div class="summary">${spec.summary
    .map(
      ({ label, value, tone }) =>
        `<div${classes(tone)}><span>${escapeHtml(label)}</span><b>${escapeHtml(value)}</b></div>`,
    )
    .join('')}</div>
${rows.length > 0 ? table : `<p class="empty">${escapeHtml(spec.emptyMessage ?? 'No data for the selected filters.')}</p>`}
${notes.length > 0 ? `<h2>Notes</h2><ul>${notes.map((note) => `<li>${escapeHtml(note)}</li>`).join('')}</ul>` : ''}
</main></body></html>`
}
