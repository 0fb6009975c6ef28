import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { FunctionInput } from '@/core/serverFunctions'
import type { Insert, Row } from '@/core/writes'
import type { OfflineSaleRecord } from '@/sale/offlineSale'
import type { OpenOrder } from '@/sale/openOrder'
import type { ActionFields } from '../terminalProxy'

/** What an upload brought to the backend, and what it has to try again. */
export interface SyncCounts {
  synced: number
  failed: number
}

/** How often the backend may refuse an operation before a person has to look at it. */
export const MAX_SYNC_ATTEMPTS = 5

export const UUID_PATTERN = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-5][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i

/** Keyed by the id that its device gave the operation: queued again, it replaces itself. */
interface QueueFields {
  id: string
  attempts: number
  last_error?: string | null
  created_at: string
  updated_at?: string
  /** The backend holds it. It stays where the device has more to do for it, or could not delete it. */
  synced?: true
}

export type QueueStatus = 'queued' | 'retrying' | 'failed' | 'needs_review' | 'synced'

/** That a sale was given up before it was sent, and who allowed it. It arrives as voided. */
export interface DiscardedSale {
  /** Of the audit entry, which is written once. */
  id: string
  at: string
  staffId: string | null
  managerId: string | null
  managerName: string | null
  /** None when the device judged his PIN. */
  approvalId: string | null
}

export interface QueuedSale extends OfflineSaleRecord, QueueFields {
  kind?: undefined
  fingerprint: string
  status: QueueStatus
  discarded?: DiscardedSale
  /** No slip has told the kitchen of it yet. Stays with the sale until one has, also when the backend holds it. */
  kitchen_owed?: true
}

export interface QueuedCashSession extends QueueFields {
  kind: 'cash_session_open'
  client_session_id: string
  status: 'open' | 'closed'
  branch_id: string
  terminal_id: string | null
  user_id: string | null
  opening_balance: number
  opened_at: string
  trading_date: string
  closed_at?: string | null
  closing_balance?: number | null
  expected_balance?: number | null
  variance?: number | null
  /** Known once the backend has the session. Sales made under it still need the pair of ids. */
  server_session_id?: string | null
}

export type DayEndClosure = Insert<'day_end_closures'>

/** A day end that waits in the store of pending operations. */
export interface QueuedDayEndClosure {
  id: string
  kind: 'day_end_closure'
  client_closure_id: string
  /** Where it was made, which the device may no longer be when it is sent. */
  terminal_id: string | null
  created_at: string
  attempts: number
  last_error?: string
  /** Whose PIN has allowed it. In the back office the rights of whoever is signed in decide. */
  allowed?: FunctionInput<'close-day-end'>['allowed']
  payload: DayEndClosure & { client_closure_id: string; closed_at: string }
}

export type DrawerPayout = ActionFields<'register_drawer_payout'>['payout']

/** Its counts are kept until then. */
export const waitsForManager = ({ allowed, terminal_id }: QueuedDayEndClosure): boolean =>
  !allowed && terminal_id !== null

export interface QueuedPayout extends QueueFields {
  kind: 'drawer_payout'
  client_payout_id: string
  status: QueueStatus
  payload: DrawerPayout
  /** The pay-out that this one corrects. */
  replaces?: string | null
  /** Who has made it. */
  staffId?: string | null
}

export type CashUpItem = ActionFields<'sync_cash_reconciliation'>['item']

export interface QueuedReconciliation extends QueueFields {
  kind: 'cash_reconciliation'
  client_recon_id: string
  status: QueueStatus
  branch_id: string
  terminal_id: string | null
  user_id: string | null
  reconciliation: CashUpItem['reconciliation']
  counts: CashUpItem['counts']
}

export interface LocalHeldOrder extends QueueFields {
  kind: 'held_order'
  status: 'held' | 'recalled'
  /** The order's id on the backend, made here, so that a repeated upload is recognised. */
  server_id?: string
  branch_id: string
  terminal_id: string | null
  customer_name: string | null
  order_type: string | null
  table_id: string | null
  cart_data: object[]
  held_by: string | null
  held_at: string
  /** Under which its cart would have been sold: a power cut may bring that back. */
  client_sale_id?: string | null
  /** On its way to the branch, or there without an answer: other tills may have it in their lists. */
  sent?: true
  /** Set where these are lines of an open order, with what the till had read of it. The backend joins what was changed. */
  open_order?: OpenOrder
  save?: ActionFields<'save_order'>
}

/** Somebody who joined while there was no line. The sales made for him name him by this record's id. */
export interface QueuedMember extends QueueFields {
  kind: 'new_member'
  status?: undefined
  customer_id: string
  branch_id: string
  terminal_id: string | null
  member: { name: string; phone: string; email: string | null }
  /** Known once the backend has him. */
  patron: Row<'patrons'> | null
}

export type PendingQueueItem =
  | QueuedSale
  | QueuedCashSession
  | (QueuedDayEndClosure & { status?: undefined; synced?: true; updated_at?: string })
  | QueuedPayout
  | QueuedReconciliation
  | LocalHeldOrder
  | QueuedMember

/** The till notes a sale here too while it is being charged for. There is nothing to send of it yet. */
export const PAYMENT_UNDER_WAY = 'sale_payment'

/** And an order of the branch while it is being taken back. */
export const HELD_ORDER_RECALL = 'held_order_recall'

/** And the cart that it has become, for as long as it stands on the screen. */
export const RECALLED_CART = 'recalled_cart'

const NOTES: (string | undefined)[] = [PAYMENT_UNDER_WAY, HELD_ORDER_RECALL, RECALLED_CART]

export const isQueuedSale = (record: PendingQueueItem): record is QueuedSale =>
  !record.kind && Boolean(record.sale) && Array.isArray(record.sale_items)

export const readQueue = (): Promise<PendingQueueItem[]> => offlineStorage.getAll(STORES.PENDING_SALES)

/** Whether something in the record has yet to reach the backend. */
export function isWaiting(record: PendingQueueItem): boolean {
  if (record.synced || record.status === 'synced' || NOTES.includes(record.kind)) return false
  if (record.kind === 'held_order') return record.status !== 'recalled'
  return record.kind !== 'cash_session_open' || !record.server_session_id
}

/**
 * Notes how an attempt goes. Only a refusal counts as one: five power cuts or five evenings without a line are no
 * reason to put a sale aside. Meanwhile the till may have printed a receipt or queued the sale anew, with the number on
 * its slip, or somebody may have discarded it, and none of that is undone here.
 */
export async function noteSales(
  records: readonly QueuedSale[],
  status: QueueStatus,
  error?: string,
): Promise<QueuedSale[]> {
  const noted = records.map((record): QueuedSale => {
    const attempts = record.attempts + (status === 'failed' ? 1 : 0)
    return {
      ...record,
      attempts,
      status: attempts >= MAX_SYNC_ATTEMPTS && status !== 'synced' ? 'needs_review' : status,
      last_error: error ?? null,
      updated_at: new Date().toISOString(),
    }
  })
  const byId = new Map(noted.map((record) => [record.id as IDBValidKey, record]))
  await offlineStorage.update<QueuedSale>(STORES.PENDING_SALES, [...byId.keys()], (current, id) => {
    const record = byId.get(id)!
    if (!current) return undefined
    const { attempts, status, last_error, updated_at } = record
    return isQueuedAnew(record, current)
      ? { ...current, attempts, status, last_error, updated_at }
      : { ...record, receipt: current.receipt ?? record.receipt, kitchen_owed: current.kitchen_owed }
  })
  return noted
}

/** For a sale whose slips are on paper, in the print queue, or named to somebody. */
export async function noteKitchenTold(id: string): Promise<void> {
  try {
    await offlineStorage.update<QueuedSale>(STORES.PENDING_SALES, [id], (current) => {
      if (!current?.kitchen_owed) return undefined
      return current.synced ? null : { ...current, kitchen_owed: undefined }
    })
  } catch (error) {
    // The till's next start prints them again, and says so on them.
    console.warn('[offlineQueue] printed slips not noted', id, error)
  }
}

/** The store says more of the sale than what was read of it before. */
export const isQueuedAnew = (known: QueuedSale, stored: QueuedSale): boolean =>
  known.fingerprint !== stored.fingerprint

/** Ids of a capture session that the device made up are no ids to the backend. */
export function sanitiseHdcIds<Sale extends object | null | undefined>(sale: Sale): Sale {
  if (!sale) return sale
  const clean: Record<string, unknown> = { ...sale }
  for (const field of ['hdc_session_id', 'hdc_activated_by']) {
    if (clean[field] != null && !UUID_PATTERN.test(String(clean[field]))) clean[field] = null
  }
  return clean as Sale
}

const keyOf = (record: object): string | undefined => {
  const ids = record as Record<string, string | undefined>
  return ids.id ?? ids.client_sale_id ?? ids.client_closure_id ?? ids.client_recon_id ?? ids.client_payout_id
}

/** Forgets an operation that the backend holds. A device that can't delete it must at least not send it again. */
export async function clearSyncedPendingItem(record: object): Promise<void> {
  const id = keyOf(record)
  if (!id) return
  try {
    await offlineStorage.delete(STORES.PENDING_SALES, id)
  } catch {
    const synced = { ...record, id, status: 'synced', synced: true, updated_at: new Date().toISOString() }
    await offlineStorage.set(STORES.PENDING_SALES, synced).catch(() => {})
  }
}

/**
 * The backend's id of each cash session that was opened on this device; null while it is on its way. One that is
 * refused again and again is left out: its sales must arrive all the same.
 */
export type SessionIds = Map<string, string | null>

export function mapClientToServerSessionIds(queue: readonly PendingQueueItem[]): SessionIds {
  return new Map(
    queue.flatMap((record) =>
      record.kind === 'cash_session_open' && (record.server_session_id || record.attempts < MAX_SYNC_ATTEMPTS)
        ? [[record.client_session_id, record.server_session_id ?? null] as const]
        : [],
    ),
  )
}
