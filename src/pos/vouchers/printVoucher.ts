/*
 * Turns one voucher into a slip: the voucher's own fields are joined with the shop's names, phone
 * and address and with the backend's time, and go to the slip printer. A print that fails becomes
 * an error toast with the code and the result false, so a caller such as printAll goes on to its
 * next voucher.
 */
import { backendNow } from '@/device/backendClock'
import { printVoucherSlip, type VoucherSlipData } from '@/printing/slips/voucherSlip'
import { failureText } from '@/shared/failures/failures'
import { formatMoney } from '@/shared/money'
import { notify } from '@/ui/layers/toast'
import { businessOf } from '../completion/saleReceipt'
import type { PlaceSlice } from '../till/till'

/**
 * Owed vouchers are kept on the device in this shape. Names, address and date aren't in it: they
 * are added when the slip is printed.
 */
export type VoucherToPrint = Pick<VoucherSlipData, 'kind' | 'code' | 'amount' | 'customerName' | 'expiresAt'>

/** The slip is the customer's money: when it can't be printed, they get the code by word. False then. */
export async function printVoucher(place: PlaceSlice, voucher: VoucherToPrint): Promise<boolean> {
  const { customerBranding, branchData } = place
  const { businessName, businessPhone, businessAddress } = businessOf(place)
  const { code, amount } = voucher
  try {
    // Awaited inside the try, or a rejected print would pass the catch by and reach the caller.
    await printVoucherSlip({
      ...voucher,
      businessName: customerBranding?.business_display_name || customerBranding?.name || businessName,
      branchName: branchData?.name,
      phone: businessPhone,
      address: businessAddress,
      date: backendNow(),
    })
    return true
  } catch (error) {
    console.error('[POS] voucher not printed:', error)
    notify.error(`The voucher for ${formatMoney(amount)} was not printed`, {
      id: code,
      description: `Its code is ${code}. Write it down for the customer, or print it again. ${failureText(error)}`,
      // Until somebody has seen to it.
      duration: Number.POSITIVE_INFINITY,
      closeButton: true,
      action: { label: 'Print Again', onClick: () => void printVoucher(place, voucher) },
    })
    return false
  }
}
