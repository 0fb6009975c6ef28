import { answerInTime, isLineHanging } from '@/core/connectivity/patience'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import {
  type CachedPayout,
  forgetPayout,
  mirrorDrawerPayoutToCache,
  storePulledPayouts,
} from '@/device/drawerPayouts'
import { notePending } from '@/device/queue/pendingHint'
import type { SyncCounts } from '@/device/queue/queueRecords'
import {
  clearSyncedPendingItem,
  type DrawerPayout,
  type QueuedPayout,
  readQueue,
} from '@/device/queue/queueRecords'
import { isPassing, REQUEST_LIMIT_MS } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { clientOperationId } from '@/shared/ids'
import type { TradingDate } from '@/shared/tradingDay'
import { sendQueued } from './sendQueued'

/** What else the backend has to know of a pay-out. */
export interface PayoutContext {
  /** The pay-out that this one corrects: it is taken back in the same step. */
  replaces?: string | null
  staffId?: string | null
}

export interface PayoutToRegister extends PayoutContext {
  terminalId: string | null
  branchId: string
  tradingDate: TradingDate
  kind: string
  amount: number
  reason: string | null
  reference?: string | null
  supplierId?: string | null
  pettyCashAccountId?: string | null
  expenseAccountId?: string | null
  bankingDestination?: string | null
  bankingBagNumber?: string | null
  managerApprovalId?: string | null
  /** The id with which the backend was asked to register it. */
  clientPayoutId?: string
}

/** Made before a pay-out is first sent: an attempt without an answer may have booked it. */
export const newPayoutId = (): string => clientOperationId('offline_po')

/**
 * Books a pay-out on the backend and in this device's figures. Sent again under its id it stays one, and one that was voided
 * meanwhile stays none.
 */
export async function registerDrawerPayout(
  payout: DrawerPayout,
  { replaces, staffId }: PayoutContext = {},
): Promise<string> {
  const { p_branch_id: branchId, p_terminal_id: terminalId } = payout
  const { payout: booked, isVoided } = await askForBranch(
    'register_drawer_payout',
    branchId,
    getTerminalAuth({ madeAt: { terminalId, branchId } }),
    { payout, replaces, staffId },
    { fallback: 'The pay-out could not be saved', timeoutMs: REQUEST_LIMIT_MS },
  )
  const keepCopy = async () => {
    if (replaces) await forgetPayout(branchId, replaces)
    if (isVoided) await offlineStorage.delete(STORES.DRAWER_PAYOUTS_CACHE, payout.p_client_payout_id!)
    else await storePulledPayouts([booked])
  }
  await keepCopy().catch((error) => {
    console.warn('[salesHistoryCache] pay-out not kept', error)
  })
  return booked.id
}

/** Keeps a pay-out until the backend has it. Throws when the device can't keep it. */
export async function queueOfflinePayout(payout: PayoutToRegister): Promise<QueuedPayout> {
  const { clientPayoutId = newPayoutId() } = payout
  const created_at = backendNow().toISOString()
  const payload = {
    p_terminal_id: payout.terminalId,
    p_branch_id: payout.branchId,
    p_trading_date: payout.tradingDate,
    p_kind: payout.kind,
    p_amount: payout.amount,
    p_reason: payout.reason,
    p_reference: payout.reference ?? null,
    p_supplier_id: payout.supplierId ?? null,
    p_petty_cash_account_id: payout.pettyCashAccountId ?? null,
    p_expense_account_id: payout.expenseAccountId ?? null,
    p_banking_destination: payout.bankingDestination ?? null,
    p_banking_bag_number: payout.bankingBagNumber ?? null,
    p_manager_approval_id: payout.managerApprovalId ?? null,
    p_client_payout_id: clientPayoutId,
    p_made_at: created_at,
  } satisfies DrawerPayout
  const item: QueuedPayout = {
    id: clientPayoutId,
    kind: 'drawer_payout',
    client_payout_id: clientPayoutId,
    status: 'queued',
    attempts: 0,
    created_at,
    payload,
    replaces: payout.replaces,
    staffId: payout.staffId,
  }
  await offlineStorage.set(STORES.PENDING_SALES, item)
  notePending()
  await mirrorDrawerPayoutToCache({
    id: clientPayoutId,
    branch_id: payload.p_branch_id,
    terminal_id: payload.p_terminal_id,
    trading_date: payload.p_trading_date,
    kind: payload.p_kind,
    amount: Number(payload.p_amount ?? 0),
    reason: payload.p_reason,
    reference: payload.p_reference,
    supplier_id: payload.p_supplier_id,
    petty_cash_account_id: payload.p_petty_cash_account_id,
    expense_account_id: payload.p_expense_account_id,
    banking_destination: payload.p_banking_destination,
    banking_bag_number: payload.p_banking_bag_number,
    created_at,
    client_payout_id: clientPayoutId,
    pending: true,
  })
  return item
}

/**
 * Writes down cash that leaves the drawer, on the device first. False when nobody answered: the pay-out then waits here.
 * One that the backend refuses leaves nothing behind, and the one that it corrects stays.
 */
export async function logDrawerPayout(payout: PayoutToRegister): Promise<{ id: string; isBooked: boolean }> {
  const queued = await queueOfflinePayout(payout)
  const isBooked = await sendNow(queued)
  if (payout.replaces) await withdraw(payout.branchId, payout.replaces)
  return { id: queued.id, isBooked }
}

async function sendNow(queued: QueuedPayout): Promise<boolean> {
  if (!navigator.onLine || isLineHanging()) return false
  try {
    await answerInTime(registerDrawerPayout(queued.payload, queued))
  } catch (error) {
    if (isPassing(error)) return false
    await clearSyncedPendingItem(queued)
    await forgetPayout(queued.payload.p_branch_id, queued.id)
    throw error
  }
  await clearSyncedPendingItem(queued)
  return true
}

/**
 * Takes a pay-out back on the backend and on this device, also one that is still on its way there. Throws when nobody
 * answers; nothing has changed then.
 */
export async function voidDrawerPayout(
  branchId: string,
  { id, client_payout_id }: Pick<CachedPayout, 'id' | 'client_payout_id'>,
  staffId?: string | null,
): Promise<void> {
  const payoutId = client_payout_id ?? id
  const terminalAuth = getTerminalAuth({ branchId })
  const options = { fallback: 'Could not void pay-out', timeoutMs: REQUEST_LIMIT_MS }
  await askForBranch('void_drawer_payout', branchId, terminalAuth, { payoutId, staffId }, options)
  await withdraw(branchId, payoutId)
}

/** The backend knows, or will be told, that the pay-out is void. */
async function withdraw(branchId: string, payoutId: string): Promise<void> {
  const queued = (await getQueuedPayouts()).find(({ id }) => id === payoutId)
  // What corrects another pay-out has yet to take that back.
  if (queued && !queued.replaces) await clearSyncedPendingItem(queued)
  await forgetPayout(branchId, payoutId)
}

export async function getQueuedPayouts(): Promise<QueuedPayout[]> {
  return (await readQueue()).filter((record) => record.kind === 'drawer_payout')
}

/** Sends the pay-outs that wait. Runs under the lock of all uploads. */
export async function syncQueuedDrawerPayouts(): Promise<SyncCounts> {
  if (!navigator.onLine) return { synced: 0, failed: 0 }
  return sendQueued(await getQueuedPayouts(), async (payout) => {
    await registerDrawerPayout(payout.payload, payout)
  })
}
