/*
 * Turns count lines into two papers: a CSV of the differences and an HTML page to print and fill
 * in by hand. Both are plain strings, left to the caller to save or print. The CSV takes its
 * differences from countLines, so it agrees with the figures worked out there, while the sheet
 * reads no quantity from a line at all.
 */
import { toCsv } from '@/shared/csv'
import { groupBy } from '@/shared/groupBy'
import { escapeHtml } from '@/shared/html'
import { dateTime, money } from '@/shared/officeText'
import { type CountLine, varianceOf, varianceValueOf } from './countLines'

/**
 * The order must match that of the row arrays in varianceCsv, and QUOTED is derived from it by
 * position.
 */
const HEADER = [
  'SKU',
  'Product',
  'Category',
  'System Qty',
  'Counted Qty',
  'Variance',
  'Cost Price',
  'Variance Value',
  'Notes',
]
/** Product and notes, as the programs that read the file expect it. */
const QUOTED = HEADER.map((name) => name === 'Product' || name === 'Notes')

/**
 * An uncounted line has null for its variance and undefined for its value, so both cells stay
 * empty instead of claiming a difference of 0.
 */
export function varianceCsv(lines: readonly CountLine[]): string {
  const rows = lines.map((line) => [
    line.sku,
    line.name,
    line.category,
    line.system_qty,
    line.counted_qty,
    varianceOf(line),
    (line.cost_price ?? 0).toFixed(2),
    varianceValueOf(line)?.toFixed(2),
    line.notes,
  ])
  const format = { byteOrderMark: false, lineEnd: '\n' } as const
  const header = toCsv([HEADER], format)
  // The header is made in a call of its own so that the forced quotes fall on the rows only.
  // Without lines the header stands alone, with no line end after it.
  return rows.length > 0 ? `${header}\n${toCsv(rows, { ...format, quotes: QUOTED })}` : header
}

/**
 * The header group repeats the column heads on each printed page, and rows aren't split between
 * pages.
 */
const STYLE = `
@page { size: A4; margin: 12mm }
body { margin: 0; font: 10pt sans-serif }
h1 { margin: 0 0 2mm; font-size: 16pt }
p { margin: 0 0 4mm }
table { width: 100%; border-collapse: collapse }
thead { display: table-header-group }
tr { break-inside: avoid }
th, td { padding: 1mm 2mm; border: 1px solid #999; text-align: left }
td { height: 24px }
.group td { height: auto; background: #222; color: #fff; font-weight: bold; print-color-adjust: exact; -webkit-print-color-adjust: exact }
.sku { font-family: monospace }
.price { text-align: right }
.signed { display: grid; grid-template-columns: repeat(3, 1fr); gap: 8mm; margin-top: 12mm }
.signed div { padding-top: 1mm; border-top: 1px solid #222 }
`

export interface SheetSettings {
  number: string
  instructions?: string
  /** By product; without them the sheet says nothing of money. */
  prices?: ReadonlyMap<string, number>
}

/** What people take to the shelves: where each product is found, and never how much there should be. */
export function countSheet(lines: readonly CountLine[], settings: SheetSettings): string {
  const { number, instructions, prices } = settings
  // The price column comes and goes with the prices, here and in the rows below; both must change
  // together.
  const heads = ['#', 'SKU', 'Product', 'UoM', ...(prices ? ['Price'] : []), 'Tally / Working', 'Final Count']
  const cell = (text: unknown, name = '') => `<td${name && ` class="${name}"`}>${escapeHtml(text)}</td>`
  // A missing or blank category falls under 'Uncategorised', which is sorted by name like the
  // others.
  const groups = [...groupBy(lines, ({ category }) => category?.trim() || 'Uncategorised')]
    .sort(([one], [other]) => one.localeCompare(other))
    .map(([category, members]) => {
      // Without prices that entry is undefined, which join writes as nothing.
      const rows = members.map((line, index) =>
        [
          '<tr>',
          cell(index + 1),
          cell(line.sku, 'sku'),
          cell(line.name),
          cell(line.unit),
          prices && cell(money(prices.get(line.product_id)), 'price'),
          '<td></td><td></td></tr>',
        ].join(''),
      )
      // Spans all columns: six, or seven with prices.
      return `<tr class="group"><td colspan="${heads.length}">${escapeHtml(category)}</td></tr>${rows.join('')}`
    })
  // These captions go into the page unescaped, so they hold their entities already.
  const signed = ['Counted by (name &amp; signature)', 'Verified by (name &amp; signature)', 'Date']
  // Instructions are escaped before line breaks become tags; the other way round the tags would be
  // printed as text.
  return `<!doctype html><html lang="en-ZA"><head><meta charset="utf-8"><title>Count Sheet ${escapeHtml(number)}</title>
<style>${STYLE}</style></head><body><h1>Stocktake Count Sheet</h1>
<p><b>${escapeHtml(number)}</b> · ${dateTime(new Date())} · Count in any order; enter final total in the right column after tallying.</p>
${instructions ? `<p>${escapeHtml(instructions).replaceAll('\n', '<br>')}</p>` : ''}
<table><thead><tr>${heads.map((head) => `<th>${head}</th>`).join('')}</tr></thead><tbody>${groups.join('')}</tbody></table>
<div class="signed">${signed.map((caption) => `<div>${caption}</div>`).join('')}</div></body></html>`
}
