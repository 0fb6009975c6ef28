/*
 * Turns the state of a queued item into words for the person at the till: why it waits, what to
 * do, what a discard would lose and how old it is. `explainItem` goes from the particular to the
 * general: flags of the item first, then known error texts, then the broad cause of the error,
 * then a general answer. The functions only read the item they are given, so they can be called
 * while drawing.
 */
import { NOBODY_SIGNED_IN } from '@/device/queue/uploadErrors'
import { type Cause, causeOf } from '@/shared/failures/failures'
import type { PendingItemView } from '../queue/queueRepair'

/*
 * What stands behind the words of servers and databases. Whoever reads this stands at a till with a customer before
 * him, and has to decide whether to do anything at all.
 */

export interface Explanation {
  why: string
  what: string
}

const BY_ITSELF = 'It is safe here and is sent by itself.'

/**
 * The first pattern that matches wins, and this list is asked before `BY_CAUSE`, so a narrow
 * reason beats a broad one. "Over credit limit (R30.00)" matches the second entry. The patterns
 * depend on the wording of the errors: if that changes, the item falls through to a vaguer
 * explanation.
 */
const REASONS: [RegExp, Explanation][] = [
  [
    NOBODY_SIGNED_IN,
    { why: 'Nobody has signed in at this till since.', what: 'Sign in with a staff PIN, then press Repair.' },
  ],
  [
    /over credit limit/i,
    {
      why: 'The account is over its limit, and the goods are gone.',
      what: 'Ask your manager to raise the limit or to take a payment. It is then charged by itself.',
    },
  ],
  [
    /already redeemed|left on this voucher|voucher has expired/i,
    {
      why: 'This voucher was taken without a connection, and had been used elsewhere before.',
      what: 'Its amount was never paid. Show it to your manager, then discard it.',
    },
  ],
  [
    /already (recorded|closed)/i,
    {
      why: 'Somebody else has closed this day.',
      what: 'Show it to your manager before you discard it: these counts exist only here.',
    },
  ],
]

const DEVICE_REFUSED: Explanation = {
  why: 'The server does not accept this device.',
  what: 'Sign the terminal out and in again, then press Repair. If it stays, a manager can sign in to the back office on this device, and it is sent in their name.',
}
const NO_ANSWER: Explanation = { why: 'The server did not answer.', what: BY_ITSELF }

/**
 * Partial on purpose: a cause without an entry gives undefined, and `explainItem` goes on to its
 * general answers.
 */
const BY_CAUSE: Partial<Record<Cause, Explanation>> = {
  line: NO_ANSWER,
  server: NO_ANSWER,
  session: DEVICE_REFUSED,
  rights: DEVICE_REFUSED,
  device: DEVICE_REFUSED,
}

/** Why an operation waits, and what to do about it. */
export function explainItem(item: PendingItemView, isOnline: boolean): Explanation {
  const { kind, status, lastError, isDiscarded, waitsForManager } = item
  // Asked before the error, so an old error text can't hide that a PIN is what this item needs.
  if (waitsForManager) {
    return {
      why: 'A manager has to allow this day-end. Its counts are safe here.',
      what: 'Press Repair, and let them enter their PIN.',
    }
  }
  // Only without an error. A discarded sale whose sending failed goes on to the reasons below, as
  // there is then something to tell about it.
  if (isDiscarded && !lastError) {
    return { why: 'Discarded.', what: 'It goes up as voided, and its cash stays in the count of the drawer.' }
  }
  if (!lastError) {
    // The connection matters only here. Once there is an error, that error is explained, whether
    // the terminal is online or not.
    return isOnline
      ? { why: 'Not sent yet.', what: BY_ITSELF }
      : { why: 'There is no connection.', what: BY_ITSELF }
  }
  const known = REASONS.find(([pattern]) => pattern.test(lastError))?.[1] ?? BY_CAUSE[causeOf(lastError)]
  if (known) return known
  // Reached only when neither the text nor the cause is known. Such a sale needs a press on
  // Repair, whereas the answer below promises another try by itself.
  if (kind === 'sale' && status === 'needs_review') {
    return {
      why: "The server can't take it as it is.",
      what: 'Press Repair. If it stays, read the red line to support. Keep it until they have helped.',
    }
  }
  return {
    why: 'The server refused it.',
    what: 'It is tried again by itself. If it stays, read the red line to support.',
  }
}

/**
 * Typed over all kinds but the sale, so a new kind doesn't compile until its loss is described
 * here.
 */
const LOSSES: Record<Exclude<PendingItemView['kind'], 'sale'>, string> = {
  account_charge: 'The account is not charged for goods that the customer has.',
  cash_session_open: 'The shift and its opening float are lost. Sales that were made in it are kept.',
  drawer_payout: 'The cash that was taken out will be missing when the drawer is counted.',
  cash_reconciliation: 'The count of the drawer is lost, and has to be done again.',
  day_end_closure: 'The day end and its counts are lost, and the day has to be closed again.',
  held_order: 'The order is gone, with everything on it.',
  voucher: 'Nothing here will show any more that this part of a sale was never paid.',
  new_member: 'The member has to join again. What was sold to them is kept, without their points.',
}

/** What is lost with an operation that the server doesn't have. */
export function lossOf({ kind, amount }: PendingItemView): string {
  if (kind !== 'sale') return LOSSES[kind]
  // Compared with undefined because an amount of 0 is still an amount, and reads "R0.00".
  const sale = amount === undefined ? 'The sale' : `The sale of R${amount.toFixed(2)}`
  return `${sale} goes into the books as voided: it is missing from the takings, and its goods are back in stock. What the customer has paid is not given back, and the drawer is counted with it.`
}

const MINUTES_A_DAY = 24 * 60

export function ageText(ageMs: number): string {
  // Each unit is rounded, not cut off: 90 minutes read "2h" and 36 hours "2d". The unit is chosen
  // from the minutes, so 1439 of them read "24h" and 1440 read "1d".
  const minutes = Math.round(ageMs / 60_000)
  if (minutes < 60) return `${minutes}m`
  return minutes < MINUTES_A_DAY ? `${Math.round(minutes / 60)}h` : `${Math.round(minutes / MINUTES_A_DAY)}d`
}
