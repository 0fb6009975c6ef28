import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { cachedSalesSince } from '@/device/history/readSales'
import { isQueuedSale, type PendingQueueItem } from '@/device/queue/queueRecords'
import { vouchersPaidBack } from '@/sale/payingBack'
import type { SaleSnapshot } from '@/sale/saleSnapshot'
import { amountDue } from '@/sale/tender'
import { money } from '@/shared/officeText'
import { notify } from '@/ui/layers/toast'
import { claimSale } from '../completion/owedSlips'
import type { PlaceSlice, Till } from '../till/till'
import { printVoucher, type VoucherToPrint } from './printVoucher'

/*
 * The vouchers that a sale leaves its customer with: what the one that he paid with had left, and what goes back on a
 * voucher. They are printed with the receipt. Until then they stand on the device, for nobody else knows their codes.
 */

const KIND = 'owed_vouchers'

interface OwedVouchers {
  id: string
  kind: typeof KIND
  branchId: string
  clientSaleId: string
  at: number
  vouchers: VoucherToPrint[]
}

const idOf = ({ clientSaleId }: Pick<SaleSnapshot, 'clientSaleId'>) => `${KIND}_${clientSaleId}`

function vouchersOf({ voucher, cart, totals, selectedPatron }: SaleSnapshot): VoucherToPrint[] {
  const customerName = selectedPatron?.name
  const rest = voucher?.remainder
  return [
    ...(rest
      ? [{ kind: 'remainder' as const, ...rest, expiresAt: rest.expiresAt ? new Date(rest.expiresAt) : null }]
      : []),
    ...vouchersPaidBack(cart, Math.max(0, -amountDue(totals))).map((back) => ({
      kind: 'refund' as const,
      ...back,
      customerName,
    })),
  ]
}

/** Before the sale itself is written down. A device that can't write still sells. */
export function noteOwedVouchers(snapshot: SaleSnapshot): Promise<void> | undefined {
  const vouchers = vouchersOf(snapshot)
  if (vouchers.length === 0) return undefined
  const { clientSaleId, session } = snapshot
  const note: OwedVouchers = {
    id: idOf(snapshot),
    kind: KIND,
    branchId: session.branch_id,
    clientSaleId,
    at: Date.now(),
    vouchers,
  }
  return offlineStorage
    .set(STORES.TILL_NOTES, note)
    .catch((error) => console.error('[POS] vouchers not noted:', error))
}

/** Until the customer has gone. */
const GIVE_BACK_SHOWN_MS = 20_000

/** With the receipt. */
export async function handOutVouchers(place: PlaceSlice, snapshot: SaleSnapshot): Promise<void> {
  const vouchers = vouchersOf(snapshot)
  const { voucher } = snapshot
  if (voucher && !voucher.remainder && voucher.left > 0) {
    notify.warning(`${money(voucher.left)} is left on the voucher`, {
      description: 'Give it back to the customer: it is good for the rest.',
      closeButton: true,
      duration: GIVE_BACK_SHOWN_MS,
    })
  }
  if (vouchers.length > 0) await printAll(place, idOf(snapshot), vouchers)
}

/** One after the other, as they are to leave the printer. */
async function printAll(place: PlaceSlice, id: string, vouchers: VoucherToPrint[]): Promise<void> {
  for (const voucher of vouchers) await printVoucher(place, voucher)
  await offlineStorage.delete(STORES.TILL_NOTES, id).catch(() => {})
}

/** Those of sales whose page ended between Pay and their slips. */
export async function printVouchersOfEarlierSales(till: Till): Promise<void> {
  const { place } = till.read()
  const notes = await offlineStorage.getByIndex<OwedVouchers>(STORES.TILL_NOTES, 'kind', KIND)
  for (const { id, clientSaleId, branchId } of notes) {
    if (branchId !== place.session?.branch_id) continue
    const release = await claimSale(clientSaleId)
    try {
      // Another page was at it, and has finished.
      const note = await offlineStorage.get<OwedVouchers>(STORES.TILL_NOTES, id)
      if (note && (await isSold(note))) await printAll(place, id, note.vouchers)
    } finally {
      release()
    }
  }
}

/** Else it is still on the screen, and its vouchers are noted anew when it is paid. */
async function isSold({ branchId, clientSaleId, at }: OwedVouchers): Promise<boolean> {
  const waiting = await offlineStorage.get<PendingQueueItem>(STORES.PENDING_SALES, clientSaleId)
  if (waiting && isQueuedSale(waiting)) return true
  // The clocks of device and backend may differ a little.
  const known = await cachedSalesSince(branchId, at - 3_600_000)
  return known.some(({ client_sale_id }) => client_sale_id === clientSaleId)
}
