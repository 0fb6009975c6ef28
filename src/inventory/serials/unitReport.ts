/*
 * Builds a printable history of one stock unit as a single HTML string and hands it to a hidden
 * frame. `printUnitTraceabilityReport` loads the unit and its events, finds the holder and passes
 * them to `unitReportHtml`, which makes one table row for each event. Because the page is put
 * together as plain text, names, notes and numbers have to be escaped on the way in, either where
 * they are used or by the helper that wraps them.
 */
import { escapeHtml } from '@/shared/html'
import { dateTime, day } from '@/shared/officeText'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import {
  currentHolder,
  type SerialUnit,
  serialUnit,
  statusChange,
  type UnitEvent,
  unitName,
  unitTimeline,
} from './serialUnits'

/** Whoever took the goods over, as it was written into the notes of an event. */
export const receivedByFromNotes = (notes: string | null): string =>
  /received by[:\s]+([^\r\n;]*)/i.exec(notes ?? '')?.[1]?.trim() ?? ''

/**
 * The page brings its own styles. `pre-line` keeps the line breaks of notes, `anywhere` lets a
 * long serial wrap inside its card, and `break-inside` keeps a row or the signatures from being
 * split between two pages.
 */
const STYLE = `
@page { size: A4; margin: 15mm }
body { margin: 0; color: #111; font: 10.5pt/1.4 sans-serif }
header { display: flex; justify-content: space-between; gap: 8mm; border-bottom: 1.5pt solid #111; padding-bottom: 4mm }
header div:last-child { text-align: right }
h1 { margin: 0; font-size: 15pt; text-transform: uppercase }
h2 { margin: 0 0 2mm; font-size: 11pt }
.cards { display: grid; grid-template-columns: 1fr 1fr; gap: 5mm; margin: 5mm 0 }
.cards section { border: .75pt solid #999; border-radius: 2mm; padding: 3mm }
p { margin: 0 0 1mm }
code { font-family: monospace; overflow-wrap: anywhere }
table { width: 100%; border-collapse: collapse }
th, td { border-bottom: .5pt solid #999; padding: 1.5mm 2mm 1.5mm 0; text-align: left; vertical-align: top }
tr { break-inside: avoid }
.notes { white-space: pre-line }
.closing { margin: 5mm 0 12mm; font-size: 9pt }
.signatures { display: flex; gap: 8mm; break-inside: avoid; padding-bottom: 8mm }
.signatures p { flex: 1; border-top: .75pt solid #111; padding-top: 1mm }
/* It stands on every page, and the foot of the table keeps its place free. */
footer { position: fixed; bottom: 0; left: 0; right: 0; display: flex; justify-content: space-between; font-size: 8pt }
tfoot td { border: 0; padding: 0; height: 8mm }`

/**
 * Both arguments go in as they stand, because callers pass markup such as `<b>`. Plain text must
 * be escaped before it gets here.
 */
const fact = (label: string, value: string) => `<p>${label} ${value}</p>`
/**
 * Escapes by itself, so it takes raw text: text that was already escaped would show its entities.
 */
const code = (text: unknown) => `<code>${escapeHtml(text)}</code>`

/**
 * `place` is the index that `map` passes, counted from zero, so the oldest event is printed as
 * number 1.
 */
function eventRow(event: UnitEvent, place: number): string {
  // Notes of "Received by: Stores; box open" give "Stores", because the match ends at a semicolon
  // or a line break. Without such a phrase the result is an empty string, and the recipient line
  // is left out.
  const receiver = receivedByFromNotes(event.notes)
  const change = statusChange(event)
  // Parts that are missing stay in the list as empty values and are filtered out before joining,
  // so they leave no blank lines in the cell.
  const what = [
    `<b>${escapeHtml(event.event_type)}</b>`,
    change && escapeHtml(change),
    event.notes && `<span class="notes">${escapeHtml(event.notes)}</span>`,
  ]
  const source = [
    escapeHtml(event.source_type),
    event.source_number && code(event.source_number),
    receiver && `Recipient: ${escapeHtml(receiver)}`,
  ]
  return `<tr><td>${place + 1}</td><td>${dateTime(event.occurred_at)}</td><td>${what.filter(Boolean).join('<br>')}</td>
<td>${escapeHtml(event.actor_name || '—')}</td><td>${source.filter(Boolean).join('<br>')}</td></tr>`
}

