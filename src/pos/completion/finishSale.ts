/*
 * Carries out what follows an accepted sale. The log entry, the cashier's message with the change,
 * the till's sale count and the stale queries are dealt with first, without waiting for anything.
 * Then one receipt is built and the paper jobs run side by side: receipt, wallet slips, vouchers
 * and kitchen ticket. The `offline` flag of the result decides the wording, whether loyalty news
 * is told and whether the ticket is broadcast to the kitchen screens.
 */
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { queryClient } from '@/core/routes/queryClient'
import { backendNow } from '@/device/backendClock'
import { recordHDCSale } from '@/device/historicalDayCapture'
import { broadcastKdsTicket } from '@/device/kitchen/kdsRelay'
import { noteKitchenTold } from '@/device/queue/queueRecords'
import { printWalletApprovalSlip } from '@/printing/slips/walletSlip'
import { unsentLines } from '@/sale/cart/cart'
import { kitchenTicket } from '@/sale/kitchenTicket'
import type { ReceiptData } from '@/sale/receiptData'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'
import { handOutVouchers } from '../vouchers/owedVouchers'
import type { AcceptedSale, SaleResult } from './acceptedSale'
import { offerSetup } from './firstSale'
import { tellLoyalty } from './loyaltyNews'
import { hasKitchen, printKitchenAfterPayment } from './printKitchen'
import { autoPrintReceipt } from './printSaleReceipt'
import { saleReceipt } from './saleReceipt'
import { changeWords, tellSaleDone } from './tellChange'

/** The catalogue is read again when it is next asked for: after each sale it would be 10,000 products. */
const CHANGED_BY_SALES = ['pos-products', 'pos-branch-stock', 'open-tabs', 'pos-floor-tables']

/** What follows once it is known whether the backend has the sale. Nothing here can undo it, and no step another. */
export async function finishSale(till: Till, sale: AcceptedSale, result: SaleResult): Promise<void> {
  const { snapshot, tender, change } = sale
  const { offline, saleId, orderNumber } = result
  const { totals, clientSaleId } = snapshot
  logTerminalActivity(
    'sale',
    `${offline ? 'Sale queued for sync' : 'Sale completed'} — ${orderNumber ?? saleId}`,
    { offline, total: totals.total, method: tender.method, saleId },
    offline ? 'warn' : 'success',
  )
  const text = offline ? 'Sale queued for sync' : 'Sale completed!'
  tellSaleDone(clientSaleId, text, change, changeWords(snapshot))
  recordHDCSale(totals.total)
  till.change('screen', { saleCount: till.read().screen.saleCount + 1 })
  for (const name of CHANGED_BY_SALES) {
    // With `refetchType: 'none'` the queries that start with this name only become stale. Even
    // those in use on the screen are not fetched at this moment, while the receipt is about to
    // print.
    void queryClient.invalidateQueries({ queryKey: [name], refetchType: 'none' })
  }
  // The loyalty result comes from the backend together with the sale, so a queued sale has nothing
  // to tell yet.
  if (!offline) tellLoyalty(sale, result)
  offerSetup(till)

  const receipt = saleReceipt(till.read().place, sale, result)
  // All four start at once, so a slow receipt printer does not hold up the kitchen. The sale is
  // noted as told only after `tellKitchen` has resolved. That includes a ticket with no lines and
  // a print that failed, since `printKitchenAfterPayment` reports its own errors and does not
  // throw.
  await Promise.all([
    autoPrintReceipt(sale, result, receipt),
    printApprovalSlips(till, sale, receipt),
    handOutVouchers(till.read().place, snapshot),
    tellKitchen(sale, result, till.read().place.isOnline).then(() => noteKitchenTold(clientSaleId)),
  ])
}

async function tellKitchen({ snapshot }: AcceptedSale, result: SaleResult, isOnline: boolean) {
  const { offline, saleId, orderNumber, unsent = {} } = result
  const lines = unsentLines(snapshot.cart).flatMap((line) => {
    // `unsent` can only lower a quantity. Of a line of 3, an entry of 1 leaves 1, an entry of 5
    // leaves 3, no entry leaves 3, and an entry of 0 drops the line.
    const quantity = Math.min(line.quantity, unsent[line.key] ?? line.quantity)
    return quantity > 0 ? [{ ...line, quantity }] : []
  })
  const branchId = snapshot.session.branch_id
  if (lines.length === 0 || !hasKitchen(branchId)) return
  const ticket = kitchenTicket(
    {
      branchId,
      saleId,
      orderNumber,
      tableNumber: snapshot.selectedTable?.table_number,
      orderType: snapshot.orderType,
      waiterName: snapshot.activeWaiter?.full_name,
      sentAt: backendNow(),
    },
    lines,
  )
  // The queue has shown its own ticket.
  if (!offline) broadcastKdsTicket(ticket)
  // The browser notices first when the line goes.
  // Another till may have taken a web order over and told the kitchen: without a line nobody knows.
  const mayBeCopy = offline && lines.some(({ wooOrderId }) => wooOrderId)
  // Either sign is enough to count as cut off: the till's own state or the browser's.
  await printKitchenAfterPayment(ticket, {
    offline,
    isCutOff: !(isOnline && navigator.onLine),
    mayBeCopy,
  })
}

async function printApprovalSlips(
  till: Till,
  { approval, snapshot }: AcceptedSale,
  { businessName, orderNumber, receiptNumber }: ReceiptData,
): Promise<void> {
  if (!approval) return
  const { branchData, session } = till.read().place
  const { authorizedAt, ...approved } = approval
  try {
    // The copies print one after the other, the customer's first. The `try` stands around the
    // loop, so a failure at the first copy skips the second and the cashier gets a single warning.
    for (const copy of ['CUSTOMER COPY', 'MERCHANT COPY'] as const) {
      await printWalletApprovalSlip({
        ...approved,
        copy,
        businessName,
        branchName: branchData?.name,
        terminalName: session?.terminal_code,
        cashier: snapshot.activeWaiter?.full_name,
        orderNumber,
        receiptNumber,
        date: new Date(authorizedAt),
      })
    }
  } catch (error) {
    console.error('Wallet approval slip print failed:', error)
    notify.warning('Wallet payment approved — approval slip could not print.')
  }
}
