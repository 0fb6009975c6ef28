import { backendClient } from '@/core/backendClient'
import { escapeHtml } from '@/shared/html'
import { day, money } from '@/shared/officeText'

interface Party {
  name: string | null
  phone: string | null
  email: string | null
}

/** As the backend makes it. */
export interface AccountStatement {
  account_number: string
  member: Party
  issuer: Party
  opening: number
  charges: number
  payments: number
  closing: number
  lines: {
    id: string
    created_at: string
    description: string | null
    reference: string | null
    amount: number
    balance: number
  }[]
}

export interface StatementPeriod {
  accountId: string
  /** Empty from the account's first movement on. */
  from: string
  /** Empty up to today. */
  to: string
}

export const statementQuery = ({ accountId, from, to }: StatementPeriod) => ({
  queryKey: ['patron_account_transactions', 'statement', accountId, from, to],
  async queryFn() {
    const { data } = await backendClient
      .rpc('house_account_statement', {
        _account_id: accountId,
        _from: from || undefined,
        _to: to || undefined,
      })
      .throwOnError()
    return data as unknown as AccountStatement
  },
})

export const STATEMENT_COLUMNS = ['Date', 'Description', 'Reference', 'Debit', 'Credit', 'Balance']

/** The amounts begin after date, description and reference. */
export const isAmount = (column: number) => column > 2

/** Screen and paper say the same. */
export const statementRows = ({ lines }: AccountStatement): { id: string; cells: string[] }[] =>
  lines.map(({ id, created_at, description, reference, amount, balance }) => ({
    id,
    cells: [
      day(created_at),
      description ?? '',
      reference || '—',
      amount > 0 ? money(amount) : '',
      amount < 0 ? money(-amount) : '',
      money(balance),
    ],
  }))

export const statementSums = ({ lines, charges, payments }: AccountStatement): [string, string][] =>
  lines.length === 0
    ? []
    : [
        ['Total Charges', money(charges)],
        ['Total Payments', money(payments)],
        ['Net Movement', money(charges - payments)],
      ]

export const periodText = ({ from, to }: Pick<StatementPeriod, 'from' | 'to'>, today: string) =>
  from ? `${day(from)} to ${day(to || today)}` : `Up to ${day(to || today)}`

const STYLE = `
@page { size: A4; margin: 12mm }
body { margin: 0; font: 13px Arial, sans-serif; color: #0f172a }
header { display: flex; justify-content: space-between; margin-bottom: 8mm }
h1 { margin: 0 0 1mm; font-size: 18px }
p { margin: 0 0 1mm }
table { width: 100%; border-collapse: collapse; margin: 4mm 0 }
th, td { padding: 4px 8px; border-bottom: 1px solid #e2e8f0; text-align: left }
.amount { text-align: right }
.amount, td:first-child { white-space: nowrap }
thead { display: table-header-group }
tr { break-inside: avoid }`

const row = (cells: readonly string[], tag = 'td') =>
  `<tr>${cells
    .map((text, column) => `<${tag}${isAmount(column) ? ' class="amount"' : ''}>${escapeHtml(text)}</${tag}>`)
    .join('')}</tr>`

const party = ({ name, phone, email }: Party, title: string) =>
  `<div><${title}>${escapeHtml(name)}</${title}>${[phone, email]
    .filter(Boolean)
    .map((line) => `<p>${escapeHtml(line)}</p>`)
    .join('')}</div>`

export function statementPaper(statement: AccountStatement, period: string): string {
  const { account_number, issuer, member, opening, closing } = statement
  const title = escapeHtml(`Account Statement — ${account_number}`)
  return `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title><style>${STYLE}</style></head>
<body><header>${party(issuer, 'h1')}<div class="amount"><h1>${title}</h1><p>${escapeHtml(period)}</p></div></header>
${party(member, 'b')}
<table><thead>${row(STATEMENT_COLUMNS, 'th')}</thead>
${row(['', 'Opening Balance', '', '', '', money(opening)])}
${statementRows(statement)
  .map(({ cells }) => row(cells))
  .join('\n')}
${row(['', 'Closing Balance', '', '', '', money(closing)], 'th')}</table>
${statementSums(statement)
  .map(([label, amount]) => `<p>${label}: <b>${escapeHtml(amount)}</b></p>`)
  .join('')}</body></html>`
}