/** `events` with the oldest first. */
export function unitReportHtml(unit: SerialUnit, holder: string, events: readonly UnitEvent[]): string {
  const { product, branch, tenant, identifiers } = unit
  const label = unitName(unit)
  // The primary identifier gets a line of its own, marked as such, ahead of the others. With no
  // primary that line is left out.
  const primary = identifiers.find(({ is_primary }) => is_primary)
  const others = identifiers.filter(({ is_primary }) => !is_primary)
  // Names are escaped here once, and the header and footer use them as they are. A missing name is
  // dropped first, so without a tenant the branch moves up to the bold first place.
  const places = [tenant?.name, branch?.name].filter(Boolean).map(escapeHtml)
  // An empty event list joins to an empty string, which is falsy, so the table then gets one row
  // across all five columns. Optional facts such as the SKU or the day of sale give an empty
  // string instead of a label without a value.
  return `<!doctype html><html lang="en"><head><meta charset="utf-8">
<title>Unit Traceability Report — ${escapeHtml(label)}</title><style>${STYLE}</style></head><body>
<header><div><b>${places[0] ?? ''}</b><br>${places[1] ?? ''}</div>
<div><h1>Unit Traceability Report</h1>${code(label)}<br>Printed ${dateTime(new Date())}</div></header>
<div class="cards"><section><h2>Unit</h2>
<p>${escapeHtml(product?.name)}</p>
${product?.sku ? fact('SKU', escapeHtml(product.sku)) : ''}
${fact('Unit #:', escapeHtml(unit.unit_number || '—'))}
${fact('Serial:', `<b>${code(unit.serial_number || '—')}</b>`)}
${fact('Current status:', `<b>${escapeHtml(unit.status)}</b>`)}
${fact('Condition:', escapeHtml(unit.condition || '—'))}
${fact('Received:', day(unit.received_at))}
${unit.sold_at ? fact('Sold:', day(unit.sold_at)) : ''}
</section><section><h2>Identifiers &amp; current holder</h2>
${primary ? fact(`${escapeHtml(primary.identifier_type)} (primary):`, code(primary.identifier_value)) : ''}
${others.map((other) => fact(`${escapeHtml(other.identifier_type)}:`, code(other.identifier_value))).join('')}
${identifiers.length === 0 ? '<p>No identifiers recorded.</p>' : ''}
${fact('Current holder:', escapeHtml(holder))}
</section></div>
<h2>Chain of custody</h2>
<table><thead><tr><th>#</th><th>Date &amp; time</th><th>Event</th><th>Actor</th><th>Source / recipient</th></tr></thead>
<tfoot><tr><td colspan="5"></td></tr></tfoot>
<tbody>${events.map(eventRow).join('') || '<tr><td colspan="5">No events recorded.</td></tr>'}</tbody></table>
<p class="closing">This report reconstructs the complete recorded chain of custody for the unit above from the tamper-evident
stock_unit_events ledger. Events are shown chronologically.</p>
<div class="signatures"><p>Prepared by</p><p>Signature</p><p>Date</p></div>
<footer><span>${places.join(' · ')}</span><span>Unit Traceability Report · ${escapeHtml(label)}</span></footer>
</body></html>`
}

export async function printUnitTraceabilityReport({ unitId }: { unitId: string }): Promise<void> {
  // The two reads do not need each other, so they run together. Their `queryFn` is called
  // directly, outside the query cache.
  const [unit, events] = await Promise.all([serialUnit(unitId).queryFn(), unitTimeline(unitId).queryFn()])
  // Stops before the holder is looked up, since that needs the unit, and before anything is
  // printed.
  if (!unit) throw new Error('Unit not found')
  // The page numbers its events from the oldest, so the timeline is turned round here. `reverse`
  // changes the array in place.
  printHtmlInHiddenFrame(unitReportHtml(unit, await currentHolder(unit), events.reverse()))
}
