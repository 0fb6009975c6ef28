import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { type FailureKind, ServerFunctionError } from '@/core/serverFunctions'
import {
  isQueuedAnew,
  isQueuedSale,
  mapClientToServerSessionIds,
  noteSales,
  type PendingQueueItem,
  type QueuedSale,
  type SessionIds,
  sanitiseHdcIds,
} from '@/device/queue/queueRecords'
import {
  isNoConnection,
  isPassing,
  isRecoverableNeedsReviewSale,
  isUnsendable,
} from '@/device/queue/uploadErrors'
import { dropExtras } from '@/device/storedExtras'
import { endPrintIssues } from '@/printing/kitchen/reportPrintIssue'
import { readWholeQueue, removeEmergencySales } from './emergencySales'
import { type MemberIds, mapMemberIds, waitsForMember } from './newMembers'
import { prepareQueuedSaleForSync } from './prepareSale'
import { isOfSameTerminal, type SaleOutcome, sendSales } from './sendSales'

export interface SaleSyncCounts {
  synced: number
  failed: number
  needsReview: number
}

/** As many as the backend takes in one request: some 150 kB. */
const LARGEST_BATCH = 50

/** On a bad line every third request may get lost; this many in a row are no bad line but none. */
const LOST_IN_A_ROW = 5

/**
 * Sends the sales that wait, also those that are rung up meanwhile, or only the one that is named. Runs under the lock
 * of all uploads.
 */
export async function uploadQueuedSales(only?: string): Promise<SaleSyncCounts> {
  const counts: SaleSyncCounts = { synced: 0, failed: 0, needsReview: 0 }
  const tried = new Set<string>()
  for (;;) {
    const due = await dueSales(tried, only, counts)
    if (due.length === 0 || !(await sendAll(due, counts))) return counts
  }
}

/** The sales that can be sent now, as the backend takes them. */
async function dueSales(
  tried: Set<string>,
  only: string | undefined,
  counts: SaleSyncCounts,
): Promise<QueuedSale[]> {
  const isNew = ({ id }: PendingQueueItem) => !tried.has(id) && (!only || id === only)
  const queue = await readWholeQueue()
  const sessions = mapClientToServerSessionIds(queue)
  const members = mapMemberIds(queue)
  const prepared: QueuedSale[] = []
  for (const sale of queue) {
    if (!isQueuedSale(sale) || !isNew(sale) || !isDue(sale, sessions, members)) continue
    tried.add(sale.id)
    const record = sale.status === 'needs_review' ? { ...sale, attempts: 0 } : sale
    try {
      prepared.push(prepareQueuedSaleForSync(record, sessions, members))
    } catch (error) {
      await noteFailure(record, error as Error, counts)
    }
  }
  // Old records got ids for their rows just now, and the next attempt must know them.
  const upgraded = new Set(queue.filter((sale) => isQueuedSale(sale) && !sale.format).map(({ id }) => id))
  await noteSales(
    prepared.filter(({ id }) => upgraded.has(id)),
    'queued',
  )
  return prepared
}

function isDue(record: QueuedSale, sessions: SessionIds, members: MemberIds): boolean {
  if (record.synced || record.status === 'synced') return false
  // A session or a member still on the way takes its sales along when it has arrived.
  if (sessions.get(record.sale.cash_session_id ?? '') === null || waitsForMember(record, members))
    return false
  return record.status !== 'needs_review' || isRecoverableNeedsReviewSale(record) || hasForeignHdcIds(record)
}

/** Made by a release that sent them as they were; they are left out now. */
function hasForeignHdcIds({ sale }: QueuedSale): boolean {
  const clean = sanitiseHdcIds(sale)
  return clean.hdc_session_id !== sale.hdc_session_id || clean.hdc_activated_by !== sale.hdc_activated_by
}

/** False when the line is gone, and nothing more can be sent. */
async function sendAll(due: QueuedSale[], counts: SaleSyncCounts): Promise<boolean> {
  let waiting = due
  let size = LARGEST_BATCH
  let lostInARow = 0
  while (waiting.length > 0) {
    const first = waiting[0]!
    const batch = waiting.filter((sale) => isOfSameTerminal(sale, first)).slice(0, size)
    const outcomes = await send(batch)
    const refusal = refusalOfAll(outcomes)
    const isLost = (sale: QueuedSale) => isNoConnection(outcomes.get(sale))
    lostInARow = batch.every(isLost) ? lostInARow + 1 : 0
    const isLineGone = lostInARow === LOST_IN_A_ROW

    // Less in a request gets through a bad line sooner, and shows which sale a server stumbles over.
    const isSplit = batch.length > 1 && !isLineGone
    const again = isSplit ? batch.filter((sale) => isLost(sale) || refusal === 'refused') : []
    const settled = new Set(batch.filter((sale) => !again.includes(sale)))
    await settle(settled, outcomes, counts)
    if (isLineGone) return false
    waiting = waiting.filter((sale) => !settled.has(sale))
    // Whoever doesn't get in with these sales doesn't with the others of this terminal.
    if (refusal === 'identity') waiting = waiting.filter((sale) => !isOfSameTerminal(sale, first))
    size = again.length > 0 ? Math.ceil(batch.length / 2) : Math.min(size * 2, LARGEST_BATCH)
  }
  return true
}

