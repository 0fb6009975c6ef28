import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { cachedSalesSince } from '@/terminal/history/readSales'
import { readWholeQueue } from '@/terminal/queue/emergencySales'
import { notify } from '@/ui/toast'
import { cartOfSnapshot, type SaleSnapshot } from '../sale/saleSnapshot'
import type { SaleSlice, Till } from '../till/till'
import { sendWaitingSoon } from './sendWaiting'

/**
 * A sale whose account or wallet is being charged. Until that is answered there is no sale, but the money may have
 * moved: the record says for which goods and under which id. The queue leaves it alone, and the accepted sale takes
 * its place there.
 */
interface PaymentUnderWay {
  id: string
  kind: 'sale_payment'
  attempts: 0
  created_at: string
  snapshot: SaleSnapshot
}

const isUnderWay = (record: object): record is PaymentUnderWay =>
  (record as PaymentUnderWay).kind === 'sale_payment'

export async function notePayment(snapshot: SaleSnapshot): Promise<void> {
  const record: PaymentUnderWay = {
    id: snapshot.clientSaleId,
    kind: 'sale_payment',
    attempts: 0,
    created_at: new Date().toISOString(),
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
 * Whether a cart that was left behind has been paid, or is being paid. A power cut can bring back what was cleared some
 * seconds before it.
 */
export async function isPaid(branchId: string, clientSaleId: string, savedAt: string): Promise<boolean> {
  if ((await readWholeQueue()).some(({ id }) => id === clientSaleId)) return true
  // The clocks of device and backend may differ a little.
  const known = await cachedSalesSince(branchId, Date.parse(savedAt) - 3_600_000)
  return known.some((sale) => sale.client_sale_id === clientSaleId)
}

/**
 * Puts a sale that broke off while it was charged back on the screen, under its id: paid again, the backend knows the
 * charge and takes no money twice.
 */
export async function resumePayment(till: Till): Promise<void> {
  const records = await offlineStorage.getAll(STORES.PENDING_SALES)
  // Those of a page that ended between Pay and the upload.
  if (records.length > 0) sendWaitingSoon()
  const { session } = till.read().place
  const broken = records.find(
    (record): record is PaymentUnderWay =>
      isUnderWay(record) && record.snapshot.session.branch_id === session?.branch_id,
  )
  if (!broken || till.cart.readCart().lines.length > 0) return
  const { snapshot } = broken
  till.cart.restoreCart(cartOfSnapshot(snapshot, true))
  till.change('sale', {
    orderType: snapshot.orderType as SaleSlice['orderType'],
    selectedTable: snapshot.selectedTable,
    selectedPatron: snapshot.selectedPatron,
    patronAccount: snapshot.patronAccount,
    priceLevel: snapshot.priceLevel,
    currentTabSaleId: snapshot.currentTabSaleId,
  })
  notify.warning('A payment was interrupted', {
    description: 'The sale is back on the screen. Press Pay to finish it; nobody is charged twice.',
  })
}
