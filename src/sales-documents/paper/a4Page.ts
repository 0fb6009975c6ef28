/*
 * Turns a document into one HTML string that carries its own style sheet. The small functions each
 * return a fragment of markup and keep no state, and renderA4DocumentHtml joins them in reading
 * order: seller and title, buyer, note, lines, ending, terms. Wording, column heads and number
 * formats come from documentText as plain text, so names, notes, codes and other free text are
 * escaped here, at the point where they enter the markup. The document type decides twice: whether
 * the lines have prices, and whether signatures or money stand at the end.
 */
import { escapeHtml } from '../../shared/html'
import { type A4Document, type A4Line, DEFAULT_ACCENT, type DocumentParty } from './a4Document'
import {
  bankLines,
  columnsOf,
  contactLines,
  formatDocumentAmount,
  formatDocumentDate,
  formatDocumentQuantity,
  identifierNote,
  SIGNED_LINES,
  totalLines,
  unitChips,
} from './documentText'

/** It enters the style sheet, where text can't be escaped. */
export const accentOf = ({ layout }: Pick<A4Document, 'layout'>): string =>
  /^#[0-9a-f]{6}$/i.test(layout.accent_colour) ? layout.accent_colour : DEFAULT_ACCENT

/**
 * The footer repeats on every page. What keeps the text off it is the foot of a table around the whole document, which
 * browsers repeat too. The margins are that table's: in a page's own margins Firefox prints the title, the address and the
 * date, over whatever stands there.
 */
const styleOf = (accent: string) => `
@page { size: A4; margin: 0 }
* { box-sizing: border-box }
body { margin: 0 15mm; background: #fff; color: #000; font: 10.5pt/1.35 system-ui, "Segoe UI", Roboto, Arial, sans-serif; font-variant-numeric: tabular-nums; overflow-wrap: anywhere; -webkit-print-color-adjust: exact; print-color-adjust: exact }
header { display: flex; justify-content: space-between; gap: 8mm; padding-bottom: 4mm; margin-bottom: 5mm; border-bottom: 2px solid ${accent} }
header img { display: block; max-height: 20mm; max-width: 50mm; margin-bottom: 2mm }
.seller { font-size: 14pt; font-weight: bold }
.document { min-width: 60mm; text-align: right }
h1 { margin: 0; font-size: 22pt; line-height: 1.1; text-transform: uppercase; color: ${accent}; overflow-wrap: normal }
.number { font-size: 14pt; font-weight: 600 }
.muted { color: #666 }
.box { border: 1px solid #ccc; border-radius: 1mm; padding: 3mm; margin-bottom: 5mm; break-inside: avoid }
h2 { margin: 0 0 1mm; font-size: 8.5pt; letter-spacing: .05em; text-transform: uppercase; color: ${accent} }
.buyer { font-size: 12pt; font-weight: 600 }
.note { font-style: italic; white-space: pre-line }
table { border-collapse: collapse }
.sheet { width: 100% } .sheet > * > tr > td { padding: 0 } .sheet > tbody > tr { break-inside: auto } .top { height: 15mm } .foot { height: 18mm }
.lines { width: 100%; margin-bottom: 5mm }
.lines th { padding: 1.5mm; background: #f1f1f1; font-size: 8.5pt; text-align: left; text-transform: uppercase; overflow-wrap: normal }
.lines td { padding: 1.5mm; border-bottom: 1px solid #ddd; vertical-align: top }
tr { break-inside: avoid } .lines td:first-child { white-space: nowrap }
.lines .amount { text-align: right; white-space: nowrap }
.code { width: 25mm; font-family: ui-monospace, Consolas, monospace; font-size: 9pt }
.chip { display: inline-block; margin: 1mm 1mm 0 0; padding: 0 1.5mm; border: 1px solid #ccc; border-radius: 1mm; font-size: 8.5pt }
.totals { min-width: 70mm; margin: 0 0 5mm auto; break-inside: avoid }
.totals td { padding: 1mm 1.5mm; text-align: right } .totals td:first-child { text-align: left }
.totals tr:last-child td { border-top: 2px solid #000; font-size: 12pt; font-weight: bold }
.sign { margin: 12mm 0 5mm; break-inside: avoid } .sign div { margin-top: 12mm; padding-top: 1mm; border-top: 1px solid #000; font-size: 9pt } .sign div:last-child { max-width: 60mm }
.terms { font-size: 9pt; white-space: pre-line }
footer { position: fixed; bottom: 8mm; left: 15mm; right: 15mm; display: flex; justify-content: space-between; gap: 8mm; padding-top: 1mm; border-top: 1px solid #ccc; font-size: 8.5pt; color: #666 }
@media screen { body { margin: 0 } footer { position: static } .top, .foot { display: none } }`

/**
 * An empty list gives an empty string, so a party without address, phone and e-mail leaves no
 * blank block under its name.
 */
const linesOf = (texts: readonly string[]) => texts.map((text) => `<div>${escapeHtml(text)}</div>`).join('')

/**
 * `look` is the CSS class of the name alone: "seller" prints it at 14pt, "buyer" at 12pt, and the
 * lines below keep the size of the body. The note of an identifier brings its own leading space
 * and parentheses, or is empty, so nothing separates it from the value here.
 */
