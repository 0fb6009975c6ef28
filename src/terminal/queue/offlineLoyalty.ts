import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { readTerminalSession } from '@/device/terminalSession'
import { newId } from '@/shared/ids'
import { tableReader } from '../catalogue/offlineExtras'
import {
  cachePatronAccountBalances,
  cachePatronPoints,
  type VoucherRedemptionEntry,
} from '../catalogue/offlineLoyalty'
import {
  giveBackVoucherViaProxy,
  moveOfflinePointsViaProxy,
  redeemRefundVoucherViaProxy,
} from '../proxy/tillRequests'

/** An entry that has been sent is kept this long, so that the same voucher isn't taken again without a line. */
const SENT_KEPT_MS = 7 * 86_400_000

interface RedemptionToQueue {
  voucherCode: string
  voucherId: string
  tenantId: string
  branchId: string
  patronId?: string | null
  saleClientId?: string | null
  discountAmount: number
  redeemedBy?: string | null
  /** Under which the backend was asked before, and may have done it. */
  redemptionId?: string
}

/**
 * Keeps a refund voucher that was taken while nobody could be asked. Whoever takes one refuses a code that has an entry:
 * a second one would stand in the first one's place.
 */
export async function queueVoucherRedemption(redemption: RedemptionToQueue): Promise<VoucherRedemptionEntry> {
  const entry: VoucherRedemptionEntry = {
    voucher_code: redemption.voucherCode,
    voucher_id: redemption.voucherId,
    tenant_id: redemption.tenantId,
    branch_id: redemption.branchId,
    patron_id: redemption.patronId ?? null,
    sale_client_id: redemption.saleClientId ?? null,
    discount_amount: redemption.discountAmount,
    redeemed_at_local: new Date().toISOString(),
    redeemed_by: redemption.redeemedBy ?? null,
    status: 'pending',
    attempts: 0,
    // The same for every attempt: the voucher pays once.
    redemption_id: redemption.redemptionId ?? newId(),
  }
  await offlineStorage.set(STORES.VOUCHER_REDEMPTION_CACHE, entry)
  return entry
}

/** A redemption of this code that the backend hasn't heard of. Nobody may take the voucher a second time until then. */
export async function waitingRedemption(voucherCode: string): Promise<VoucherRedemptionEntry | null> {
  const entry = await offlineStorage.get<VoucherRedemptionEntry>(STORES.VOUCHER_REDEMPTION_CACHE, voucherCode)
  return entry?.status === 'pending' ? entry : null
}

/** What vouchers still have to pay, or get back, for the till's summary and the sync centre. */
export const waitingVouchers = (): Promise<VoucherRedemptionEntry[]> =>
  offlineStorage.getByIndex(STORES.VOUCHER_REDEMPTION_CACHE, 'status', 'pending')

/** Gives one up that was refused. */
export async function discardRedemption(redemptionId: string): Promise<void> {
  const refused = (await waitingVouchers()).find(({ redemption_id }) => redemption_id === redemptionId)
  if (refused) await offlineStorage.delete(STORES.VOUCHER_REDEMPTION_CACHE, refused.voucher_code)
}

/** For a redemption that the backend has heard of in another way. */
export async function forgetRedemption(voucherCode: string, redemptionId: string): Promise<void> {
  await offlineStorage.update<VoucherRedemptionEntry>(
    STORES.VOUCHER_REDEMPTION_CACHE,
    [voucherCode],
    (entry) => (entry?.redemption_id === redemptionId ? null : undefined),
  )
}

/** Keeps that a voucher was taken off its sale, until the backend has put its money back. */
export async function queueVoucherReturn(
  returned: Required<
    Pick<RedemptionToQueue, 'voucherCode' | 'voucherId' | 'tenantId' | 'branchId' | 'redemptionId'>
  >,
): Promise<void> {
  const { voucherCode, voucherId, tenantId, branchId, redemptionId } = returned
  const entry: VoucherRedemptionEntry = {
    // Beside one of the same voucher that waits to be taken.
    voucher_code: `${voucherCode} ${redemptionId}`,
    voucher_id: voucherId,
    tenant_id: tenantId,
    branch_id: branchId,
    patron_id: null,
    sale_client_id: null,
    discount_amount: 0,
    redeemed_at_local: new Date().toISOString(),
    redeemed_by: null,
    status: 'pending',
    attempts: 0,
    redemption_id: redemptionId,
    is_returned: true,
  }
  await offlineStorage.set(STORES.VOUCHER_REDEMPTION_CACHE, entry)
}

/** Points that a till granted or took without a line and without a sale. */
interface LoyaltyQueueEntry {
  client_id: string
  patron_id: string
  kind: 'earn' | 'redeem'
  points: number
  description?: string
  sale_client_id?: string
  status: 'pending' | 'sent'
  attempts: number
  last_error?: string
  created_at: string
}

