/*
 * Turns whatever was thrown into words for a cashier: a title, a hint and, where there is one, a
 * code for support. The text of the error is taken first, then a number is looked for in its
 * fields and in that text. A number in the table decides the wording, otherwise the first matching
 * rule does, and failing both the text itself becomes the title. The toast then folds hint and
 * code into one line. Nothing is kept between calls.
 */
import { jsonOf } from './jsonOf'

/**
 * The wording that numbered errors and rules have in common, so either can be the source of a
 * result.
 */
interface FriendlyText {
  title: string
  hint?: string
}

/**
 * Errors with a number that support can look up. The first digit gives the family: 1 sign-in, 2 permissions and
 * branch, 3 catalogue and stock, 4 trading day, 5 payments, 6 printer and drawer, 7 connection, 9 anything else.
 */
export const FRIENDLY_ERROR_CODES: Record<string, FriendlyText> = {
  '1001': { title: 'Your session expired', hint: 'Sign in again to continue.' },
  '1002': { title: 'Wrong email or password' },
  '1003': {
    title: 'PIN is incorrect',
    hint: 'After 5 wrong attempts the account is locked for 15 minutes.',
  },
  '1004': {
    title: 'Account temporarily locked',
    hint: 'Wait 15 minutes or ask an admin to reset the lock.',
  },
  '1005': { title: 'Email not verified', hint: 'Check your inbox for the verification link.' },
  '2001': {
    title: 'You do not have permission for this action',
    hint: 'Ask a manager to grant access, or switch to the correct branch.',
  },
  '2002': { title: 'Manager override required', hint: 'A manager must enter their PIN to authorise this.' },
  '2003': { title: 'Wrong branch context', hint: 'Switch to the branch that owns this record.' },
  '3001': {
    title: 'Product not found at this branch',
    hint: 'Assign the product to this branch on the Products page.',
  },
  '3002': {
    title: 'Not enough stock on hand',
    hint: 'Adjust the quantity or run a stock transfer first.',
  },
  '3003': {
    title: 'Duplicate SKU or barcode',
    hint: 'Use a different code — this one is already taken.',
  },
  '3004': {
    title: 'Recipe is locked by franchise',
    hint: 'Request a recipe override from head office.',
  },
  '4001': {
    title: 'Previous trading day still open',
    hint: 'Run cash-up and day-end before starting a new sale.',
  },
  '4002': {
    title: 'Terminal locked after day-end',
    hint: 'Start the next trading day to unlock the till.',
  },
  '4031': { title: 'Cash-up is required first', hint: 'Count the till and complete cash-up to continue.' },
  '4032': {
    title: 'Stock count required before cash-up',
    hint: 'Complete the stock count for this branch, then return to cash-up.',
  },
  '4033': { title: 'Float not declared', hint: 'Declare the opening float for this terminal first.' },
  '4034': {
    title: 'Cash variance over tolerance',
    hint: 'Recount the till — variance exceeds the 0.01 ZAR tolerance.',
  },
  '4041': {
    title: 'Refund exceeds original sale',
    hint: 'Reduce the refund amount or split it across lines.',
  },
  '4042': {
    title: 'Void requires manager override',
    hint: 'Ask a manager to enter their PIN to void this line.',
  },
  '5001': { title: 'Payment gateway declined', hint: 'Try a different card or payment method.' },
  '5002': {
    title: 'Payment timed out',
    hint: 'Check the terminal — do not retry until you confirm the first attempt failed.',
  },
  '5003': {
    title: 'Subscription payment failed',
    hint: 'Update billing details in Settings → Billing.',
  },
  '6001': { title: 'Printer not responding', hint: 'Check power and USB/network connection, then retry.' },
  '6002': { title: 'No paper in printer', hint: 'Replace the till roll and reprint.' },
  '6003': { title: 'Cash drawer did not open', hint: 'Check the cable from the printer to the drawer.' },
  '7001': {
    title: 'Connection lost',
    hint: 'Working in offline mode — sales will sync when you reconnect.',
  },
  '7002': { title: 'Server is slow to respond', hint: 'Try again in a few seconds.' },
  '7003': {
    title: 'Offline queue full',
    hint: 'Reconnect to the internet to drain the queue before continuing.',
  },
  '9001': {
    title: 'Something went wrong',
    hint: 'Try again. If it persists, contact support with the code shown.',
  },
}

