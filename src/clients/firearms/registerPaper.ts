/*
 * Builds the printable HTML of two papers: a certified month of one register, and a weekly return
 * over the registers its form covers. Both read the dealer and the entries side by side, turn the
 * entries into pages of tables with pagesHtml and rowHtml, and let paper wrap them in a head and
 * signature lines. The month keeps corrected rows, struck through, whereas the return leaves them
 * out and counts what remains. Each returns a complete document as a string; printing it is up to
 * the caller.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { escapeHtml } from '@/shared/html'
import { day, monthName } from '@/shared/officeText'
import {
  type CertificationPack,
  partyOf,
  REGISTER_TYPES,
  type RegisterEntry,
  type RegisterType,
  subjectOf,
} from './registers'

/** A page of a register has as many rows. */
const REGISTER_PAGE_SIZE = 25

/**
 * Sections that follow each other directly start a new sheet. The first one stays under the head
 * of the paper, and so does one that comes after a register's heading.
 */
const STYLE = `
@page { size: A4 landscape; margin: 12mm }
body { margin: 0; font: 9pt sans-serif }
h1 { margin: 0 0 1mm; font-size: 15pt }
h2 { margin: 4mm 0 1mm; font-size: 10pt }
p { margin: 0 0 1mm }
table { width: 100%; border-collapse: collapse }
section + section { break-before: page }
tr { break-inside: avoid }
th, td { padding: 1mm 1.5mm; border: 1px solid #999; text-align: left; vertical-align: top }
.corrected { color: #555; text-decoration: line-through }
.hash { font-family: monospace; overflow-wrap: anywhere }
.signed { display: grid; grid-template-columns: repeat(3, 1fr); gap: 8mm; margin-top: 14mm; break-inside: avoid }
.signed div { padding-top: 1mm; border-top: 1px solid #222 }
`

/**
 * In the order of the cells in rowHtml. A change in the number of columns also has to reach the
 * colspan of the note there, which is one less.
 */
const HEADS = [
  'Seq',
  'Date',
  'Dr/Cr',
  'Subject',
  'Serial numbers',
  'Counterparty',
  'ID / registration',
  'Recorded by',
]

/** The dealer at the head of the paper. */
async function readDealer(branchId: string) {
  // The branch must exist, or single() makes the read fail. Settings may be missing.
  const [{ data: branch }, { data: settings }] = await Promise.all([
    backendClient
      .from('branches')
      .select('name, address, company:customers(name)')
      .eq('id', branchId)
      .single()
      .throwOnError(),
    backendClient
      .from('fc_dealer_settings')
      .select('dealer_licence_no, licensed_premises_address, dfo_office_name')
      .eq('branch_id', branchId)
      .maybeSingle()
      .throwOnError(),
  ])
  // Spreading null settings adds nothing, so the licence fields are then undefined and the papers
  // show dashes or the branch's own address.
  return { ...branch, ...settings }
}

type Dealer = Awaited<ReturnType<typeof readDealer>>

/**
 * Both dates are included. The fixed order matters because the rows are fetched range by range:
 * without it a row could come twice or not at all. It also puts the rows in sequence for the page
 * headings.
 */
const readEntries = (branchId: string, types: readonly string[], from: string, to: string) =>
  readAllPages((first, last) =>
    backendClient
      .from('fc_register_entries')
      .select()
      .eq('branch_id', branchId)
      .in('register_type', types)
      .gte('entry_date', from)
      .lte('entry_date', to)
      .order('register_type')
      .order('entry_seq')
      .range(first, last),
  )

/**
 * Gives one table row, and a second one below it if there is anything to note. With a correction
 * the cells are struck through, but the note that names the correcting row stays plain.
 */
function rowHtml(entry: RegisterEntry, correction?: RegisterEntry): string {
  const notes = [
    entry.happened_on && `Of ${day(entry.happened_on)}`,
    entry.correction_reason && `Correction: ${entry.correction_reason}`,
    correction && `Corrected by seq ${correction.entry_seq}`,
  ].filter(Boolean)
  // Each text is escaped here, since the result goes into the page as markup. A direction that is
  // neither debit nor credit leaves its cell empty.
  const cells = [
    entry.entry_seq,
    entry.entry_date,
    entry.direction === 'debit' ? 'DR' : entry.direction === 'credit' ? 'CR' : '',
    [subjectOf(entry), entry.calibre].filter(Boolean).join(', '),
    entry.serial_numbers?.join(', '),
    partyOf(entry),
    entry.party_id_number || entry.party_registration_no,
    entry.recorded_by_name,
  ].map((text) => `<td${correction ? ' class="corrected"' : ''}>${escapeHtml(text)}</td>`)
  const note =
    notes.length > 0 ? `<tr><td></td><td colspan="7">${escapeHtml(notes.join('. '))}</td></tr>` : ''
  return `<tr>${cells.join('')}</tr>${note}`
}

