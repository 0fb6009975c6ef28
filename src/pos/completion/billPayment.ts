import type { SaleSnapshot } from '@/sale/saleSnapshot'
import { dueNow, isWhole, mayCharge, type PaidBill } from '@/sale/splitSale'
import { amountLeft, type PaymentChoice, paidInWebShop, type Tender, tenderOf } from '@/sale/tender'
import { roundCents } from '@/shared/money'
import type { Till } from '../till/till'
import { openDrawerAtOnce } from './drawer'
import { notePayment } from './paymentUnderWay'
import { tellChange } from './tellChange'

export interface Payment {
  tender: Tender
  cashTendered?: number
  change: number
}

/** What is paid now: the next bill of a sale that was split, else all of it. */
export function paymentOf({ cart, totals, split }: SaleSnapshot, choice: PaymentChoice): Payment {
  const due = dueNow(totals, split)
  const { cashTendered, tipAmount = 0, voucherAmount } = choice
  const tender = tenderOf(due, choice, cart)
  const change =
    cashTendered === undefined
      ? cashGivenBack(tender)
      : roundCents(cashTendered - amountLeft(due, (voucherAmount ?? 0) + paidInWebShop(cart)) - tipAmount)
  return { tender, cashTendered, change: Math.max(0, change) }
}

const cashGivenBack = ({ parts }: Tender): number =>
  -(parts.find(({ method }) => method === 'cash')?.amount ?? 0)

/** Bills of an order that has another total since, or a voucher, ask for too little or too much. */
export function dropChangedSplit(till: Till): boolean {
  const { split } = till.read().sale
  if (!split || (isWhole(split, till.readTotals()) && !till.cart.readCart().voucher)) return false
  till.change('sale', { split: null })
  till.close('payment')
  return true
}

/** Throws when the next bill can't be paid so. */
export function beginBill(till: Till, method: string): void {
  if (dropChangedSplit(till)) throw new Error('The order has changed. Please split the bill again.')
  const { split } = till.read().sale
  if (!split || (method !== 'account' && method !== 'wallet')) return
  if (!mayCharge(split, method)) {
    throw new Error('Account and app wallet can pay one bill each. Choose another way for this one.')
  }
  till.change('sale', { split: { ...split, charged: { ...split.charged, [method]: split.paid.length } } })
}

/** One of several people has paid. That stands on the device before the next is asked. */
export async function takeBill(
  till: Till,
  snapshot: SaleSnapshot,
  { tender, change, approval }: Payment & PaidBill,
): Promise<void> {
  const { chargedTender } = till.cart.readCart()
  const split = { ...snapshot.split!, paid: [...snapshot.split!.paid, { tender, approval }] }
  till.cart.setCharged('bill')
  try {
    await notePayment(till, 'bill', { ...snapshot, split })
  } catch (error) {
    till.cart.setCharged(chargedTender)
    throw error
  }
  till.change('sale', { split })
  void openDrawerAtOnce(tender)
  tellChange(`${snapshot.clientSaleId}-${split.paid.length}`, change)
}
