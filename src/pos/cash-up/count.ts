import { roundCents, spaced } from '@/shared/money'
import type { TenderBucket } from '@/shared/tenders'
import type { Drawer } from '@/terminal/cashup/drawer'
import type { DrawerCount } from '@/terminal/cashup/zRead'
import { amountOf } from '../payment/tenderChoice'
import { type CashCount, countedTotal, FLOAT_DENOMINATIONS } from '../shift/openShift'

/** What somebody can add up: slips, vouchers, the totals of the card machine. What else came in was seen by nobody. */
export const COUNTED_TENDERS = ['card', 'eft', 'voucher', 'account', 'wallet'] as const

type CountedTender = (typeof COUNTED_TENDERS)[number]

export const TENDER_LABELS: Record<TenderBucket, string> = {
  cash: 'Cash',
  card: 'Credit / Debit Card',
  eft: 'EFT / Bank Transfer',
  voucher: 'Vouchers',
  account: 'Account / On Tab',
  wallet: 'App Wallet (Pay with APP)',
  other: 'Other',
}

/** As it is typed in, and kept until it is submitted. */
export interface CountEntry {
  coins: CashCount
  tenders: Partial<Record<CountedTender, string>>
  notes: string
}

export const NOTHING_COUNTED: CountEntry = { coins: {}, tenders: {}, notes: '' }

export interface Compared {
  expected: number
  counted: number
  variance: number
}

export interface CountResult {
  tenders: Record<TenderBucket, Compared>
  /** All tenders. The float is in it on both sides. */
  grand: Compared
}

/** More than this is worth another look, or a note. */
export const NOTEWORTHY = 5

const compare = (expected: number, counted: number): Compared => ({
  expected,
  counted,
  variance: roundCents(counted - expected),
})

export function compareCount(
  { expected }: Pick<Drawer, 'expected'>,
  { coins, tenders }: CountEntry,
): CountResult {
  // Where more was given back than taken, the machine's slip has a minus, which no number pad has.
  const typed = (tender: CountedTender) =>
    compare(expected[tender], Math.sign(expected[tender] || 1) * amountOf(tenders[tender] ?? ''))
  const compared: Record<TenderBucket, Compared> = {
    cash: compare(expected.cash, countedTotal(coins)),
    card: typed('card'),
    eft: typed('eft'),
    voucher: typed('voucher'),
    account: typed('account'),
    wallet: typed('wallet'),
    other: compare(expected.other, expected.other),
  }
  const sum = (side: 'expected' | 'counted') =>
    roundCents(Object.values(compared).reduce((total, tender) => total + tender[side], 0))
  return { tenders: compared, grand: compare(sum('expected'), sum('counted')) }
}

export const denominationsOf = (coins: CashCount): DrawerCount['denominations'] =>
  FLOAT_DENOMINATIONS.flatMap(({ value }) =>
    coins[value] ? [{ denomination: value, quantity: coins[value] }] : [],
  )

/** As paper has it. */
export const plainVariance = (amount: number, balanced = 'Balanced'): string => {
  const cents = roundCents(amount)
  return cents === 0 ? balanced : `${cents > 0 ? '+' : ''}R${cents.toFixed(2)}`
}

export const signedAmount = (amount: number, balanced?: string): string =>
  spaced(plainVariance(amount, balanced))
