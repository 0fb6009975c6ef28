/*
 * Builds the printed report of a branch's trading day and sends it to a hidden frame for printing.
 * The closure, the shifts and the branch name are read together, with the device's own copies
 * standing in where the backend gives no shifts or name. From the shifts, those that belong to the
 * day end are chosen, and dayEndReportPage turns the lot into one HTML string. That function reads
 * nothing itself apart from the clock, so it can be tested with made-up days. The page is put
 * together as text, so whatever comes from data has to be escaped on the way in.
 */
import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { type CachedClosure, getDayEndClosureById } from '@/device/history/closureCache'
import { readSessionPart } from '@/device/posSessionCache'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { escapeHtml } from '@/shared/html'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import type { TradingDate } from '@/shared/tradingDay'
import { CASH_TAKEN_OUT, cashTakenOut } from '../cashTakenOut'
import { displayOrDash, formatDateTimeOrDash, formatRand } from '../dayEndText'
import { type LocalShiftClosure, listLocalShiftClosures } from '../terminalShiftClosures'

/** What it reads of a Z-read, which comes from the backend or from this device. */
type ReportedShift = { [Name in ShiftField]?: LocalShiftClosure[Name] | null }
/**
 * Just the fields that the table prints. They are optional and may be null, so that rows of either
 * source fit.
 */
type ShiftField =
  | 'terminal_label'
  | 'terminal_id'
  | 'closed_by_name'
  | 'closed_at'
  | 'opening_float'
  | 'cash_expected'
  | 'cash_counted'
  | 'cash_variance'
  | 'card_counted'
  | 'total_revenue'

/** The A4 report of a day end, printed again from what the branch has, or without a line from this device. */

export interface ReportedDay {
  branchName: string
  tradingDate: TradingDate
  closure: CachedClosure | null
  closedBy: string | null
  shifts: readonly ReportedShift[]
}

interface DayToPrint {
  /**
   * Null for a day that has shifts but no day end; the report then says so.
   */
  closureId: string | null
  branchId: string
  tradingDate: TradingDate
}

export async function reprintDayEndReport({ closureId, branchId, tradingDate }: DayToPrint): Promise<void> {
  // None of the three needs another's result, so they run side by side. Without an id there is no
  // closure to read.
  const [closure, shifts, branchName] = await Promise.all([
    closureId ? getDayEndClosureById(closureId) : null,
    readShiftsOfDay(branchId, tradingDate, closureId),
    readBranchName(branchId),
  ])
  // On paper a day end that could not be read would pass for one that nobody ran.
  if (closureId && !closure)
    throw new Error('This day-end could not be read. Check the connection, then try again.')
  // A day without a day end can still be printed from its shifts, but without either there is
  // nothing to put on paper.
  if (!closure && shifts.length === 0) throw new Error('Nothing to reprint for this day')
  // Waits for the closure, which holds the id of the person.
  const closedBy = await readName(closure?.closed_by)
  printHtmlInHiddenFrame(dayEndReportPage({ branchName, tradingDate, closure, closedBy, shifts }))
}

type StoredShift = Pick<Row<'terminal_shift_closures'>, 'trading_date' | 'day_end_id' | 'closure_status'>

/**
 * The drawers that a day end has banked, which come to its sums, and the tills that were left out of it. What was counted
 * after the close is banked with a later day, though it has this one's date.
 */
export function shiftsOfDayEnd<Shift extends StoredShift>(
  shifts: readonly Shift[],
  tradingDate: TradingDate,
  closureId: string | null,
): Shift[] {
  const isOfDay = (shift: Shift) => shift.trading_date === tradingDate
  // Without the check for null, a day that has no day end would claim the shifts of any date that
  // are not banked yet, since their id is null as well.
  const isBanked = ({ day_end_id }: Shift) => closureId !== null && day_end_id === closureId
  // Day ends of an earlier release have marked none.
  if (!shifts.some(isBanked)) return shifts.filter(isOfDay)
  // Banked shifts count whatever their date. Of the others only the tills skipped while offline
  // remain, and only those of this day, so a shift counted after the close is left out.
  return shifts.filter(
    (shift) => isBanked(shift) || (isOfDay(shift) && shift.closure_status === 'skipped_offline'),
  )
}

/**
 * Reads the day's shifts from the backend. If the device is offline, the read fails or nothing
 * suitable comes back, it takes those kept on this device, and if these fail too, an empty list.
 */
