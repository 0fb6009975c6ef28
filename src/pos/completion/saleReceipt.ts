/*
 * Builds the data of a printed receipt from an accepted sale, the result of settling it and the
 * place it was sold at. The main function merges three parts: the seller's details, the figures
 * and buyer of the sale, and, when goods came back, the refund fields. Nothing here changes state.
 * A value that doesn't apply is left undefined, a discount or tip of 0 included.
 */
import { businessOnReceipt } from '@/printing/receiptBusiness'
import { buyerOf, type ReceiptData, receiptItems } from '@/sale/receiptData'
import { isDebtor } from '@/sale/saleSnapshot'
import { amountDue } from '@/sale/tender'
import type { PlaceSlice } from '../till/till'
import type { AcceptedSale, SaleResult } from './acceptedSale'

/** The receipt of a sale, as the branch's template wants it. */
export function saleReceipt(place: PlaceSlice, sale: AcceptedSale, result: SaleResult): ReceiptData {
  // Cart, totals and patron come from the sale and not from the till, which acceptPayment resets
  // before it hands the sale on.
  const { snapshot, tender, cashTendered, change, capture } = sale
  const { cart, totals } = snapshot
  // A split sale has no cashTendered, so its changeGiven is undefined too; exact cash keeps a
  // change of 0.
  return {
    ...businessOf(place),
    items: receiptItems(cart),
    subtotal: totals.subtotal,
    vatAmount: totals.taxAmount,
    total: amountDue(totals),
    discountAmount: totals.discountAmount || undefined,
    tipAmount: tender.tipAmount || undefined,
    receiptNumber: result.invoiceNumber || shortNumber(result.saleId),
    orderNumber: result.orderNumber ?? undefined,
    buyer: buyerOf(snapshot.selectedPatron),
    loyaltyMember: memberOf(sale),
    // Noon, so that no time zone makes another day of it.
    date: capture
      ? new Date(`${capture.effective_trading_date}T12:00:00+02:00`)
      : (result.soldAt ?? sale.queuedAt),
    paymentMethod: tender.method,
    cashTendered,
    changeGiven: cashTendered === undefined ? undefined : change,
    ...refundOf(sale),
  }
}

/** Ids of waiting sales all begin with the same digits of the time; their last eight characters tell them apart. */
export const shortNumber = (saleId: string) =>
  (saleId.startsWith('pos_') ? `POS_${saleId.slice(-8)}` : saleId.slice(0, 8)).toUpperCase()

/** Who sells, as the branch's template has it. */
export const businessOf = ({
  session,
  branchData,
  customerBranding,
  receiptTemplate,
  loyaltySettings,
  ...place
}: PlaceSlice) => ({
  ...businessOnReceipt({
    template: receiptTemplate,
    branch: branchData,
    company: customerBranding,
    tenantId: session?.customer_id,
    branchId: session?.branch_id,
    hasLoyalty: loyaltySettings?.is_enabled === true,
  }),
  businessName: place.businessName,
  vatRate: place.vatRate,
})

function memberOf({ snapshot, record }: AcceptedSale): ReceiptData['loyaltyMember'] {
  const { selectedPatron: patron, loyaltySettings } = snapshot
  if (!patron) return undefined
  // An award of 0 becomes undefined, so the receipt has no earned points to name.
  const earned = record.loyalty?.points_to_award || undefined
  // The balance is the one in the snapshot plus this award: 120 points and 15 earned give 135. A
  // debtor, or a patron whose points aren't a number, gets no balance.
  return {
    name: patron.name,
    phone: patron.phone_number,
    tier: patron.tier,
    programType: loyaltySettings?.program_type,
    pointsEarned: earned,
    pointsBalance:
      typeof patron.loyalty_points === 'number' && !isDebtor(patron)
        ? patron.loyalty_points + (earned ?? 0)
        : undefined,
  }
}

/**
 * A single line with a refundRef makes the whole receipt a refund. Without one the empty object
 * adds no fields to the spread.
 */
function refundOf({ snapshot }: AcceptedSale): Partial<ReceiptData> {
  const returned = snapshot.cart.filter((line) => line.refundRef)
  if (returned.length === 0) return {}
  // The order number is what stands before the arrow in the first returned line, so "A12 → 3"
  // gives "A12", and a reference without an arrow is used whole. The reason may come from a later
  // line, the first that has one.
  return {
    isRefund: true,
    originalOrderNumber: returned[0]!.refundRef!.split(' → ')[0],
    refundReason: returned.find((line) => line.refundReason)?.refundReason,
  }
}
