import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { backendNow } from '@/device/backendClock'
import { getActiveHDCSession } from '@/device/historicalDayCapture'
import { readTerminalSettings } from '@/device/settings/terminalSettings'
import { CHARGE_MESSAGE, type ChargedTender } from '@/sale/cart/cart'
import { chargeSale, type WalletApproval } from '@/sale/chargeSale'
import { offlineSaleRecord } from '@/sale/offlineSale'
import { buildSaleRows } from '@/sale/saleRows'
import type { SaleSnapshot } from '@/sale/saleSnapshot'
import { isLastBill, joinTenders } from '@/sale/splitSale'
import type { PaymentChoice } from '@/sale/tender'
import { amountDue } from '@/sale/tender'
import { failureText } from '@/shared/failures/failures'
import { terminalHeartbeat } from '@/terminal/heartbeat/terminalHeartbeat'
import {
  chargePatronAccountViaProxy,
  chargePatronWalletViaProxy,
  syncSaleViaProxy,
} from '@/terminal/proxy/tillRequests'
import { keepOfflineSale } from '@/terminal/queue/offlineQueue'
import { afterPaint } from '@/ui/afterPaint'
import { notify } from '@/ui/layers/toast'
import { orderToPay } from '../open-orders/refreshOrder'
import { refundsToPay } from '../refunds/refundsToPay'
import { resetTillAfterSale, thankCustomer } from '../till/selling/afterSale'
import { addedSince } from '../till/selling/holdCart'
import type { Till } from '../till/till'
import { answeredVoucher } from '../vouchers/applyVoucher'
import { noteOwedVouchers } from '../vouchers/owedVouchers'
import type { AcceptedSale, SaleReply } from './acceptedSale'
import { beginBill, dropChangedSplit, type Payment, paymentOf, takeBill } from './billPayment'
import { openDrawerAtOnce } from './drawer'
import { forgetPayment, notePayment } from './paymentUnderWay'
import { settleSale } from './settleSale'
import { takeSnapshot } from './takeSnapshot'
import { changeWords, tellChange } from './tellChange'

/**
 * Takes the payment that the dialog reports. Resolves as soon as the till is ready for the next customer: the sale then
 * stands on the device, and whatever has to be sent, printed and told goes on behind. Rejects when there is no sale;
 * the cashier has been told, and the cart is as it was.
 */
export async function submitPayment(till: Till, choice: PaymentChoice): Promise<void> {
  const accepted = await acceptPayment(till, choice)
  if (accepted) afterPaint(() => void settleSale(till, accepted))
}

/** Null when the sale lacks its client, and while other people have still to pay their bills. */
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
  if (reading) {
    await reading.catch((error) => {
      dropChangedSplit(till)
      refusePayment(error)
    })
  }
  await refundsToPay(till)?.catch(refusePayment)
  await answeredVoucher(till)?.catch(refusePayment)
  try {
    beginBill(till, chosen.paymentMethod)
  } catch (error) {
    refusePayment(error)
  }
  const { voucher } = till.cart.readCart()
  const choice = voucher ? { ...chosen, voucherAmount: voucher.amount } : chosen
  const snapshot = takeSnapshot(till, choice.voucherAmount)
  const approval = await charge(till, choice.paymentMethod, snapshot)
  const payment = paymentOf(snapshot, choice)
  const { split } = snapshot
  if (split && !isLastBill(split)) {
    await takeBill(till, snapshot, { ...payment, approval }).catch(refusePayment)
    afterPaint(() => logPayment(snapshot, choice))
    return null
  }
  try {
    const sale = {
      ...recordSale(till, snapshot, payment),
      approval: approval ?? split?.paid.find((bill) => bill.approval)?.approval ?? null,
    }
    await noteOwedVouchers(snapshot)
    // The log is long, and writing it down would hold up the answer of the disk.
    const kept = await keepOnDevice(sale).finally(() => afterPaint(() => logPayment(snapshot, choice)))
    // For a bill that brings no cash the drawer has nothing to do, whatever the others were paid with.
    const drawerTender = { ...payment.tender, method: sale.tender.method }
    const accepted = { ...sale, ...kept, isDrawerOpen: openDrawerAtOnce(drawerTender) }
    // A scanner doesn't wait for the disk.
    const next = addedSince(till, snapshot.cart)
    resetTillAfterSale(till, sale.tender.method)
    if (next.length > 0) till.cart.setCart(next)
    tellChange(snapshot.clientSaleId, sale.change, changeWords(snapshot))
    thankCustomer(till, { change: sale.change, isRefund: amountDue(snapshot.totals) < 0 })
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
    if (till.cart.readCart().chargedTender !== method)
      await forgetCharge(till, method, snapshot).catch(() => {})
    throw error
  }
}

/** It was refused. What others have paid of the sale stays as it was. */
async function forgetCharge(till: Till, method: ChargedTender, snapshot: SaleSnapshot): Promise<void> {
  const split = snapshot.split && {
    ...snapshot.split,
    charged: { ...snapshot.split.charged, [method]: undefined },
  }
  till.change('sale', { split })
  const charged = till.cart.readCart().chargedTender ?? (split && split.paid.length > 0 ? 'bill' : null)
  till.cart.setCharged(charged)
  await (charged ? notePayment(till, charged, { ...snapshot, split }) : forgetPayment(snapshot))
}

function recordSale(till: Till, snapshot: SaleSnapshot, { tender: last, cashTendered, change }: Payment) {
  const { place } = till.read()
  const { activeWaiter, session, split } = snapshot
  const tender = split ? joinTenders([...split.paid.map((bill) => bill.tender), last]) : last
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
  return {
    snapshot,
    tender,
    rows,
    capture,
    queuedAt: backendNow(),
    // The receipt is that of the whole sale, and this the cash of one of several people.
    cashTendered: split ? undefined : cashTendered,
    change,
  }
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