/** Why the backend refused the request as a whole. One sale that can't even be read takes the others with it. */
function refusalOfAll(outcomes: Map<QueuedSale, SaleOutcome>): FailureKind | null {
  const [error, ...others] = new Set(outcomes.values())
  return others.length === 0 && error instanceof ServerFunctionError ? error.kind : null
}

async function send(batch: QueuedSale[]): Promise<Map<QueuedSale, SaleOutcome>> {
  // A store that takes no notes is no reason to keep sales from being sent.
  await noteSales(batch, 'retrying').catch(() => {})
  const outcomes = await sendSales(batch).catch((error: Error) => batch.map(() => error))
  return new Map(batch.map((sale, at) => [sale, outcomes[at]!]))
}

async function settle(
  sales: Set<QueuedSale>,
  outcomes: Map<QueuedSale, SaleOutcome>,
  counts: SaleSyncCounts,
): Promise<void> {
  const arrived: QueuedSale[] = []
  for (const sale of sales) {
    const error = outcomes.get(sale)
    if (error) await noteFailure(sale, error, counts)
    else arrived.push(sale)
  }
  counts.synced += arrived.length
  await forgetArrived(arrived)
}

/** For sales that the backend holds whole. What a sale has got since it was sent is sent with the next upload. */
export async function forgetArrived(arrived: readonly QueuedSale[]): Promise<void> {
  await forgetQueued(arrived)
  const sent_at = new Date().toISOString()
  const sent = arrived.map(({ kitchen_ticket, kitchen_owed, receipt, ...sale }) => ({ ...sale, sent_at }))
  await offlineStorage.bulkSet(STORES.SENT_SALES, sent).catch((error) => {
    console.warn('[offlineQueue] sent sales not kept', error)
  })
}

export async function forgetQueued(arrived: readonly QueuedSale[]): Promise<void> {
  const byId = new Map(arrived.map((sale) => [sale.id as IDBValidKey, sale]))
  const ids = arrived.map(({ id }) => id)
  const tickets = arrived.flatMap(({ kitchen_ticket }) => kitchen_ticket?.client_ticket_id ?? [])
  try {
    // The device's own list of what is in stock may be a day old. Without a line the unit would be sold again.
    await dropExtras(
      'stock_units',
      arrived.flatMap(({ stock_unit_ids }) => stock_unit_ids ?? []),
    )
  } catch (error) {
    console.warn('[offlineQueue] sold units stay on the list of this device', error)
  }
  removeEmergencySales(ids)
  // The kitchen's screens show them now.
  endPrintIssues(ids)
  try {
    await offlineStorage.update<QueuedSale>(STORES.PENDING_SALES, ids, (current, id) => {
      const sale = byId.get(id)!
      if (!current) return null
      if (isQueuedAnew(sale, current)) return undefined
      const isOwed = sale.kitchen_owed && current.kitchen_owed
      return isOwed ? { ...current, sale: sale.sale, status: 'synced', synced: true } : null
    })
    // The kitchen's screens read the backend's rows from now on.
    await offlineStorage.update(STORES.KITCHEN_TICKETS, tickets, () => null)
  } catch (error) {
    // Sent once more they are recognised.
    console.warn('[offlineQueue] uploaded sales could not be removed', error)
  }
}

async function noteFailure(sale: QueuedSale, error: Error, counts: SaleSyncCounts): Promise<void> {
  const message = error.message || 'Sync failed'
  console.warn('[offlineQueue] sale not uploaded', sale.id, message)
  // A line that breaks is no fault of the sale, and isn't counted against it.
  const status = isPassing(error) ? 'queued' : isUnsendable(error) ? 'needs_review' : 'failed'
  const [noted] = await noteSales([sale], status, message).catch(() => [sale])
  counts[noted!.status === 'needs_review' ? 'needsReview' : 'failed']++
}