async function readShiftsOfDay(
  branchId: string,
  tradingDate: TradingDate,
  closureId: string | null,
): Promise<ReportedShift[]> {
  // A function and not a finished query, so that selectWithProxyFallback decides whether to run
  // it. With a day end it also asks for shifts of other dates that were banked with it, which a
  // search by date would miss.
  const query = () => {
    const ofBranch = backendClient.from('terminal_shift_closures').select('*').eq('branch_id', branchId)
    const ofDay = closureId
      ? ofBranch.or(`trading_date.eq.${tradingDate},day_end_id.eq.${closureId}`)
      : ofBranch.eq('trading_date', tradingDate)
    return ofDay.order('closed_at')
  }
  const rows = navigator.onLine
    ? await selectWithProxyFallback('terminal_shift_closures', branchId, query, { tradingDate }).catch(
        () => [],
      )
    : []
  // The branch is checked again on the rows themselves, whichever way they came.
  const ofBranch = rows.filter((row) => row.branch_id === branchId)
  const ofDay = shiftsOfDayEnd(ofBranch, tradingDate, closureId)
  return ofDay.length > 0 ? ofDay : listLocalShiftClosures({ branchId, tradingDate }).catch(() => [])
}

async function readBranchName(branchId: string): Promise<string> {
  if (navigator.onLine) {
    const { data } = await backendClient.from('branches').select('name').eq('id', branchId).maybeSingle()
    if (data) return data.name
  }
  // Offline, or without a row, the name comes from the session kept on the device, and failing
  // that the id is printed, so the heading is not left blank.
  return readSessionPart('branch', branchId)?.name ?? branchId
}

/** People are known by their id here; a till without a line knows no more. */
async function readName(personId: string | null | undefined): Promise<string | null> {
  // A missing name is no error: the report prints without it.
  if (!personId || !navigator.onLine) return null
  const { data } = await backendClient.from('profiles').select('full_name').eq('id', personId).maybeSingle()
  return data?.full_name ?? null
}

/**
 * Puts in the dash or fallback first and escapes afterwards, so the result can go straight into
 * the page.
 */
const text = (value: unknown, fallback?: string) => escapeHtml(displayOrDash(value, fallback))
const time = (value: string | null | undefined) => escapeHtml(formatDateTimeOrDash(value))

/** Below it a difference is one of rounding, and above it somebody has to ask. */
const ROUNDING = 0.01
const WORTH_ASKING = 50

/**
 * The sign doesn't matter and a missing variance counts as 0. So -0.004 is ok, -12 is warn, and 50
 * is bad, because the upper limit itself is excluded from warn.
 */
export function varianceTone(variance: number | null | undefined): 'ok' | 'warn' | 'bad' {
  const size = Math.abs(Number(variance ?? 0))
  if (size < ROUNDING) return 'ok'
  return size < WORTH_ASKING ? 'warn' : 'bad'
}

/**
 * Takes its content as HTML, so text from data must be escaped before it gets here.
 */
const label = (tone: string, content: string) => `<span class="label ${tone}">${content}</span>`
const variance = (amount: number | null | undefined) => label(varianceTone(amount), formatRand(amount))

/**
 * Cells that are false are dropped, which lets a caller write a condition in front of a cell.
 * Names and values are inserted as HTML, like the content of a label.
 */
const grid = (cells: ([name: string, value: string] | false)[]) =>
  `<dl>${cells
    .filter((cell) => !!cell)
    .map(([name, value]) => `<div><dt>${name}</dt><dd>${value}</dd></div>`)
    .join('')}</dl>`

const SHIFT_COLUMNS = [
  'Terminal',
  'Closed by',
  'Closed at',
  'Float',
  'Cash Exp.',
  'Cash Ct.',
  'Var.',
  'Card Ct.',
  'Total',
]
/**
 * Place of the Float column, counted from 0. The three before it hold text; from here on the heads
 * are aligned right like the amounts below them.
 */
const FIRST_AMOUNT = 3

const shiftRow = (shift: ReportedShift) => {
  // In the order of SHIFT_COLUMNS from Float on. A column added or moved in one place has to
  // follow in the other, or the amounts stand under the wrong head.
  const amounts = [
    shift.opening_float,
    shift.cash_expected,
    shift.cash_counted,
    shift.cash_variance,
    shift.card_counted,
    shift.total_revenue,
  ]
  // A terminal without a label is known by the first eight characters of its id, and one without
  // either by the dash.
  return `<tr><td>${text(shift.terminal_label ?? shift.terminal_id?.slice(0, 8))}</td><td>${text(
    shift.closed_by_name,
  )}</td><td>${time(shift.closed_at)}</td>${amounts
    .map((amount) => `<td class="amount">${formatRand(amount)}</td>`)
    .join('')}</tr>`
}

function shiftTable(shifts: ReportedDay['shifts']): string {
  if (shifts.length === 0) return '<p class="none">No terminal shift closures captured.</p>'
  const heads = SHIFT_COLUMNS.map(
    (name, place) => `<th${place < FIRST_AMOUNT ? '' : ' class="amount"'}>${name}</th>`,
  )
  return `<table><thead><tr>${heads.join('')}</tr></thead><tbody>${shifts.map(shiftRow).join('')}</tbody></table>`
}

