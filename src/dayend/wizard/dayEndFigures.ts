import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import type { DayEndState } from '../closeDay'
import type { DayEndDraft } from './dayEndDraft'

/** Less than this is a coin that rolled under the counter. */
export const BALANCED_BELOW = 1

/** From here on somebody has to explain a difference, and an audit will ask. */
export const NOTEWORTHY_FROM = 5

/** With its sign, which says whether there is too much or too little. */
export const difference = (amount: number): string => (roundCents(amount) > 0 ? '+' : '') + money(amount)

export const isOff = (amount: number): boolean => Math.abs(amount) >= BALANCED_BELOW
export const isNoteworthy = (amount: number): boolean => Math.abs(amount) >= NOTEWORTHY_FROM

export const countedCoins = (coins: Record<number, number>): number =>
  roundCents(Object.entries(coins).reduce((sum, [value, quantity]) => sum + Number(value) * quantity, 0))

/**
 * Who has counted the day's cash. It is nobody's yet while all counts are still to come: of tills that are open, or that
 * were left out and are banked by a later day end.
 */
export function countedBy({ figures, tills }: DayEndState): 'tills' | 'nobody yet' | 'whoever closes' {
  if (figures.cash.drawers > 0) return 'tills'
  const isToCome = tills.some((till) => !till.is_closed || till.closure_status === 'skipped_offline')
  return isToCome ? 'nobody yet' : 'whoever closes'
}

/** Whether the cash is counted in the wizard: also where tills have counted it, once somebody has asked for a recount. */
export function isCountedHere(state: DayEndState, { isRecounting }: Pick<DayEndDraft, 'isRecounting'>) {
  const counter = countedBy(state)
  return counter === 'whoever closes' || (counter === 'tills' && Boolean(isRecounting))
}

export interface DayTotals {
  float: number
  expected: number
  counted: number
  variance: number
  cardExpected: number
  /** Null while nobody has entered it. */
  cardCounted: number | null
  cardVariance: number
  /** What was taken as vouchers that nobody has redeemed, below zero. */
  voucherVariance: number
}

/** A backend of the release before this doesn't compare them. */
export const missingVouchers = ({ figures }: DayEndState): DayEndState['figures']['missingVouchers'] =>
  figures.missingVouchers ?? []

type DraftedCount = Pick<DayEndDraft, 'coins' | 'float' | 'cardTotal' | 'isRecounting'>

/** The backend's figures, and beside them what only somebody here can count. */
export function dayTotals(
  state: DayEndState,
  { coins, float, cardTotal, isRecounting }: DraftedCount,
): DayTotals {
  const { sales, cash } = state.figures
  const counter = countedBy(state)
  const own = {
    float: float ?? 0,
    expected: roundCents(sales.cash + (float ?? 0)),
    counted: countedCoins(coins),
  }
  const hasDrawers = counter === 'tills'
  const recounted = hasDrawers && isRecounting ? { ...cash, counted: own.counted } : cash
  const drawers = counter === 'whoever closes' ? own : recounted
  const cardExpected = hasDrawers ? cash.card_expected : roundCents(sales.card + sales.card_tips)
  const cardCounted = cardTotal ?? (hasDrawers ? cash.card_counted : null)
  return {
    float: drawers.float,
    expected: drawers.expected,
    counted: drawers.counted,
    variance: roundCents(drawers.counted - drawers.expected),
    cardExpected,
    cardCounted,
    cardVariance: cardCounted === null ? 0 : roundCents(cardCounted - cardExpected),
    voucherVariance: roundCents(missingVouchers(state).reduce((sum, { amount }) => sum - amount, 0)),
  }
}

/** Cards were charged, and somebody has emptied the field for the machine's total after that step was done. */
export const lacksCardTotal = ({ cardCounted, cardExpected }: DayTotals): boolean =>
  cardCounted === null && cardExpected > 0

export interface Outstanding {
  tables: number
  tabs: number
  held: number
  /** What lies where, and who can settle it. */
  lines: { id: string; place: string; waiter: string; amount: number | null }[]
}

/** A table's order stands on the table's own line. */
export function outstandingOf({
  blockers: { orders, tables, heldOrders },
}: Pick<DayEndState, 'blockers'>): Outstanding | null {
  const tabs = orders.filter(({ table_number }) => !table_number)
  const seated = new Map(
    tables.map(({ table_number, waiter_name }) => [table_number, { waiter_name, amount: 0 }]),
  )
  for (const { table_number, waiter_name, total_amount } of orders) {
    if (!table_number) continue
    const table = seated.get(table_number) ?? { waiter_name, amount: 0 }
    const amount = roundCents(table.amount + total_amount)
    seated.set(table_number, { waiter_name: table.waiter_name ?? waiter_name, amount })
  }
  if (seated.size + tabs.length + heldOrders === 0) return null
  return {
    tables: seated.size,
    tabs: tabs.length,
    held: heldOrders,
    lines: [
      ...[...seated].map(([number, { waiter_name, amount }]) => ({
        id: `table ${number}`,
        place: `Table ${number}`,
        waiter: waiter_name ?? 'Unassigned',
        amount: amount || null,
      })),
      ...tabs.map(({ id, order_number, waiter_name, total_amount }) => ({
        id,
        place: `Tab ${order_number ?? id.slice(0, 8)}`,
        waiter: waiter_name ?? 'Unassigned',
        amount: total_amount,
      })),
    ],
  }
}

/** What the closure says of how the day was closed, for whoever reads it later. */
export function closingNotes(
  state: DayEndState,
  { notes, isRecounting }: Pick<DayEndDraft, 'notes' | 'isRecounting'>,
  closesBranch: boolean,
): string {
  const { drawers, counted } = state.figures.cash
  const vouchers = missingVouchers(state).map(
    ({ id, order_number, amount }) => `${order_number ?? id.slice(0, 8)} R${amount.toFixed(2)}`,
  )
  return [
    drawers > 0 &&
      (isRecounting
        ? `Counted anew: ${drawers} terminal cash-up(s) had R${counted.toFixed(2)}.`
        : `Accepted all ${drawers} terminal cash-up(s), total R${counted.toFixed(2)}.`),
    vouchers.length > 0 && `Paid by voucher or app, but none was charged: ${vouchers.join(', ')}.`,
    notes.trim(),
    closesBranch
      ? '[CLOSE BRANCH FOR TODAY — no further trading]'
      : '[Continue trading — branch remains open]',
  ]
    .filter(Boolean)
    .join(' ')
}
