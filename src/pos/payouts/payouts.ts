import { backendClient } from '@/core/backendClient'
import { answerInTime, isLineHanging } from '@/core/connectivity/patience'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import { type CachedPayout, getDrawerPayoutsForTradingDay, storePulledPayouts } from '@/device/drawerPayouts'
import { readExtras, replaceCatalogExtras } from '@/device/storedExtras'
import { type ActionReply, askAtTill, selectWithProxyFallback } from '@/device/terminalProxy'
import type { PayoutSlipData } from '@/printing/slips/payoutSlip'
import { roundCents } from '@/shared/money'
import { dayOfShift, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { logDrawerPayout } from '@/terminal/cashup/offlineDrawerPayouts'
import { businessOf } from '../completion/saleReceipt'
import { sendWaitingSoon } from '../completion/sendWaiting'
import { amountOf } from '../payment/tenderChoice'
import type { Till } from '../till/till'

/** Cash that leaves the drawer while the till is open: what for, and how much. */

export const PAYOUT_KINDS = {
  petty: { tab: 'Petty', name: 'Petty cash', example: 'e.g. milk + bread for the shop' },
  supplier: { tab: 'Supplier', name: 'Supplier payment', example: "e.g. Joe's Veg cash on delivery" },
  banking: { tab: 'Banking', name: 'Cash drop', example: 'e.g. afternoon cash drop to the safe' },
} as const

export type PayoutKind = keyof typeof PAYOUT_KINDS

export const DESTINATIONS = { safe: 'Safe', bank: 'Bank deposit', other: 'Other' } as const

export interface PayoutForm {
  kind: PayoutKind
  amount: string
  reason: string
  reference: string
  pettyCashAccountId: string | null
  expenseAccountId: string | null
  supplierId: string | null
  destination: string
  bagNumber: string
}

export const emptyForm = (kind: PayoutKind = 'petty'): PayoutForm => ({
  kind,
  amount: '',
  reason: '',
  reference: '',
  pettyCashAccountId: null,
  expenseAccountId: null,
  supplierId: null,
  destination: 'safe',
  bagNumber: '',
})

export const kindOf = ({ kind }: Pick<CachedPayout, 'kind'>): PayoutKind =>
  Object.hasOwn(PAYOUT_KINDS, kind ?? '') ? (kind as PayoutKind) : 'petty'

/** To correct a pay-out, with all that was said of it. */
export const formOf = (payout: CachedPayout): PayoutForm => ({
  kind: kindOf(payout),
  amount: payout.amount.toFixed(2),
  reason: payout.reason ?? '',
  reference: payout.reference ?? '',
  pettyCashAccountId: payout.petty_cash_account_id,
  expenseAccountId: payout.expense_account_id ?? null,
  supplierId: payout.supplier_id,
  destination: payout.banking_destination || 'safe',
  bagNumber: payout.banking_bag_number ?? '',
})

/** What is still missing, as the cashier is told it. */
export function problemOf(form: PayoutForm): string | null {
  if (amountOf(form.amount) <= 0) return 'Enter an amount greater than zero'
  if (!form.reason.trim()) return 'A reason is required'
  if (form.kind === 'petty' && !form.pettyCashAccountId) return 'Pick a petty cash account'
  if (form.kind === 'supplier' && !form.supplierId) return 'Pick a supplier'
  return null
}

/** The day of the open shift, also after midnight: its drawer is counted and banked under it. */
export function payoutDay(till: Till): TradingDate {
  const { cashSessionId, openedAt, tradingDate } = till.read().shift
  return cashSessionId && openedAt ? dayOfShift(openedAt, tradingDate) : sastDateString(backendNow())
}

/** One that an earlier shift has counted is evidence, and stays as it is. */
export function isCounted(till: Till, { created_at }: Pick<CachedPayout, 'created_at'>): boolean {
  const { openedAt } = till.read().shift
  return openedAt !== null && Date.parse(created_at) < Date.parse(openedAt)
}

export type PayoutAccounts = Omit<ActionReply<'list_payout_accounts'>, 'ok'>

const ACCOUNTS = 'payout_accounts'

/** What cash can pay for. Without an answer it is what the device was told last. */
export async function readPayoutAccounts(branchId: string): Promise<PayoutAccounts> {
  const [known] = await readExtras<PayoutAccounts>(ACCOUNTS, branchId)
  if (!known) return refreshAccounts(branchId)
  if (isLineHanging()) return known
  return answerInTime(refreshAccounts(branchId)).catch((error) => {
    console.warn('[PayFromDrawer] accounts as this device knows them:', error)
    return known
  })
}

async function refreshAccounts(branchId: string): Promise<PayoutAccounts> {
  const { ok: _, ...accounts } = await askAtTill('list_payout_accounts', branchId, {})
  await replaceCatalogExtras(ACCOUNTS, branchId, [accounts]).catch((error) =>
    console.warn('[PayFromDrawer] accounts not kept for later:', error),
  )
  return accounts
}

/** What has left this till's drawer on a day, the newest first. */
export async function readPayouts(
  branchId: string,
  terminalId: string,
  day: TradingDate,
): Promise<CachedPayout[]> {
  if (navigator.onLine && !isLineHanging()) {
    await answerInTime(refreshPayouts(branchId, day)).catch((error) =>
      console.warn('[PayFromDrawer] pay-outs as this device knows them:', error),
    )
  }
  const payouts = await getDrawerPayoutsForTradingDay(branchId, day)
  return payouts.filter(({ terminal_id }) => terminal_id === terminalId).reverse()
}

async function refreshPayouts(branchId: string, day: TradingDate): Promise<void> {
  const known = await getDrawerPayoutsForTradingDay(branchId, day)
  const rows = await selectWithProxyFallback(
    'drawer_payouts',
    branchId,
    () => backendClient.from('drawer_payouts').select('*').eq('branch_id', branchId).eq('trading_date', day),
    { tradingDate: day },
  )
  await storePulledPayouts(rows)
  const held = new Set(rows.map(({ id }) => id))
  // One may have been voided on another device.
  for (const { id, pending } of known) {
    if (!pending && !held.has(id)) await offlineStorage.delete(STORES.DRAWER_PAYOUTS_CACHE, id)
  }
}

/** Books what was typed in, in place of `corrected` where that is given. */
export async function savePayout(till: Till, form: PayoutForm, corrected?: CachedPayout | null) {
  const { session } = till.read().place
  const { kind } = form
  const isBanking = kind === 'banking'
  const logged = await logDrawerPayout({
    branchId: session!.branch_id!,
    terminalId: session!.terminal_id,
    // A correction belongs where the pay-out belonged.
    tradingDate: corrected?.trading_date ?? payoutDay(till),
    kind,
    amount: roundCents(amountOf(form.amount)),
    reason: form.reason.trim(),
    reference: form.reference.trim() || null,
    supplierId: kind === 'supplier' ? form.supplierId : null,
    pettyCashAccountId: kind === 'petty' ? form.pettyCashAccountId : null,
    expenseAccountId: kind === 'petty' ? form.expenseAccountId : null,
    bankingDestination: isBanking ? form.destination : null,
    bankingBagNumber: (isBanking && form.bagNumber.trim()) || null,
    replaces: corrected && (corrected.client_payout_id ?? corrected.id),
    staffId: till.read().staff.activeWaiter?.id,
  })
  if (!logged.isBooked) sendWaitingSoon()
  return logged
}

type SlipPayout = Pick<CachedPayout, 'id' | 'client_payout_id' | 'created_at'>

/** The slip to be signed for a pay-out, the same each time that it is printed. */
export function payoutSlip(
  till: Till,
  form: PayoutForm,
  { id, client_payout_id, created_at }: SlipPayout,
  accounts?: PayoutAccounts,
): PayoutSlipData {
  const { place, staff } = till.read()
  const nameIn = (rows: readonly { id: string; name: string }[] = [], wanted: string | null) =>
    rows.find((row) => row.id === wanted)?.name
  return {
    businessName: businessOf(place).businessName,
    branchName: place.branchData?.name === place.businessName ? null : place.branchData?.name,
    terminalName: place.session?.terminal_code,
    cashier: staff.activeWaiter?.full_name,
    kind: form.kind,
    amount: amountOf(form.amount),
    reason: form.reason.trim(),
    reference: form.reference.trim() || null,
    supplierName: nameIn(accounts?.suppliers, form.supplierId),
    pettyAccountName: nameIn(accounts?.pettyCash, form.pettyCashAccountId),
    bankingDestination: DESTINATIONS[form.destination as keyof typeof DESTINATIONS] ?? form.destination,
    bagNumber: form.bagNumber.trim() || null,
    // What a device's ids begin with is the same for all of them.
    payoutId: (client_payout_id ?? id).split('_').at(-1),
    date: new Date(created_at),
  }
}
