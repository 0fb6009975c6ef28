/**
 * Gives the title and hint for errors that carry a number, and the shape that `causes.ts` uses for
 * its own words too. `wordsFor` looks here before it tries the patterns for the error's text, so
 * an entry here wins over them; a number that isn't listed falls through to those patterns. Keys
 * are text, as the number is turned into a string before the lookup. One found inside a message
 * must have four digits, while a `code` field may have three. The number is shown after the hint,
 * as in "(Code 4001)", or alone as "Code 1002" where there is no hint.
 */
export interface FailureWords {
  /** What happened. */
  title: string
  /** What to do about it. */
  hint?: string
}

/**
 * Errors with a number that support can look up. The first digit gives the family: 1 sign-in, 2 permissions and
 * branch, 3 catalogue and stock, 4 trading day, 5 payments, 6 printer and drawer, 7 connection, 9 anything else.
 */
export const FRIENDLY_ERROR_CODES: Record<string, FailureWords> = {
  '1001': { title: 'Your session expired', hint: 'Sign in again to continue.' },
  '1002': { title: 'Wrong email or password' },
  '1003': {
    title: 'PIN is incorrect',
    hint: 'After 5 wrong attempts you have to wait before the next one.',
  },
  '1004': {
    title: 'Account temporarily locked',
    hint: 'Wait a few minutes, then try again.',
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
    hint: 'Update your card under My Subscription.',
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