function pagesHtml(entries: readonly RegisterEntry[]): string {
  // From the id of a corrected row to the row that corrects it, among the given entries. Rows that
  // correct nothing share one key without an id, which no lookup by entry.id asks for.
  const correctionOf = new Map(entries.map((entry) => [entry.supersedes_entry_id, entry]))
  // 26 entries make two pages, the second with one row. No entries make no pages and an empty
  // text, so every slice below has a first and a last row.
  const pages = Math.ceil(entries.length / REGISTER_PAGE_SIZE)
  return Array.from({ length: pages }, (_, page) => {
    const rows = entries.slice(page * REGISTER_PAGE_SIZE, (page + 1) * REGISTER_PAGE_SIZE)
    // Pages are counted within this print, whereas the row numbers are those of the register.
    return `<section><h2>Page ${page + 1} of ${pages} · Rows ${rows[0]!.entry_seq}–${rows.at(-1)!.entry_seq}</h2>
<table><thead><tr>${HEADS.map((head) => `<th>${head}</th>`).join('')}</tr></thead>
<tbody>${rows.map((entry) => rowHtml(entry, correctionOf.get(entry.id))).join('')}</tbody></table></section>`
  }).join('')
}

/**
 * The title, facts and captions are escaped here. The body is put in as it is, so a caller has to
 * escape whatever goes into it.
 */
function paper(
  title: string,
  dealer: Dealer,
  facts: readonly string[],
  body: string,
  signed: readonly string[],
) {
  const head = [
    [dealer.company?.name, dealer.name].filter(Boolean).join(' · '),
    dealer.licensed_premises_address || dealer.address,
    `Dealer licence: ${dealer.dealer_licence_no || '—'}`,
    ...facts,
  ]
  return `<!doctype html><html lang="en-ZA"><head><meta charset="utf-8"><title>${escapeHtml(title)}</title>
<style>${STYLE}</style></head><body><h1>${escapeHtml(title)}</h1>
${head.map((line) => `<p>${escapeHtml(line)}</p>`).join('')}${body}
<div class="signed">${signed.map((caption) => `<div>${escapeHtml(caption)}</div>`).join('')}</div></body></html>`
}

/** A certified month for the officer's signature. It ends with the last row's number and hash: they prove all before it. */
export async function packPaper(pack: CertificationPack): Promise<string> {
  // The type must be one of REGISTER_TYPES, as its label and regulation make up the title.
  const type = REGISTER_TYPES.find(({ value }) => value === pack.register_type)!
  const [dealer, entries] = await Promise.all([
    readDealer(pack.branch_id),
    readEntries(pack.branch_id, [pack.register_type], pack.period_start, pack.period_end),
  ])
  // Number and hash are taken from the pack itself, not from the entries that were just read.
  const proof = `<h2>Last row: ${pack.last_entry_seq}</h2><p class="hash">${escapeHtml(pack.last_row_hash)}</p>`
  return paper(
    `${type.label} (${type.regulation}), ${monthName(pack.period_start)}`,
    dealer,
    [`Designated Firearms Officer: ${dealer.dfo_office_name || '—'}`],
    pagesHtml(entries) + proof,
    ['Dealer (name and signature)', 'DFO (name and signature)', 'Date stamp'],
  )
}

/** The registers that a weekly return is about. */
export const RETURNED: Record<string, readonly RegisterType[]> = {
  saps_350a: ['stock_firearms', 'safe_custody', 'parts'],
  saps_350b: ['stock_ammunition'],
}

/**
 * Just the columns that the paper needs, so that a row fresh from generateCfrReturn can be printed
 * directly.
 */
export interface PrintedReturn {
  branch_id: string
  return_type: string | null
  period_start: string | null
  period_end: string | null
  is_nil: boolean | null
}

export async function returnPaper(made: PrintedReturn): Promise<string> {
  const type = made.return_type ?? ''
  const [from = '', to = ''] = [made.period_start ?? '', made.period_end ?? '']
  // A nil return reads no entries and says so in its heading, also if the registers have rows for
  // that week.
  const [dealer, read] = await Promise.all([
    readDealer(made.branch_id),
    made.is_nil ? [] : readEntries(made.branch_id, RETURNED[type] ?? [], from, to),
  ])
  // What was corrected within the week doesn't count beside its correction.
  const corrected = new Set(read.map(({ supersedes_entry_id }) => supersedes_entry_id))
  // With 26 rows of which the last corrects the 25th, 25 are left and counted. A correction still
  // counts when the row it corrects lies outside the week.
  const entries = read.filter(({ id }) => !corrected.has(id))
  const registers = (RETURNED[type] ?? []).map((register) => {
    // Each register is paged by itself, so its page numbers start again at 1. One without rows is
    // left out together with its heading.
    const rows = entries.filter(({ register_type }) => register_type === register)
    const { label } = REGISTER_TYPES.find(({ value }) => value === register)!
    return rows.length > 0 ? `<h2>${escapeHtml(label)}</h2>${pagesHtml(rows)}` : ''
  })
  return paper(
    type === 'saps_350b' ? 'SAPS 350(b) — ammunition' : 'SAPS 350(a) — firearms',
    dealer,
    [`Week: ${day(from)} to ${day(to)}`, made.is_nil ? 'Nil return' : `Entries: ${entries.length}`],
    registers.join(''),
    ['Dealer (name and signature)', 'Received by', 'Date stamp'],
  )
}