function partyOf(party: DocumentParty, look: string): string {
  const identifiers = party.identifiers.map(
    (identifier) =>
      `<div><span class="muted">${escapeHtml(identifier.label)}:</span> <b>${escapeHtml(identifier.value)}</b><span class="muted">${escapeHtml(identifierNote(identifier))}</span></div>`,
  )
  return `<div class="${look}">${escapeHtml(party.name)}</div>${linesOf(contactLines(party))}${identifiers.join('')}`
}

function rowOf(document: A4Document, line: A4Line, place: number): string {
  const chips = unitChips(line, document).map((chip) => `<span class="chip">${escapeHtml(chip)}</span>`)
  // These cells must match the heads from columnsOf in number and order. With the place,
  // description and code before them, a delivery note has 3 + 1 = 4 cells and any other type 3 + 3
  // = 6; a column added on one side needs its partner on the other.
  const amounts = [
    formatDocumentQuantity(line.quantity),
    ...(document.doc_type === 'delivery_note'
      ? []
      : [formatDocumentAmount(line.unit_price_excl), formatDocumentAmount(line.line_total_excl)]),
  ]
  // `place` counts from 0, so the first line prints as 1. Without chips the inner div is left out
  // too.
  return `<tr><td>${place + 1}</td><td>${escapeHtml(line.description)}${chips.length ? `<div>${chips.join('')}</div>` : ''}</td><td class="code">${escapeHtml(line.code)}</td>${amounts.map((amount) => `<td class="amount">${amount}</td>`).join('')}</tr>`
}

function linesTable(document: A4Document): string {
  const columns = columnsOf(document)
  const rows = document.lines.map((line, place) => rowOf(document, line, place))
  // Places 0 to 2 are "#", "Description" and "Code"; from 3 on the heads are aligned right, above
  // the figures of rowOf. Without lines the joined rows are an empty string, which counts as
  // false, so the fallback row appears and spans all 4 or 6 columns.
  return `<table class="lines"><thead><tr>${columns
    .map((column, place) => `<th${place > 2 ? ' class="amount"' : ''}>${column}</th>`)
    .join('')}</tr></thead><tbody>${
    rows.join('') || `<tr><td colspan="${columns.length}">No lines</td></tr>`
  }</tbody></table>`
}

function endOf(document: A4Document): string {
  // A delivery note is signed for and not paid, so it returns before the totals and the bank
  // details are looked at.
  if (document.doc_type === 'delivery_note')
    return `<div class="sign">${SIGNED_LINES.map((label) => `<div>${label}</div>`).join('')}</div>`
  // The style sheet makes the last row large and bold by its position, so the total has to stay
  // last in totalLines. Without VAT it is the only row.
  const totals = totalLines(document).map(([label, amount]) => `<tr><td>${label}</td><td>${amount}</td></tr>`)
  // bankLines has already dropped the empty values, so first and last mean what is left. With all
  // five present, the account name and the reference are bold; without a reference, the bold falls
  // on the branch code.
  const bank = bankLines(document).map(([label, value], place, { length }) => {
    const text = escapeHtml(value)
    return `<div><span class="muted">${label}</span> ${place === 0 || place === length - 1 ? `<b>${text}</b>` : text}</div>`
  })
  return `<table class="totals">${totals.join('')}</table>${
    bank.length ? `<div class="box"><h2>Banking details</h2>${bank.join('')}</div>` : ''
  }`
}

/** The document as a page for the printer or for the body of an e-mail. */
export function renderA4DocumentHtml(document: A4Document): string {
  const { title, number, layout, client_reference } = document
  const name = escapeHtml(`${title} ${number}`)
  const logo = layout.logo_url ? `<img src="${escapeHtml(layout.logo_url)}" alt="">` : ''
  const note = layout.header_note ? `<p class="note">${escapeHtml(layout.header_note)}</p>` : ''
  // The line break after the heading shows because .terms is set to pre-line, which also keeps the
  // breaks typed into the terms themselves.
  const terms = layout.terms_text
    ? `<div class="terms"><b>Terms &amp; conditions</b>\n${escapeHtml(layout.terms_text)}</div>`
    : ''
  // The empty top and foot cells repeat on each printed page and hold 15mm and 18mm free. The
  // fixed footer stands 8mm above the edge, which leaves it 10mm of that foot; a taller footer
  // needs a taller .foot. On a screen both spacers vanish and the footer simply follows the table.
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${name}</title><style>${styleOf(accentOf(document))}</style></head><body>
<table class="sheet"><thead><tr><td><div class="top"></div></td></tr></thead><tfoot><tr><td><div class="foot"></div></td></tr></tfoot><tbody><tr><td><header><div>${logo}${partyOf(document.seller, 'seller')}</div><div class="document"><h1>${escapeHtml(title)}</h1><div class="number">${escapeHtml(number)}</div>${document.is_void ? '<b>CANCELLED</b>' : ''}<div><span class="muted">Date</span> ${escapeHtml(formatDocumentDate(document.date))}</div>${
    client_reference ? `<div><span class="muted">Your Ref</span> ${escapeHtml(client_reference)}</div>` : ''
  }</div></header>
<section class="box"><h2>Bill To</h2>${partyOf(document.buyer, 'buyer')}</section>
${note}${linesTable(document)}${endOf(document)}${terms}</td></tr></tbody></table>
<footer><span>${escapeHtml(layout.footer_note)}</span><span>${name}</span></footer></body></html>`
}