/** For messages without a known number. The first rule that matches counts, so their order matters. */
const FRIENDLY_ERROR_RULES: (FriendlyText & { match: RegExp })[] = [
  {
    match: /failed to fetch|network ?error|networkerror/i,
    title: 'Connection lost',
    hint: 'Check your internet connection and retry. Recent changes are saved locally.',
  },
  {
    match: /timeout|timed out/i,
    title: 'Server is slow to respond',
    hint: 'Try again in a few seconds. If it persists, contact support.',
  },
  {
    match: /jwt expired|token.*expired/i,
    title: 'Your session expired',
    hint: 'Sign in again to continue.',
  },
  {
    match: /row[- ]level security|rls|new row violates/i,
    title: 'You do not have permission for this action',
    hint: 'Ask a manager to grant you access, or switch to the correct branch.',
  },
  {
    match: /not authorized|unauthorized|permission denied/i,
    title: 'Permission denied',
    hint: 'This action requires a manager override.',
  },
  { match: /invalid login credentials/i, title: 'Wrong email or password' },
  {
    match: /pin.*invalid|invalid.*pin/i,
    title: 'PIN is incorrect',
    hint: 'Check the digits and try again. After 5 wrong attempts the account is locked.',
  },
  {
    match: /duplicate key|unique constraint|already exists/i,
    title: 'This record already exists',
    hint: 'Use a different code, SKU or barcode.',
  },
  {
    match: /foreign key|violates foreign key/i,
    title: 'Cannot delete — this record is in use',
    hint: 'Remove the linked transactions first, or archive instead of deleting.',
  },
  {
    match: /check constraint|invalid input/i,
    title: 'A field has an invalid value',
    hint: 'Review the highlighted fields and correct them.',
  },
  {
    match: /P0SKU/i,
    title: 'Duplicate SKU',
    hint: 'A product with this SKU already exists at this customer.',
  },
  {
    match: /insufficient stock|negative stock/i,
    title: 'Not enough stock on hand',
    hint: 'Adjust the quantity or perform a stock transfer first.',
  },
  {
    match: /day.?end.*not.*closed|trading.*day.*open/i,
    title: 'Previous trading day still open',
    hint: 'Run cash-up and day-end before starting a new sale.',
  },
  {
    match: /cash.?up|cash up.*required/i,
    title: 'Cash-up is required first',
    hint: 'Count the till and complete cash-up to continue.',
  },
  {
    match: /no.*products|product.*not.*found/i,
    title: 'No products found for this branch',
    hint: 'Assign products to this branch on the Products page.',
  },
]

/**
 * The wording together with what it was derived from.
 */
export interface FriendlyError extends FriendlyText {
  /**
   * The error's own text, trimmed. Empty if there was none.
   */
  raw: string
  /**
   * Also set when the table doesn't know the number; the wording then comes from a rule or from
   * `raw`.
   */
  code?: string
}

/**
 * Makes fields of an unknown value readable without a crash: null and plain values such as strings
 * and numbers give null, which the callers pass over with `?.`.
 */
const asRecord = (value: unknown): Record<string, unknown> | null =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : null

/**
 * A number in a field of the error beats any in its text. With `{ code: 4031 }` the message isn't
 * even searched, while "Sale 2024 failed, error code: 4031" gives 4031 by way of the word before
 * it.
 */
export function extractErrorCode(error: unknown, message: string): string | undefined {
  const record = asRecord(error)
  // Only null and undefined lead on to the next name, so an empty `code` hides an `error_code`
  // beside it. `String` lets numbers and digits in text pass the same test.
  const given = String(record?.code ?? record?.error_code ?? record?.errorCode ?? '')
  // Other kinds of code, such as the database's five-digit `23505`, fall through to the search of
  // the message. Three digits count only here: the text is searched for four, so that small
  // amounts in it aren't taken for codes.
  if (/^\d{3,4}$/.test(given)) return given
  // A number that is called a code wins over a year or an amount that stands before it.
  const named = /(?:error|err|code|err_)[\s_:#=[]*(\d{4})\b/i.exec(message)
  // The named form also finds `ERR_4031`, which the plain search would miss, because an underscore
  // is part of a word and leaves no boundary before the digits. Longer numbers match neither:
  // 12345 gives nothing.
  return named?.[1] ?? /\b\d{4}\b/.exec(message)?.[0]
}

export function resolveFriendlyError(error: unknown): FriendlyError {
  const raw = messageOf(error).trim()
  // Null, undefined and blank messages end here, before a code is looked for.
  if (!raw) return { title: 'Something went wrong', raw }
  const code = extractErrorCode(error, raw)
  // The number comes first because it says more than the words around it. "Error 5002: request
  // timed out" becomes "Payment timed out", with its warning not to retry; the rule for timeouts
  // would have advised trying again. The patterns must stay without the `g` flag: they are shared
  // by all calls, and `test` would then go on from where the last match ended.
  const known =
    (code && FRIENDLY_ERROR_CODES[code]) || FRIENDLY_ERROR_RULES.find(({ match }) => match.test(raw))
  // An error that neither table nor rule knows shows its own text and has no hint.
  return { title: known?.title ?? raw, hint: known?.hint, raw, code }
}

/**
 * Strings are taken as they are, objects by their `message`, and anything else by what `jsonOf`
 * makes of it. An empty message stays empty and leads to the general title.
 */
function messageOf(error: unknown): string {
  if (error == null) return ''
  const message = typeof error === 'string' ? error : asRecord(error)?.message
  // `String` is for messages that aren't text: the caller trims the result, which would fail on a
  // number.
  return String(message ?? jsonOf(error))
}

/** The two lines of an error toast: what happened, and what to do about it. */
export function toFriendlyError(error: unknown): { message: string; description?: string } {
  const { title, hint, code } = resolveFriendlyError(error)
  if (!code) return { message: title, description: hint }
  // Code 4031 gives "Count the till and complete cash-up to continue. (Code 4031)". Code 1002 has
  // no hint and gives just "Code 1002".
  return { message: title, description: hint ? `${hint} (Code ${code})` : `Code ${code}` }
}
