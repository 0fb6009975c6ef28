/*
 * Prints what an accepted outside order calls for: first a ticket for the kitchen, then, if the
 * order is paid, a receipt built from the order's own figures. A kitchen print that throws is
 * caught and reported, so the receipt is still tried.
 */
import { reportPrintIssue, reportSlips } from '@/printing/kitchen/reportPrintIssue'
import { routeKitchenTicket } from '@/printing/kitchen/routeKitchenTicket'
import { printReceipt } from '@/printing/receipts/printReceipt'
import type { ReceiptData } from '@/sale/receiptData'
import { backendNow } from '@/shared/backendClock'
import { failureText } from '@/shared/failures/failures'
import { roundCents } from '@/shared/money'
import { businessOf } from '../completion/saleReceipt'
import type { PlaceSlice } from '../till/till'
import { getCollectionInfo, toKitchenItems } from './externalOrders'
import type { ExternalOrder } from './useExternalOrders'

function buildExternalOrderReceipt(order: ExternalOrder, place: PlaceSlice): ReceiptData {
  const business = businessOf(place)
  const total = order.total ?? 0
  // The total includes VAT, which is taken out of it here: at a rate of 15, a total of 115 gives
  // 115 - 115 / 1.15 = 15. The subtotal is then what remains, 100, so the two add up to the total.
  const vatAmount = roundCents(total - total / (1 + business.vatRate / 100))
  const { collectionLabel, collectionTime } = getCollectionInfo(order)
  // Gives for instance "COLLECTION 12:00", which goes on a line of its own below the header text.
  // With neither part it is empty and adds no line.
  const collection = [collectionLabel, collectionTime].filter(Boolean).join(' ')
  return {
    ...business,
    headerText: [business.headerText, collection].filter(Boolean).join('\n') || undefined,
    orderNumber: order.order_number ?? undefined,
    receiptNumber: order.order_number ?? order.id,
    date: backendNow(),
    items: order.items.map(({ name, quantity, unit_price, line_total }) => ({
      name: name ?? '',
      quantity: quantity ?? 1,
      unitPrice: unit_price ?? 0,
      subtotal: line_total ?? 0,
    })),
    subtotal: roundCents(total - vatAmount),
    vatAmount,
    total,
    paymentMethod: order.payment_state === 'paid' ? 'Paid in app' : undefined,
  }
}

/**
 * Tells the kitchen of an order that was just accepted, and prints the receipt of one that is paid. `stations` says where
 * each line is made.
 */
export async function printExternalOrderOnAccept(
  order: ExternalOrder,
  place: PlaceSlice,
  stations: Record<string, string | null> = {},
): Promise<void> {
  // toKitchenItems keeps the length and order of the lines, so `at` finds the same line in
  // order.items, whose id is the key into `stations`. A line without an entry there gets null.
  const items = toKitchenItems(order).map((item, at) => ({
    ...item,
    kitchenStationId: stations[order.items[at]!.id] ?? null,
  }))
  try {
    const result = await routeKitchenTicket(items, {
      branchId: order.branch_id,
      saleId: order.tillora_sale_id ?? order.id,
      orderNumber: order.order_number,
      orderType: order.fulfilment_type,
      ...getCollectionInfo(order),
    })
    // A kitchen that has screens only has seen it there.
    if (result.errors.length > 0 && result.skipped < items.length) reportSlips(result, order.order_number)
  } catch (error) {
    console.error('[externalOrders] kitchen print on accept failed:', error)
    reportPrintIssue([failureText(error)], order.order_number)
  }
  // An unpaid order gets its ticket but no receipt here.
  if (order.payment_state !== 'paid') return
  try {
    await printReceipt({ ...buildExternalOrderReceipt(order, place), isDrawerOpen: true }, { fastFail: true })
  } catch (error) {
    // Goes to the console only, while a failed kitchen print is also passed to reportPrintIssue.
    console.error('[externalOrders] receipt print on accept failed:', error)
  }
}