export function dayEndReportPage({
  branchName,
  tradingDate,
  closure,
  closedBy,
  shifts,
}: ReportedDay): string {
  // A closure without a status reads as closed, and only a reopened one is marked as a warning.
  // Without a closure the whole state is a warning.
  const state = closure
    ? `Closed ${time(closure.closed_at)} · Status: ${label(
        closure.status === 'reopened' ? 'warn' : 'ok',
        text(closure.status, 'closed'),
      )}`
    : label('warn', 'Z-reads only — branch day-end NOT run')
  const covered = closure?.covered_dates ?? []
  // Also has to work without a closure, hence the optional reads throughout. Cash taken out and
  // cash of other days appear only when they are not zero, whereas the sum counted by the tills
  // appears even at 0, since there only null means that it is unknown.
  const body = `<h1>Branch Day-End Report</h1>
<p><b>${text(branchName)}</b> · Trading date <b>${text(tradingDate)}</b> · ${state}${
    closure?.is_combined_window ? ` ${label('warn', 'Combined window')}` : ''
  }</p>
<h2>Cash-Up Summary</h2>
${grid([
  ['Opening float', formatRand(closure?.opening_float)],
  ['Transactions', text(closure?.transaction_count, '0')],
  ['Cash sales', formatRand(closure?.cash_sales)],
  ['Card sales', formatRand(closure?.card_sales)],
  cashTakenOut(closure) !== 0 && [CASH_TAKEN_OUT, formatRand(cashTakenOut(closure))],
  ['Cash expected', formatRand(closure?.cash_expected)],
  // The Z-reads below come to this sum, where whoever closed the day has counted anew.
  closure?.tills_counted != null && ['Counted by the tills', formatRand(closure.tills_counted)],
  ['Cash counted', formatRand(closure?.cash_counted)],
  // Else the drawers seem to hold more than the day has sold.
  Boolean(closure?.other_days_cash) && [
    'Of it for sales of another day',
    formatRand(closure?.other_days_cash),
  ],
  ['Cash variance', variance(closure?.variance)],
  ['Card counted', formatRand(closure?.card_counted)],
  ['Card variance', variance(closure?.card_variance)],
  ['Total revenue', formatRand(closure?.total_revenue)],
])}
${covered.length > 1 ? `<h2>Covered Trading Dates</h2><p>${covered.map((date) => text(date)).join(' · ')}</p>` : ''}
<h2>Terminal Z-Reads (${shifts.length})</h2>
${shiftTable(shifts)}
<h2>Notes</h2>
<p class="notes">${escapeHtml(closure?.notes)}</p>
<h2>Audit</h2>
${grid([
  ['Closure ID', text(closure?.id)],
  ['Closed by', text(closedBy)],
  ['Created', time(closure?.created_at)],
  Boolean(closure?.reopened_at) && ['Re-opened', time(closure?.reopened_at)],
  Boolean(closure?.reopen_reason) && ['Reopen reason', text(closure?.reopen_reason)],
  Boolean(closure?.offline_sync_status) && ['Sync status', text(closure?.offline_sync_status)],
])}`
  // A complete document with its styles inside, so the frame needs no stylesheet of the
  // application.
  return `<!doctype html><html lang="en"><head><meta charset="utf-8">
<title>${text(`Branch Day-End — ${tradingDate}`)}</title><style>${STYLE}</style></head><body>${body}
<footer><span>Generated ${time(new Date().toISOString())}</span><span>Tillora · Day-End / Cash-Up Report</span></footer>
</body></html>`
}

/**
 * Declared below the function that uses it, which works because the function runs only after the
 * module has loaded. Browsers tend to leave out backgrounds on paper, so the labels ask for exact
 * colours; pre-wrap keeps the line breaks typed in the notes.
 */
const STYLE = `
@page { size: A4; margin: 18mm 16mm }
body { font: 12px system-ui, sans-serif; color: #111; margin: 0 }
h1 { font-size: 20px; margin: 0 0 4px }
h2 { font-size: 14px; margin: 18px 0 6px; padding-bottom: 3px; border-bottom: 1px solid #999 }
table { width: 100%; border-collapse: collapse }
th { background: #eee; text-align: left }
th, td { padding: 4px 6px; border-bottom: 1px solid #ddd }
.amount { text-align: right; font-variant-numeric: tabular-nums; white-space: nowrap }
dl { display: grid; grid-template-columns: 1fr 1fr; gap: 0 24px; margin: 0 }
dl > div { display: flex; justify-content: space-between; gap: 12px; padding: 4px 0; border-bottom: 1px dotted #aaa }
dd { margin: 0; text-align: right; font-variant-numeric: tabular-nums }
.label { padding: 1px 6px; border-radius: 3px; print-color-adjust: exact; -webkit-print-color-adjust: exact }
.ok { background: #dcfce7; color: #14532d }
.warn { background: #fef3c7; color: #78350f }
.bad { background: #fee2e2; color: #7f1d1d }
.notes { white-space: pre-wrap; border: 1px solid #ccc; padding: 8px; min-height: 2em }
.none { color: #666; font-style: italic }
footer { display: flex; justify-content: space-between; margin-top: 24px; color: #666; font-size: 10px }
`
