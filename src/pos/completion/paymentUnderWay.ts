import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { cachedSalesSince } from '@/device/history/readSales'
import { PAYMENT_UNDER_WAY } from '@/device/queue/queueRecords'
import { type CartState, CHARGE_MESSAGE, isOfSameCart } from '@/sale/cart/cart'
import { cartOfSnapshot, type SaleSnapshot } from '@/sale/saleSnapshot'
import { backendNow } from '@/shared/backendClock'
import { readWholeQueue } from '@/terminal/queue/emergencySales'
import { notify } from '@/ui/layers/toast'
import { CHARGED_TENDERS } from '../payment/paymentChoices'
import { isOpenElsewhere, tagOf } from '../till/gates/openTills'
import type { SaleSlice, Till } from '../till/till'
import { sendWaitingSoon } from './sendWaiting'

type PaidWith = NonNullable<CartState['chargedTender']>

/**
 * A sale whose account or wallet is being charged, which a voucher has paid for in part, or of which some of several people
 * have paid their bills. There is no sale yet, but the money may have moved: the record says for which goods and under
 * which id. The queue leaves it alone, and the accepted sale takes its place there.
 */
interface PaymentUnderWay {
  id: string
  kind: typeof PAYMENT_UNDER_WAY
  attempts: 0
  created_at: string
  tender: PaidWith
  /** The till on whose screen it stands. */
  tag: string
  snapshot: SaleSnapshot
}

const isUnderWay = (record: object): record is PaymentUnderWay =>
  (record as PaymentUnderWay).kind === PAYMENT_UNDER_WAY

export async function notePayment(till: Till, tender: PaidWith, snapshot: SaleSnapshot): Promise<void> {
  const record: PaymentUnderWay = {
    id: snapshot.clientSaleId,
    kind: PAYMENT_UNDER_WAY,
    attempts: 0,
    created_at: backendNow().toISOString(),
    tender,
    tag: tagOf(till),
    snapshot,
  }
  await offlineStorage.set(STORES.PENDING_SALES, record)
}

/** For a charge that was refused: nothing has moved. */
export async function forgetPayment({ clientSaleId }: SaleSnapshot): Promise<void> {
  await offlineStorage.update(STORES.PENDING_SALES, [clientSaleId], (current) =>
    current && isUnderWay(current) ? null : undefined,
  )
}

/**
 * Whether a cart that was left behind has been paid, or is being paid. Browsers write local storage down once a minute
 * when it changes often, so a power cut can bring back a cart that was half rung up and paid since.
 */
export async function isPaid(branchId: string, clientSaleId: string, savedAt: string): Promise<boolean> {
  const isIt = (id?: string | null) => Boolean(id) && isOfSameCart(id!, clientSaleId)
  if ((await readWholeQueue()).some(({ id }) => isIt(id))) return true
  // The clocks of device and backend may differ a little.
  const known = await cachedSalesSince(branchId, Date.parse(savedAt) - 3_600_000)
  return known.some((sale) => isIt(sale.client_sale_id))
}

/** The payment of another tab goes on there. */
async function findBroken(till: Till, payments: PaymentUnderWay[]): Promise<PaymentUnderWay | null> {
  const branchId = till.read().place.session?.branch_id
  for (const payment of payments) {
    const isOfBranch = payment.snapshot.session.branch_id === branchId
    if (isOfBranch && !(await isOpenElsewhere(payment.tag))) return payment
  }
  return null
}

/**
 * Puts a sale that broke off while it was charged back on the screen, under its id: paid again, the backend knows the
 * charge and takes no money twice.
 */
export async function resumePayment(till: Till): Promise<void> {
  const records = await offlineStorage.getAll(STORES.PENDING_SALES)
  // Those of a page that ended between Pay and the upload.
  if (records.length > 0) sendWaitingSoon()
  const broken = await findBroken(till, records.filter(isUnderWay))
  if (!broken || till.cart.readCart().lines.length > 0) return
  const { snapshot, tender } = broken
  till.cart.restoreCart(cartOfSnapshot(snapshot, tender))
  till.change('sale', {
    orderType: snapshot.orderType as SaleSlice['orderType'],
    selectedTable: snapshot.selectedTable,
    selectedPatron: snapshot.selectedPatron,
    patronAccount: snapshot.patronAccount,
    priceLevel: snapshot.priceLevel,
    openOrder: snapshot.openOrder ?? null,
    split: snapshot.split ?? null,
  })
  notify.warning('A payment was interrupted', {
    id: CHARGE_MESSAGE,
    description: `The sale is back on the screen. ${howToGoOn(tender, snapshot)}`,
  })
}

function howToGoOn(tender: PaidWith, { split }: SaleSnapshot): string {
  if (tender === 'voucher') return 'Its voucher is on it: pay the rest, or take the voucher off.'
  if (tender !== 'bill') {
    return `Choose "${CHARGED_TENDERS[tender]}" again to finish it; nobody is charged twice.`
  }
  const { paid, amounts } = split!
  return `${paid.length} of ${amounts.length} bills are paid. Press Cash or Card for the others.`
}
