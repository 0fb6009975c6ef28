/**
 * A refusal comes with status 200, `ok` false, an `error` to show and, where the till can act on it, a `code`.
 * Only an unknown device gets status 403 and the words "not trusted", a missing sign-in 401.
 */
export interface Refused {
  ok: false
  error: string
  code?: RefusalCode
}

type RefusalCode =
  /** The request itself is at fault. Sent again it fails again: somebody must look at it. */
  | 'INVALID'
  /** Belongs to another branch or company than the terminal. */
  | 'OTHER_BRANCH'
  /** Another till was faster. The same request will pass in a moment and doesn't count as an attempt. */
  | 'BUSY'
  /** The open order that this sale pays was paid or voided on another till. */
  | 'ORDER_SETTLED'
  /** The table is no longer as the waiter saw it. */
  | 'CHANGED'
  /** Someone who may has to allow it, and the word of a manager counts once. */
  | 'APPROVAL_NEEDED'
  /** The account or wallet is missing, blocked or closed. */
  | 'NOT_ACTIVE'
  | 'OVER_LIMIT'
  | 'INSUFFICIENT_FUNDS'
  /** All of it, or more than is asked for, was refunded before. */
  | 'NOTHING_LEFT'
  /** The voucher is unknown, used up or expired. */
  | 'VOUCHER_SPENT'
  /** The held order is on another till's screen, or was paid there. */
  | 'TAKEN'
  /** The backend has no such held order: it was removed, or has not arrived yet. */
  | 'NOT_HELD'
  /** The terminal is a kiosk, and this is for tills. */
  | 'NOT_FOR_KIOSKS'
  /** The server is older than this action. */
  | 'UNKNOWN_ACTION'
  /** The database's own code for a number that exists already, such as a member's phone number. */
  | '23505'
  /** A wrong PIN, and a PIN pad that is locked after too many of them. */
  | '1003'
  | '1004'
