import { failureText } from '@/shared/failures/failures'
import { roundCents } from '@/shared/money'
import { logTerminalActivity } from '@/terminal/activityLog/activityLog'
import { backendNow } from '@/terminal/backendClock'
import { terminalHeartbeat } from '@/terminal/heartbeat/terminalHeartbeat'
import { getActiveHDCSession } from '@/terminal/pastDay/historicalDayCapture'
import {
  chargePatronAccountViaProxy,
  chargePatronWalletViaProxy,
  syncSaleViaProxy,
} from '@/terminal/proxy/tillRequests'
import { keepOfflineSale } from '@/terminal/queue/offlineQueue'
import { readTerminalSettings } from '@/terminal/settings/terminalSettings'
import { afterPaint } from '@/ui/afterPaint'
import { notify } from '@/ui/toast'
import { CHARGE_MESSAGE } from '../cart/cart'
import { orderToPay } from '../open-orders/refreshOrder'
import { chargeSale, type WalletApproval } from '../sale/chargeSale'
import { offlineSaleRecord } from '../sale/offlineSale'
import { buildSaleRows } from '../sale/saleRows'
import type { SaleSnapshot } from '../sale/saleSnapshot'
import { amountLeft, type PaymentChoice, tenderOf } from '../sale/tender'
import { resetTillAfterSale } from '../till/afterSale'
import { addedSince } from '../till/holdCart'
import type { Till } from '../till/till'
import { answeredVoucher } from '../vouchers/applyVoucher'
import type { AcceptedSale, SaleReply } from './acceptedSale'
import { openDrawerAtOnce } from './drawer'
import { forgetPayment, notePayment } from './paymentUnderWay'
import { settleSale } from './settleSale'
import { takeSnapshot } from './takeSnapshot'
import { tellChange } from './tellChange'

/**
 * Takes the payment that the dialog reports. Resolves as soon as the till is ready for the next customer: the sale then
 * stands on the device, and whatever has to be sent, printed and told goes on behind. Rejects when there is no sale;
 * the cashier has been told, and the cart is as it was.
 */
export async function submitPayment(till: Till, choice: PaymentChoice): Promise<void> {
  const accepted = await acceptPayment(till, choice)
  if (accepted) afterPaint(() => void settleSale(till, accepted))
}

/** Null when the sale lacks its client. */
export async function acceptPayment(till: Till, chosen: PaymentChoice): Promise<AcceptedSale | null> {
  if (readTerminalSettings().requireClient && !till.read().sale.selectedPatron) {
    notify.error('Client required', {
      id: CHARGE_MESSAGE,
      description:
        'This terminal is set to require a client / debtor account on every sale. Attach a client before taking payment.',
    })
    return null
  }
  const reading = orderToPay(till)
  if (reading) await reading.catch(refusePayment)
  await answeredVoucher(till)?.catch(refusePayment)
  const { voucher } = till.cart.readCart()
  const choice = voucher ? { ...chosen, voucherAmount: voucher.amount } : chosen
  const snapshot = takeSnapshot(till, choice.voucherAmount)
  const approval = await charge(till, choice.paymentMethod, snapshot)
  try {
    const sale = { ...recordSale(till, snapshot, choice), approval }
    // The log is long, and writing it down would hold up the answer of the disk.
    const kept = await keepOnDevice(sale).finally(() => afterPaint(() => logPayment(snapshot, choice)))
    const accepted = { ...sale, ...kept, isDrawerOpen: openDrawerAtOnce(sale.tender) }
    // A scanner doesn't wait for the disk.
    const next = addedSince(till, snapshot.cart)
    resetTillAfterSale(till, sale.tender.method)
    if (next.length > 0) till.cart.setCart(next)
    tellChange(snapshot.clientSaleId, sale.change)
    terminalHeartbeat.recordSale()
    return accepted
  } catch (error) {
    return refusePayment(error)
  }
}

function refusePayment(error: unknown): never {
  notify.error(`Sale failed: ${failureText(error)}`, { id: CHARGE_MESSAGE })
  throw error
}

function logPayment({ clientSaleId, cart, totals, orderType }: SaleSnapshot, choice: PaymentChoice): void {
  logTerminalActivity('sale', `Pay pressed (${choice.paymentMethod})`, {
    clientSaleId,
    itemCount: cart.length,
    total: totals.total,
    ...choice,
    orderType,
    navigatorOnline: navigator.onLine,
  })
}

/** Account and wallet are charged before there is a sale. */
async function charge(till: Till, method: string, snapshot: SaleSnapshot): Promise<WalletApproval | null> {
  if (method !== 'account' && method !== 'wallet') return null
  // A device that can't write it down still sells: the charge itself is known to the backend by its id.
  await notePayment(till, method, snapshot).catch((error) => console.error('[POS] payment not noted:', error))
  const roads = {
    signedInUserId: till.read().place.userId,
    chargePatronAccountViaProxy,
    chargePatronWalletViaProxy,
  }
  try {
    return await chargeSale(method, snapshot, till.read().sale.patronWallet, till.cart, roads)
  } catch (error) {
    const { chargedTender } = till.cart.readCart()
    if (!chargedTender) await forgetPayment(snapshot).catch(() => {})
    else if (chargedTender !== method) await notePayment(till, chargedTender, snapshot).catch(() => {})
    throw error
  }
}

function recordSale(till: Till, snapshot: SaleSnapshot, choice: PaymentChoice) {
  const { place } = till.read()
  const { totals, activeWaiter, session } = snapshot
  const tender = tenderOf(totals, choice, snapshot.cart)
  const capture = getActiveHDCSession()
  const rows = buildSaleRows({
    snapshot,
    tender,
    userId: place.userId ?? activeWaiter?.id ?? session.user_id ?? null,
    // The backend numbers it with the sale.
    orderNumber: null,
    isSandbox: Boolean(place.branchData?.is_sandbox),
    capture,
  })
  const { cashTendered, tipAmount = 0, voucherAmount } = choice
  const change =
    cashTendered === undefined
      ? 0
      : Math.max(0, roundCents(cashTendered - amountLeft(totals, voucherAmount) - tipAmount))
  return { snapshot, tender, rows, capture, queuedAt: backendNow(), cashTendered, change }
}

/**
 * One write, after which a power cut loses nothing. A device whose store is broken can still sell while there is a
 * line: the sale then has to reach the backend before the cart is cleared.
 */
async function keepOnDevice(
  sale: Pick<AcceptedSale, 'rows' | 'snapshot' | 'queuedAt'>,
): Promise<Pick<AcceptedSale, 'record' | 'queued'> & { reply?: SaleReply }> {
  const record = offlineSaleRecord(sale.rows, sale.snapshot, { orderNumber: null, queuedAt: sale.queuedAt })
  try {
    const keeping = { isOnItsWay: true, isKitchenOwed: true }
    return { record, queued: await keepOfflineSale(record, keeping) }
  } catch (error) {
    if (!navigator.onLine) throw error
    const reply = await syncSaleViaProxy(record.sale.branch_id, record).catch(() => {
      throw error
    })
    return { record, queued: null, reply }
  }
}
