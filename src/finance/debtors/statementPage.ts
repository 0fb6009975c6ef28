/*
 * Turns a statement into HTML, as a fragment for e-mail or as a full document for paper. Both have
 * the same body, because `statementPaper` wraps what `statementHtml` returns. Wording, amounts and
 * running balances come from the text helpers; here they only get their layout and escaping.
 */
import { escapeHtml } from '../../shared/html'
import { formatMoney } from '../../shared/money'
import {
  addressLines,
  closingNote,
  STATEMENT_COLUMNS,
  type Statement,
  statementDay,
  statementLines,
  statementReference,
  statementSummary,
} from './statementText'

/**
 * Repeated in the style of each cell, since the fragment has no stylesheet to lean on.
 */
const CELL = 'padding:4px 8px;border-bottom:1px solid #e2e8f0'
/** The amounts begin after date, type and reference. */
const alignOf = (column: number) => (column < 3 ? 'left' : 'right')

/**
 * Escapes its cells, so callers must pass plain text; markup would show up as characters.
 * Alignment follows the position: the reference, at 2, stands left and the debit, at 3, right.
 */
const row = (cells: readonly string[], tag = 'td') =>
  `<tr>${cells
    .map(
      (text, column) => `<${tag} style="${CELL};text-align:${alignOf(column)}">${escapeHtml(text)}</${tag}>`,
    )
    .join('')}</tr>`

/** For paper and e-mail. Programs for e-mails know no stylesheets, so each part has its look with it. */
export function statementHtml(statement: Statement): string {
  const { id, issuer, client, statement_date, opening_balance, closing_balance } = statement
  const day = statementDay(statement_date)
  const contact = [issuer?.phone, issuer?.email].filter(Boolean).join(' · ')
  const lines = statementLines(statement)
  // Address lines are escaped before their line breaks become `<br>`; the other way round, the
  // tags themselves would be escaped. The opening and closing rows show the stored balances, not
  // sums made here. A statement without lines gets a row that says so between them.
  return [
    '<div style="font-family:Arial,sans-serif;font-size:13px;color:#0f172a">',
    '<table style="width:100%"><tr>',
    `<td style="vertical-align:top"><b style="font-size:18px;text-transform:uppercase">${escapeHtml(issuer?.name ?? 'Company')}</b><br>${escapeHtml(contact)}</td>`,
    `<td style="vertical-align:top;text-align:right"><b style="font-size:18px">STATEMENT</b><br>Date: ${day}<br>Ref: ${statementReference(id)}</td>`,
    '</tr><tr>',
    `<td style="padding-top:16px;vertical-align:top">To<br><b>${escapeHtml(client?.name)}</b><br>${addressLines(
      statement,
    )
      .map((line) => escapeHtml(line).replaceAll('\n', '<br>'))
      .join('<br>')}</td>`,
    `<td style="padding-top:16px;vertical-align:top;text-align:right">Account summary<br>${statementSummary(
      statement,
    )
      .map(([label, amount]) => `${label}: <b>${escapeHtml(amount)}</b>`)
      .join('<br>')}</td>`,
    '</tr></table>',
    '<table style="width:100%;margin:16px 0;border-collapse:collapse">',
    `<thead>${row(STATEMENT_COLUMNS, 'th')}</thead>`,
    row([day, 'Opening balance', '', '', '', formatMoney(opening_balance)]),
    ...lines.map(({ date, type, reference, debit, credit, balance }) =>
      row([date, type, reference, debit, credit, balance]),
    ),
    ...(lines.length === 0 ? [row(['', 'No transactions in this period.', '', '', '', ''])] : []),
    row(['', 'Balance due', '', '', '', formatMoney(closing_balance)], 'th'),
    '</table>',
    `<p>${escapeHtml(closingNote(statement))}</p>`,
    '</div>',
  ].join('\n')
}

/**
 * Page size, margins and unbroken rows need a stylesheet, so they are set here and not in the
 * fragment, which prints well without them.
 */
export const statementPaper = (statement: Statement): string =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>Statement ${statementReference(statement.id)}</title>
<style>@page { size: A4; margin: 12mm } body { margin: 0 } tr { break-inside: avoid }</style></head>
<body>${statementHtml(statement)}</body></html>`
