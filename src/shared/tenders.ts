/** How a drawer and a day end count a payment. */
export type TenderBucket = 'cash' | 'card' | 'eft' | 'voucher' | 'account' | 'wallet' | 'other'

interface Tender {
  countsAs: TenderBucket
  /** The column of reports. */
  shownAs: string
  /** Where its money waits until the bank has it. */
  account: string
  /** Whether tips come in with the money: the business then owes them to its waiters. */
  owesTips: boolean
}

const tender = (countsAs: TenderBucket, shownAs: string, account: string, owesTips = false): Tender => ({
  countsAs,
  shownAs,
  account,
  owesTips,
})

/**
 * The ways to pay, as payments name them: the twin of `internal.tenders`. Whoever adds one adds it to both, and to what tills
 * offer (`pos/payment/TenderStep.tsx`).
 */
export const TENDERS = {
  cash: tender('cash', 'cash', '1010'),
  card: tender('card', 'card', '1110', true),
  credit_card: tender('card', 'card', '1110', true),
  debit_card: tender('card', 'card', '1110', true),
  zapper: tender('other', 'zapper', '1130', true),
  yoco: tender('other', 'yoco', '1120', true),
  snapscan: tender('other', 'other', '1140', true),
  eft: tender('eft', 'eft', '1150'),
  bank_transfer: tender('eft', 'eft', '1150'),
  voucher: tender('voucher', 'voucher', '1160'),
  loyalty: tender('other', 'other', '1160'),
  account: tender('account', 'account', '1300'),
  on_account: tender('account', 'account', '1300'),
  tab: tender('account', 'account', '1300'),
  wallet: tender('wallet', 'wallet', '2320'),
  app_wallet: tender('wallet', 'wallet', '2320'),
  uber: tender('other', 'platform', '1150'),
  mr_d: tender('other', 'platform', '1150'),
  mrd: tender('other', 'platform', '1150'),
  platform: tender('other', 'platform', '1150'),
} satisfies Record<string, Tender>

export type TenderName = keyof typeof TENDERS

/** What isn't known is counted by nobody and shown as "other". */
export function tenderOfMethod(method: string | null | undefined): Tender | undefined {
  const name = (method ?? '').toLowerCase()
  return Object.hasOwn(TENDERS, name) ? TENDERS[name as TenderName] : undefined
}