/** Sends the points and vouchers that wait. One that fails is tried again with the next upload, without end. */
export async function syncQueuedLoyalty(): Promise<{ sent: number; failed: number }> {
  const points = await sendAll<LoyaltyQueueEntry>(
    STORES.LOYALTY_PENDING_QUEUE,
    sendPoints,
    ({ created_at }) => created_at,
  )
  const vouchers = await sendAll<VoucherRedemptionEntry>(
    STORES.VOUCHER_REDEMPTION_CACHE,
    sendRedemption,
    ({ redeemed_at_local }) => redeemed_at_local,
  )
  const both = { sent: points.sent + vouchers.sent, failed: points.failed + vouchers.failed }
  if (both.sent + both.failed > 0) {
    logTerminalActivity('sync', 'Loyalty queue drained', both, both.failed > 0 ? 'warn' : 'success')
  }
  return both
}

type Waiting = Pick<LoyaltyQueueEntry, 'status' | 'attempts' | 'last_error'>

async function sendAll<Entry extends Waiting>(
  store: typeof STORES.LOYALTY_PENDING_QUEUE | typeof STORES.VOUCHER_REDEMPTION_CACHE,
  send: (entry: Entry) => Promise<void>,
  madeAt: (entry: Entry) => string,
): Promise<{ sent: number; failed: number }> {
  const counts = { sent: 0, failed: 0 }
  const oldest = Date.now() - SENT_KEPT_MS
  for (const entry of await offlineStorage.getAll<Entry>(store)) {
    if (entry.status === 'sent') {
      if (Date.parse(madeAt(entry)) < oldest) await forget(store, entry)
      continue
    }
    try {
      await send(entry)
      await offlineStorage.set(store, { ...entry, status: 'sent', last_error: undefined })
      counts.sent++
    } catch (error) {
      const last_error = (error as Error).message
      const refusal = error instanceof SpentVoucherError && { is_refused: true }
      await offlineStorage.set(store, { ...entry, ...refusal, attempts: entry.attempts + 1, last_error })
      counts.failed++
    }
  }
  return counts
}

function forget(
  store: typeof STORES.LOYALTY_PENDING_QUEUE | typeof STORES.VOUCHER_REDEMPTION_CACHE,
  entry: object,
) {
  const { client_id, voucher_code } = entry as Record<string, string>
  // It is tried again with the next upload.
  return offlineStorage.delete(store, (client_id ?? voucher_code)!).catch(() => {})
}

async function sendPoints(entry: LoyaltyQueueEntry): Promise<void> {
  const answer = await moveOfflinePointsViaProxy({
    branchId: readTerminalSession()?.branch_id ?? '',
    entryId: entry.client_id,
    patronId: entry.patron_id,
    kind: entry.kind,
    points: Math.abs(entry.points),
    description: entry.description,
    saleClientId: entry.sale_client_id,
  })
  if (!answer.ok) throw new Error(answer.error || 'points not moved')
}

class SpentVoucherError extends Error {
  override readonly name = 'SpentVoucherError'
}

async function sendRedemption(entry: VoucherRedemptionEntry): Promise<void> {
  const { branch_id: branchId, voucher_id: voucherId, redemption_id: redemptionId } = entry
  if (!branchId || !voucherId || !redemptionId) throw new Error('Incomplete redemption')
  if (entry.is_returned) {
    const returned = await giveBackVoucherViaProxy({ branchId, voucherId, redemptionId })
    if (!returned.ok) throw new Error(returned.error)
    return
  }
  const answer = await redeemRefundVoucherViaProxy({
    branchId,
    voucherId,
    redemptionId,
    amountToApply: entry.discount_amount,
    patronId: entry.patron_id,
    saleClientId: entry.sale_client_id,
    redeemedBy: entry.redeemed_by,
    createRemainder: false,
  })
  if (answer.ok) return
  throw answer.code === 'VOUCHER_SPENT' ? new SpentVoucherError(answer.error) : new Error(answer.error)
}

/** All members of a company are some megabytes, and on a bad line something is uploaded every minute. */
const REFRESH_EVERY_MS = 15 * 60_000

/** By company, on the page's own clock. */
const refreshed = new Map<string, number>()

/** What members have changes with every upload, and the till shows it while there is no line. Never fails. */
export async function refreshBalancesFromServer(tenantId: string): Promise<void> {
  const last = refreshed.get(tenantId) ?? Number.NEGATIVE_INFINITY
  if (performance.now() - last < REFRESH_EVERY_MS) return
  refreshed.set(tenantId, performance.now())
  try {
    const read = tableReader(readTerminalSession()?.branch_id ?? '', tenantId) as never
    await cachePatronPoints(read)
    await cachePatronAccountBalances(read)
  } catch (error) {
    refreshed.delete(tenantId)
    console.warn('[offlineLoyalty] refreshBalancesFromServer failed', error)
  }
}
