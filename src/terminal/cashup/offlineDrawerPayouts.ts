import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { clientOperationId } from '@/shared/ids'
import type { TradingDate } from '@/shared/tradingDay'
import { backendNow } from '../backendClock'
import { notePending } from '../queue/pendingHint'
import type { SyncCounts } from '../queue/queueRecords'
import { type DrawerPayout, type QueuedPayout, readQueue } from '../queue/queueRecords'
import { REQUEST_LIMIT_MS } from '../queue/uploadErrors'
import { getTerminalAuth } from '../terminalAuth'
import { askForBranch } from '../terminalProxy'
import { mirrorDrawerPayoutToCache, storePulledPayouts } from './drawerPayouts'
import { sendQueued } from './sendQueued'

export interface PayoutToRegister {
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
export async function registerDrawerPayout(payout: DrawerPayout): Promise<string> {
  const { p_branch_id: branchId, p_terminal_id: terminalId } = payout
  const { payout: booked, isVoided } = await askForBranch(
    'register_drawer_payout',
    branchId,
    getTerminalAuth({ madeAt: { terminalId, branchId } }),
    { payout },
    { fallback: 'The pay-out could not be saved', timeoutMs: REQUEST_LIMIT_MS },
  )
  const copy = isVoided
    ? offlineStorage.delete(STORES.DRAWER_PAYOUTS_CACHE, payout.p_client_payout_id!)
    : storePulledPayouts([booked])
  await copy.catch((error) => {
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
  } satisfies DrawerPayout
  const item: QueuedPayout = {
    id: clientPayoutId,
    kind: 'drawer_payout',
    client_payout_id: clientPayoutId,
    status: 'queued',
    attempts: 0,
    created_at,
    payload,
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
    banking_destination: payload.p_banking_destination,
    banking_bag_number: payload.p_banking_bag_number,
    created_at,
    client_payout_id: clientPayoutId,
    pending: true,
  })
  return item
}

export async function getQueuedPayouts(): Promise<QueuedPayout[]> {
  return (await readQueue()).filter((record) => record.kind === 'drawer_payout')
}

/** Sends the pay-outs that wait. Runs under the lock of all uploads. */
export async function syncQueuedDrawerPayouts(): Promise<SyncCounts> {
  if (!navigator.onLine) return { synced: 0, failed: 0 }
  return sendQueued(await getQueuedPayouts(), async ({ payload }) => {
    await registerDrawerPayout(payload)
  })
}
