import { backendClient } from '@/core/backendClient'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import {
  clearSyncedPendingItem,
  isQueuedSale,
  isWaiting,
  type PendingQueueItem,
  type QueuedSale,
  sanitiseHdcIds,
  waitsForManager,
} from '@/device/queue/queueRecords'
import { REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { withUploadLock } from '@/device/queue/uploadLock'
import { type AccountChargeQueueEntry, pendingAccountCharges } from '@/sale/offlineAccountCharges'
import { formatMoney } from '@/shared/money'
import type { VoucherRedemptionEntry } from '../catalogue/offlineLoyalty'
import { readWholeQueue } from './emergencySales'
import { waitingVouchers } from './offlineLoyalty'
import { uploadQueuedSales } from './uploadSales'

/** One row of what waits on this device, for the person who wants to know what is stuck. */
export interface PendingItemView {
  id: string
  kind: 'sale' | 'account_charge' | 'voucher' | NonNullable<PendingQueueItem['kind']>
  status: string
  attempts: number
  ageMs: number
  lastError?: string
  summary: string
  /** In rand, of a sale, a charge or a voucher. */
  amount?: number
  /** A sale that was given up, and waits to arrive as voided. */
  isDiscarded?: boolean
  /** A day end that nobody has allowed yet. */
  waitsForManager?: boolean
}

/** The oldest first. */
export async function listPendingItems(): Promise<PendingItemView[]> {
  const waiting = (await readWholeQueue()).filter(isWaiting).map(viewOf)
  const vouchers = (await waitingVouchers()).map(viewOfVoucher)
  return [...waiting, ...pendingAccountCharges().map(viewOfCharge), ...vouchers].sort(
    (one, other) => other.ageMs - one.ageMs,
  )
}

const ageOf = (createdAt: string) => Math.max(0, Date.now() - Date.parse(createdAt)) || 0

const viewOf = (record: PendingQueueItem): PendingItemView => ({
  id: record.id,
  kind: record.kind ?? 'sale',
  status: record.status ?? 'queued',
  attempts: record.attempts ?? 0,
  ageMs: ageOf(record.created_at),
  lastError: record.last_error ?? undefined,
  summary: describePendingItem(record),
  amount: isQueuedSale(record) ? Number(record.sale.total_amount ?? 0) : undefined,
  isDiscarded: isQueuedSale(record) && record.discarded !== undefined,
  waitsForManager: record.kind === 'day_end_closure' && waitsForManager(record),
})

/** The goods are gone and the account may refuse: whoever looks here must see that somebody still owes for them. */
const viewOfCharge = (charge: AccountChargeQueueEntry): PendingItemView => ({
  id: charge.client_charge_id,
  kind: 'account_charge',
  status: charge.last_error ? 'failed' : 'queued',
  attempts: charge.attempts,
  ageMs: ageOf(charge.created_at),
  lastError: charge.last_error,
  summary: `Account charge · ${formatMoney(charge.amount)}`,
  amount: charge.amount,
})

/** Taken without a line, when nobody could say whether another till had taken it before. */
const viewOfVoucher = (entry: VoucherRedemptionEntry): PendingItemView => ({
  id: entry.redemption_id ?? entry.voucher_code,
  kind: 'voucher',
  status: entry.is_refused ? 'failed' : 'queued',
  attempts: entry.attempts,
  ageMs: ageOf(entry.redeemed_at_local),
  lastError: entry.last_error,
  // The whole code would be money to whoever reads it here.
  summary: `Voucher …${entry.voucher_code.split(' ')[0]!.slice(-4)} · ${entry.is_returned ? 'money back' : formatMoney(entry.discount_amount)}`,
  amount: entry.discount_amount,
})

export function describePendingItem(record: PendingQueueItem): string {
  switch (record.kind) {
    case 'day_end_closure':
      return `Day-end · ${record.payload.trading_date}`
    case 'cash_reconciliation': {
      const session = record.reconciliation.session_id
      return `Cash-up · ${session ? `session ${session.slice(0, 8)}` : ''}`
    }
    case 'drawer_payout': {
      const { p_kind, p_amount } = record.payload
      return `Pay-out · ${p_kind} ${p_amount ? `R${p_amount}` : ''}`
    }
    case 'cash_session_open':
      return `Opening shift · ${record.terminal_id?.slice(0, 8) ?? ''}`
    case 'held_order':
      return `Held order · ${record.customer_name ?? ''}`
    case 'new_member':
      return `New member · ${record.member.name}`
    default:
      return `Sale · ${record.sale?.order_number || record.id.slice(0, 16)}`
  }
}

/**
 * Whether the backend holds the whole of a queued sale, as far as whoever is signed in may see it. Operations of
 * other kinds are left to their uploaders, which know them again and have more to do then than to forget them.
 */
export async function isGhostQueueItem(record: PendingQueueItem): Promise<boolean> {
  if (!isQueuedSale(record)) return false
  const { data } = await backendClient
    .from('sales')
    .select('order_status, sale_items (id), pos_payments (id)')
    .eq('client_sale_id', record.client_sale_id)
    .abortSignal(AbortSignal.timeout(REQUEST_LIMIT_MS))
    .maybeSingle()
  // A sale is completed last. One of an older release may be completed and lack its lines.
  return (
    data?.order_status === 'completed' &&
    data.sale_items.length > 0 &&
    (data.pos_payments.length > 0 || !record.pos_payments?.length)
  )
}

export interface GhostRepairReport {
  inspected: number
  cleared: number
  stillPending: number
  errors: number
  details: { id: string; kind: string; action: 'cleared' | 'pending' | 'error'; reason?: string }[]
}

/** Forgets the sales that the backend holds already. */
export async function reconcileGhostQueueItems(): Promise<GhostRepairReport> {
  const details: GhostRepairReport['details'] = []
  const note = (record: PendingQueueItem | null, action: 'cleared' | 'pending' | 'error', error?: unknown) =>
    details.push({
      id: record?.id ?? '-',
      kind: record ? (record.kind ?? 'sale') : 'queue',
      action,
      reason: error ? (error as Error).message : undefined,
    })
  await withUploadLock(async () => {
    for (const record of (await readWholeQueue()).filter(isWaiting)) {
      try {
        const isGhost = await isGhostQueueItem(record)
        if (isGhost) await clearSyncedPendingItem(record)
        note(record, isGhost ? 'cleared' : 'pending')
      } catch (error) {
        note(record, 'error', error)
      }
    }
  }).catch((error) => note(null, 'error', error))
  const count = (action: string) => details.filter((detail) => detail.action === action).length
  return {
    inspected: details.filter(({ kind }) => kind !== 'queue').length,
    cleared: count('cleared'),
    stillPending: count('pending'),
    errors: count('error'),
    details,
  }
}

export type RepairOutcome = 'cleared' | 'pushed' | 'still_pending' | 'not_found' | 'error'

/** Gives one operation a fresh start. A sale is sent at once, the others with the next upload. */
export async function repairSinglePendingItem(id: string): Promise<RepairOutcome> {
  try {
    return await withUploadLock(() => repair(id))
  } catch (error) {
    console.warn('[offlineQueue] repair failed', id, error)
    return 'error'
  }
}

/** Gives everything that waits a fresh start with the next upload, whatever was wrong with it. */
export async function requeuePendingItems(): Promise<void> {
  const ids = (await readWholeQueue()).filter(isWaiting).map(({ id }) => id)
  await offlineStorage.update<PendingQueueItem>(
    STORES.PENDING_SALES,
    ids,
    (current) => current && renewed(current),
  )
}

async function repair(id: string): Promise<RepairOutcome> {
  const record = (await readWholeQueue()).find((waiting) => waiting.id === id)
  if (!record) {
    const others = [
      ...pendingAccountCharges().map(({ client_charge_id }) => client_charge_id),
      ...(await waitingVouchers()).map(({ redemption_id }) => redemption_id),
    ]
    return others.includes(id) ? 'still_pending' : 'not_found'
  }
  if (await isGhostQueueItem(record)) {
    await clearSyncedPendingItem(record)
    return 'cleared'
  }
  await offlineStorage.update<PendingQueueItem>(
    STORES.PENDING_SALES,
    [id],
    (current) => current && renewed(current),
  )
  if (!isQueuedSale(record)) return 'still_pending'
  const { synced } = await uploadQueuedSales(id)
  return synced > 0 ? 'pushed' : 'still_pending'
}

function renewed(record: PendingQueueItem): PendingQueueItem {
  const fresh = { ...record, attempts: 0, updated_at: new Date().toISOString() }
  if (record.kind === 'drawer_payout' || record.kind === 'cash_reconciliation' || isQueuedSale(record)) {
    Object.assign(fresh, { status: 'queued' })
  }
  if (isQueuedSale(record)) Object.assign(fresh, { sale: sanitiseHdcIds((record as QueuedSale).sale) })
  return fresh as PendingQueueItem
}
